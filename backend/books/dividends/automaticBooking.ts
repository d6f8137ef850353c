import { shiftDays } from '../../../src/api/days'
import type { Account } from '../../accounts/account'
import { ApiError } from '../../input/apiError'
import { dividendsBetween, priceOn, type DividendEvent } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import { pricedInstrument, unitsFor } from '../holding'
import { sendNotification } from '../messages/messages'
import { usualFunding } from '../trades/usualFunding'
import { bookDividend } from './booking'
import { dividendId, heldBefore, holdingDividends, paidWithin, receivedOf } from './holdingDividends'

/**
 * Switches automatic booking on or off. It starts with dividends paid from the next day on; the user records earlier
 * ones.
 */
export function automaticBooking({ today }: Account, holding: Holding, on: boolean): Partial<Holding> {
  const since = holding.dividend_auto_record ? holding.dividends_settled_until : today
  return { dividend_auto_record: on, dividends_settled_until: on ? (since ?? today) : undefined }
}

/** For each holding, the next dividend to be booked automatically. If booking fails, it isn't tried again. */
export function dueDividends(account: Account) {
  const { book, today } = account
  return book.holdings().flatMap((holding) => {
    const { dividend_auto_record, dividends_settled_until: settled } = holding
    if (!dividend_auto_record) return []
    // Former versions stored no start date: start now.
    if (!settled) return [{ date: today, book: () => enableAutomaticBooking(account, holding) }]
    const instrument = settled < today && pricedInstrument(holding)
    if (!instrument) return []
    const next = dividendsBetween(instrument, shiftDays(settled, -paidWithin), today).find(
      ({ payDate }) => payDate > settled && payDate <= today,
    )
    if (!next) return []
    const { payDate: date } = next
    return {
      date,
      book() {
        const changed = { ...holding, dividends_settled_until: date }
        book.saveHolding(changed)
        const entry = bookOnce(account, changed, next)
        if (entry) notify(account, changed, entry, date)
      },
    }
  })
}

const enableAutomaticBooking = (account: Account, holding: Holding) =>
  account.book.saveHolding({ ...holding, ...automaticBooking(account, holding, true) })

/** Books a dividend that isn't recorded yet. If it can't be booked, it stays in the list of missing dividends. */
function bookOnce(account: Account, holding: Holding, { exDate, payDate }: DividendEvent): Entry | undefined {
  const id = dividendId(holding.id, exDate)
  const dividend = holdingDividends(account, holding).find((each) => each.id === id)
  if (!dividend || dividend.entry || !holding.dividend_mode) return undefined
  const { due } = dividend
  const price = priceOn(pricedInstrument(holding)!, exDate)
  // After a sale of all units, the dividend is booked as cash, as new units would reopen the position.
  const isHeld = heldBefore(account.book.valuation(holding).steps, shiftDays(payDate, 1)) > 0
  const mode = isHeld ? holding.dividend_mode : 'cash'
  const booking = {
    dividend,
    mode,
    due,
    received: receivedOf(account, dividend),
    remark: '自动记账',
    shares: { price, quantity: unitsFor(holding, due.own, price) },
    funding: mode === 'cash' ? usualFunding(account, holding, holding.linked_asset_id) : {},
  }
  try {
    return account.transaction(() => bookDividend(account, booking))
  } catch (error) {
    if (!(error instanceof ApiError)) throw error
    return undefined
  }
}

function notify(account: Account, holding: Holding, entry: Entry, paidOn: string) {
  if (account.setting('notify_dividend_auto_record') === false) return
  const name = account.book.nameOf(holding)
  const kind = entry.sub_type === 'reinvest' ? '红利再投' : '现金分红'
  sendNotification(account, {
    date: paidOn,
    about: `dividend ${holding.id}`,
    title: '分红已自动记账',
    content: `「${name}」${entry.date} 的${kind}已自动记账。`,
    page: '/subpages/transaction/detail/detail',
    params: { id: entry.id },
  })
}
