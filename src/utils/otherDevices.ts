import { topPage } from '@/platform/pages'
import { getHomeStats } from '@/records/home'
import { getNotifications } from '@/records/messages'
import { createTransaction } from '@/records/trades'
import { useUserStore } from '@/stores/user'
import { announceWrite, keptAnswer, questionOf } from './answers'
import { call } from './call'

const every = 20_000
/** Nothing changes under the hand of somebody who is busy here. */
const restsFor = 5_000

let known: { owner: string; figures: string } | undefined

/** What the first look of a run compares with: home's total may be on screen for a while by then. */
function shownAtHome(owner: string): string | undefined {
  const { answer, askedAt } = keptAnswer(questionOf(owner, getHomeStats.path, {}), getHomeStats.path)
  return askedAt ? JSON.stringify(answer.value) : undefined
}

/** What another device recorded makes answers old, like a write of this one. */
export async function lookForChanges(): Promise<void> {
  const user = useUserStore()
  const owner = user.ledgerOwner
  if (!owner || !user.isLoggedIn) return
  const display = { errorDisplay: 'silent', retryCount: 0 } as const
  const stats = await call(getHomeStats, {}, display).catch(() => undefined)
  if (!stats || user.ledgerOwner !== owner) return
  const figures = JSON.stringify(stats)
  const before = known?.owner === owner ? known.figures : shownAtHome(owner)
  const isNews = before !== undefined && before !== figures
  known = { owner, figures }
  if (!isNews) return
  announceWrite(createTransaction.path)
  // A new day and an executed plan leave messages, too.
  announceWrite(getNotifications.path)
}

/**
 * A phone looks when it is taken up again. At a desk the window stays in sight while the phone records something, so
 * it looks by itself.
 */
export function followOtherDevices(): void {
  const isAtDesk = matchMedia('(hover: hover) and (pointer: fine)').matches
  let busyAt = 0
  const stir = () => (busyAt = Date.now())
  for (const event of ['pointermove', 'wheel', 'keydown'])
    window.addEventListener(event, stir, { passive: true })
  setInterval(() => {
    const isWanted = isAtDesk || !known
    if (isWanted && topPage.value?.life.visible.value && Date.now() - busyAt > restsFor) void lookForChanges()
  }, every)
}
