import { statusOf } from '@/platform/http'

/** The version of the user's ledger on which a write is based, from the `Ledger-State` header. */
export interface BaseVersion {
  version?: string
}

const readers = new Set<BaseVersion>()
/**
 * `latest` is the last version that the backend reported. All changes up to `handled` have marked cached responses as
 * stale.
 */
export const ledgerVersion: { latest?: string; handled?: string } = {}

/** Equals no real version, so the backend rejects a write that is based on it. */
const moved = 'moved'

/**
 * Called with the `Ledger-State` header of every response; without it, there is no conflict detection. If responses
 * name different versions, another device wrote in between. As they can arrive out of order, nobody knows which data
 * is newer.
 */
export function trackLedgerVersion(state: string | undefined): void {
  if (!state) return
  ledgerVersion.latest = state
  ledgerVersion.handled ??= state
  for (const reader of readers) reader.version = (reader.version ?? state) === state ? state : moved
}

/** Conflict: another device wrote after the data for this write was read. Nothing was stored. */
export const isVersionConflict = (failure: unknown) => statusOf(failure) === 412

const maxAttempts = 3

/**
 * Optimistic locking: reads data and writes what is based on it; does both again after a conflict. `write` passes the
 * base version to its first call.
 */
export async function retryOnConflict<Read, Written>(
  read: () => Promise<Read>,
  write: (data: Read, baseVersion: BaseVersion) => Promise<Written>,
): Promise<Written> {
  for (let attempt = 1; ; attempt++) {
    const baseVersion: BaseVersion = {}
    readers.add(baseVersion)
    const data = await read().finally(() => readers.delete(baseVersion))
    try {
      return await write(data, baseVersion)
    } catch (failure) {
      if (attempt === maxAttempts || !isVersionConflict(failure)) throw failure
    }
  }
}
