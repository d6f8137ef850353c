import { statusOf } from '@/platform/http'

/** What the service called the state of the user's ledger while that was read from which a change starts. */
export interface Ground {
  state?: string
}

const readers = new Set<Ground>()
/** The state that the service named last, and the one up to which every change has made answers old here. */
export const ledger: { state?: string; known?: string } = {}

/** No ledger is in this state: a write that starts from it is refused. */
const moved = 'moved'

/**
 * With every answer; a service that names none refuses nothing. Answers may overtake each other: where two differ, others
 * have written in between, and nobody knows which of them was read first.
 */
export function hearLedgerState(state: string | undefined): void {
  if (!state) return
  ledger.state = state
  ledger.known ??= state
  for (const ground of readers) ground.state = (ground.state ?? state) === state ? state : moved
}

/** Others have written since what this write starts from was read: nothing is stored. */
export const hasLostGround = (failure: unknown) => statusOf(failure) === 412

const mostLooks = 3

/**
 * Reads what is stored, and writes what follows from it; again, when the service says that others have written in
 * between. `write` hands the ground to its first call.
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
