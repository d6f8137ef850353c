import { statusOf } from '@/platform/http'

/** The version of the user's ledger on which a write is based, from the `Ledger-State` header. */
export interface Ground {
  state?: string
}

const readers = new Set<Ground>()
/**
 * `state` is the latest version that the backend reported. All changes up to `known` have marked cached answers as
 * stale.
 */
export const ledger: { state?: string; known?: string } = {}

/** Equals no real version, so the backend rejects a write that is based on it. */
const moved = 'moved'

/**
 * Called for every response; without the header there is no conflict detection. If responses name different versions,
 * another device wrote in between. As they can arrive out of order, nobody knows which data is newer.
 */
export function hearLedgerState(state: string | undefined): void {
  if (!state) return
  ledger.state = state
  ledger.known ??= state
  for (const ground of readers) ground.state = (ground.state ?? state) === state ? state : moved
}

/** Conflict: another device wrote after the data for this write was read. Nothing was stored. */
export const hasLostGround = (failure: unknown) => statusOf(failure) === 412

const mostLooks = 3

/**
 * Optimistic locking: reads data and writes what is based on it; does both again after a conflict. `write` passes the
 * ground to its first call.
 */
export async function onFirmGround<Read, Written>(
  read: () => Promise<Read>,
  write: (found: Read, ground: Ground) => Promise<Written>,
): Promise<Written> {
  for (let look = 1; ; look++) {
    const ground: Ground = {}
    readers.add(ground)
    const found = await read().finally(() => readers.delete(ground))
    try {
      return await write(found, ground)
    } catch (failure) {
      if (look === mostLooks || !hasLostGround(failure)) throw failure
    }
  }
}
