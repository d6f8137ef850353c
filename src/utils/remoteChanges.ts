import { getHomeStats } from '@/api/home'
import { getNotifications } from '@/api/messages'
import { createTransaction } from '@/api/trades'
import { topPage } from '@/platform/pages'
import { useUserStore } from '@/stores/user'
import { call } from './call'
import { ledgerVersion } from './ledgerVersion'
import { invalidateQueries, queryEntry, queryKey } from './queryCache'

const every = 20_000
/** Nothing changes under the hand of somebody who is busy here. */
const restsFor = 5_000

let known: { owner: string; figures: string; state?: string } | undefined

/** What a look compares with that is the first of a run, or after a write: home's total may be on screen by then. */
function shownAtHome(owner: string): string | undefined {
  const { data, requestedAt } = queryEntry(queryKey(owner, getHomeStats.path, {}), getHomeStats.path)
  return requestedAt ? JSON.stringify(data.value) : undefined
}

/** What another device recorded makes answers old, like a write of this one. */
export async function checkRemoteChanges(): Promise<void> {
  const user = useUserStore()
  const owner = user.ledgerOwner
  if (!owner || !user.isLoggedIn) return
  const display = { errorDisplay: 'silent', retryCount: 0 } as const
  const stats = await call(getHomeStats, {}, display).catch(() => undefined)
  if (!stats || user.ledgerOwner !== owner) return
  const figures = JSON.stringify(stats)
  const hasKnown = known?.owner === owner && known.state === ledgerVersion.handled
  const before = hasKnown ? known?.figures : shownAtHome(owner)
  // A tag moves no figure of home, and new prices are no change of the ledger.
  const isNews =
    ledgerVersion.latest !== ledgerVersion.handled || (before !== undefined && before !== figures)
  known = { owner, figures, state: ledgerVersion.latest }
  if (!isNews) return
  invalidateQueries(createTransaction.path)
  // A new day and an executed plan leave messages, too.
  invalidateQueries(getNotifications.path)
}

/**
 * A phone looks when it is taken up again. At a desk the window stays in sight while the phone records something, so
 * it looks by itself.
 */
export function watchRemoteChanges(): void {
  const isAtDesk = matchMedia('(hover: hover) and (pointer: fine)').matches
  let busyAt = 0
  const stir = () => (busyAt = Date.now())
  for (const event of ['pointermove', 'wheel', 'keydown'])
    window.addEventListener(event, stir, { passive: true })
  setInterval(() => {
    const isWanted = isAtDesk || !known
    if (isWanted && topPage.value?.lifecycle.visible.value && Date.now() - busyAt > restsFor)
      void checkRemoteChanges()
  }, every)
}
