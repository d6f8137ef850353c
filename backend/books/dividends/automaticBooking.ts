import { shiftDays } from '../../../src/api/days'
import type { Account } from '../../accounts/account'
import { ApiError } from '../../input/apiError'
import { dividendsBetween, priceOn, type DividendEvent } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import { pricedInstrument, requireHolding, unitsFor } from '../holding'
import { sendNotification } from '../messages/messages'
import { formerAccount, removeEntry } from '../trades/editing'
import { usualFunding } from '../trades/usualFunding'
import { bookDividend, type DividendBooking } from './booking'
import {
  dividendId,
  findOutdated,
  heldBefore,
  holdingDividends,
  paidWithin,
  receivedOf,
} from './holdingDividends'
import type { HoldingDividend } from './matching'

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
    const record = `assets ${holding.id}`
    // Former versions stored no start date: start now.
    if (!settled) return [{ date: today, record, book: () => enableAutomaticBooking(account, holding) }]
    const instrument = settled < today && pricedInstrument(holding)
    if (!instrument) return []
    const next = dividendsBetween(instrument, shiftDays(settled, -paidWithin), today).find(
      ({ payDate }) => payDate > settled && payDate <= today,
    )
    if (!next) return []
    const { payDate: date } = next
    return {
      date,
      record,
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
  // After a sale of all units, the dividend is booked as cash, as new units would reopen the position.
  const isHeld = heldBefore(account.book.valuation(holding).steps, shiftDays(payDate, 1)) > 0
  const mode = isHeld ? holding.dividend_mode : 'cash'
  const funding = mode === 'cash' ? usualFunding(account, holding, holding.linked_asset_id) : {}
  return bookAmount(account, dividend, { mode, remark: '自动记账', funding })
}

/** Books the calculated amount. Returns undefined if that isn't possible. */
function bookAmount(
  account: Account,
  dividend: HoldingDividend,
  booking: Pick<DividendBooking, 'before' | 'mode' | 'remark' | 'funding'>,
): Entry | undefined {
  const { holding, exDate, due } = dividend
  const price = priceOn(pricedInstrument(holding)!, exDate)
  const shares = { price, quantity: unitsFor(holding, due.own, price) }
  const received = receivedOf(account, dividend)
  try {
    return account.transaction(() =>
      bookDividend(account, { ...booking, dividend, due, received, shares, isAutomatic: true }),
    )
  } catch (error) {
    if (!(error instanceof ApiError)) throw error
    return undefined
  }
}

/** The lists of entries that `correctDividends` has checked. After a change, a holding has a new list. */
const checkedLists = new WeakSet<Entry[]>()

/** Corrects automatic dividends after the user has corrected earlier trades. */
export function correctDividends(account: Account): void {
  const { book } = account
  for (const { id } of book.holdings()) {
    if (checkedLists.has(book.entries(id))) continue
    bookAgain(account, requireHolding(account, id))
    // Oldest first, as a reinvested dividend increases the later ones.
    for (const entry of book.entries(id)) if (entry.is_automatic) correctDividend(account, entry)
    checkedLists.add(book.entries(id))
  }
}

/** Books deleted dividends again if units were held after all, e.g. because the user had entered a wrong date. */
function bookAgain(account: Account, holding: Holding) {
  const { deleted_dividends: deleted = [] } = holding
  const isHeld = ({ date }: Entry) => heldBefore(account.book.valuation(holding).steps, date) > 0
  const held = deleted.filter(isHeld)
  if (!held.length) return
  const changed = { ...holding, deleted_dividends: deleted.filter((entry) => !held.includes(entry)) }
  account.book.saveHolding(changed)
  for (const entry of held) {
    const dividend = holdingDividends(account, changed).find(({ id }) => id === entry.dividend_id)
    if (dividend && !dividend.entry) bookLike(account, dividend, entry)
  }
}

/** Deletes a dividend for which no units were held. */
function deleteDividend(account: Account, entry: Entry) {
  removeEntry(account, entry.id)
  const holding = requireHolding(account, entry.asset_id)
  const deleted_dividends = [...(holding.deleted_dividends ?? []), entry]
  account.book.saveHolding({ ...holding, deleted_dividends })
}

function correctDividend(account: Account, before: Entry) {
  const dividend = findOutdated(account, before)
  if (!dividend) return
  if (!dividend.quantity) return deleteDividend(account, before)
  // If the new amount can't be booked, e.g. because it is 0, keep the old one and don't try again.
  if (!bookLike(account, dividend, before)) account.book.saveEntry({ ...before, is_automatic: undefined })
}

/** Books the calculated amount in the same way as before, e.g. into the same account. */
function bookLike(account: Account, dividend: HoldingDividend, before: Entry): Entry | undefined {
  const mode = before.sub_type === 'reinvest' ? 'reinvest' : 'cash'
  return bookAmount(account, dividend, {
    before,
    mode,
    remark: before.remark,
    funding: formerAccount(account, before),
  })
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
