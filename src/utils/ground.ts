import { statusOf } from '@/platform/http'

/** What the service called the state of the user's ledger when the first of what a change starts from was read. */
export interface Ground {
  state?: string
}

const readers = new Set<Ground>()

/** With every answer; a service that names none refuses nothing. */
export function hearLedgerState(state: string | undefined): void {
  if (state) for (const ground of readers) ground.state ??= state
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
