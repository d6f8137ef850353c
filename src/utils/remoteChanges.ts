import { getHomeStats } from '@/api/home'
import { getNotifications } from '@/api/messages'
import { createTransaction } from '@/api/trades'
import { topPage } from '@/platform/pages'
import { useUserStore } from '@/stores/user'
import { call } from './call'
import { ledgerVersion } from './ledgerVersion'
import { invalidateQueries, queryEntry, queryKey } from './queryCache'

const every = 20_000
/** How long the user must have been idle before the app checks for changes, in ms. */
const restsFor = 5_000

let lastState: { owner: string; figures: string; state?: string } | undefined

/** The figures that home shows. The first check after a start or a write compares with them. */
function shownAtHome(owner: string): string | undefined {
  const { data, requestedAt } = queryEntry(queryKey(owner, getHomeStats.path, {}), getHomeStats.path)
  return requestedAt ? JSON.stringify(data.value) : undefined
}

/** Checks whether another device has changed the ledger, and marks cached responses as stale then. */
export async function checkRemoteChanges(): Promise<void> {
  const user = useUserStore()
  const owner = user.ledgerOwner
  if (!owner || !user.isLoggedIn) return
  const display = { errorDisplay: 'silent', retryCount: 0 } as const
  const stats = await call(getHomeStats, {}, display).catch(() => undefined)
  if (!stats || user.ledgerOwner !== owner) return
  const figures = JSON.stringify(stats)
  const hasKnown = lastState?.owner === owner && lastState.state === ledgerVersion.handled
  const before = hasKnown ? lastState?.figures : shownAtHome(owner)
  // New prices don't change the ledger's version, and a change of a tag doesn't change home's figures: compare both.
  const isNews =
    ledgerVersion.latest !== ledgerVersion.handled || (before !== undefined && before !== figures)
  lastState = { owner, figures, state: ledgerVersion.latest }
  if (!isNews) return
  invalidateQueries(createTransaction.path)
  // A new day or an executed plan creates messages, too.
  invalidateQueries(getNotifications.path)
}

/**
 * On a phone, the app checks when it returns to the foreground. On a desktop, the window stays visible while the user
 * records something on the phone, so the app checks regularly.
 */
export function watchRemoteChanges(): void {
  const isAtDesk = matchMedia('(hover: hover) and (pointer: fine)').matches
  let busyAt = 0
  const markBusy = () => (busyAt = Date.now())
  for (const event of ['pointermove', 'wheel', 'keydown'])
    window.addEventListener(event, markBusy, { passive: true })
  setInterval(() => {
    const needsCheck = isAtDesk || !lastState
    if (needsCheck && topPage.value?.lifecycle.visible.value && Date.now() - busyAt > restsFor)
      void checkRemoteChanges()
  }, every)
}
