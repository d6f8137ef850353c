import type { CashAccount, CashEntryRequest, CashEntryType, CashInterestSettings } from '@/api/cash'
import { round } from '@/api/numbers'
import { numberOrZero, readNumber } from '@/utils/numberInput'

/** The texts and forms for cash accounts and their interest. */

/** The account to show: the selected one if it is enabled, or else the first enabled one. */
export function shownAccount(accounts: CashAccount[], currency: string): CashAccount | undefined {
  const inUse = accounts.filter(({ enabled }) => enabled)
  return inUse.find((account) => account.currency === currency) ?? inUse[0]
}

/** Formats a fraction as a percentage without "%", e.g. "1.50". */
export const rateText = (rate: number | null | undefined) => round((rate ?? 0) * 100, 2).toFixed(2)

export const basisText = (basis: number | undefined) =>
  basis === 366 ? '平年365 / 闰年366' : `${basis ?? 360}天`

export const entryTitles: Record<CashEntryType, string> = {
  deposit: '存入',
  withdraw: '取出',
  adjust: '调整余额',
}

export interface CashEntryForm {
  type: CashEntryType
  amount: string
  remark: string
}

/** The request for an entry; undefined if the amount is invalid. Only a correction can be 0. */
export function toCashEntry(form: CashEntryForm, currency: string): CashEntryRequest | undefined {
  const typed = readNumber(form.amount)
  const amount = typed === undefined ? -1 : round(typed, 2)
  if (amount < 0 || (amount === 0 && form.type !== 'adjust')) return undefined
  const money = form.type === 'adjust' ? { target_balance: amount } : { amount }
  return { currency, entry_type: form.type, ...money, remark: form.remark.trim() }
}

/** How an entry changes the balance. */
export function changeBy({ entry_type, amount = 0, target_balance = 0 }: CashEntryRequest, balance: number) {
  if (entry_type === 'adjust') return round(target_balance - balance, 2)
  return entry_type === 'deposit' ? amount : -amount
}

export interface CashInterestForm {
  enabled: boolean
  /** In percent. */
  rate: string
  basis: number
}

/** Keeps all decimals of the rate, so that saving the unchanged form changes nothing. */
export function interestForm(account: CashAccount | undefined): CashInterestForm {
  const percent = round((account?.annual_rate ?? 0) * 100, 4)
  const decimals = Math.max(2, String(percent).split('.')[1]?.length ?? 0)
  return {
    enabled: account?.interest_enabled ?? false,
    rate: percent ? percent.toFixed(decimals) : '',
    basis: account?.interest_days_basis ?? 360,
  }
}

/** The interest settings to send; undefined if interest is enabled without a rate. */
export function toCashInterest({ enabled, rate, basis }: CashInterestForm): CashInterestSettings | undefined {
  const settings = { interest_enabled: enabled, interest_days_basis: basis }
  if (!enabled) return { ...settings, annual_rate: null }
  const fraction = round(numberOrZero(rate) / 100, 6)
  return fraction > 0 ? { ...settings, annual_rate: fraction } : undefined
}

export function rateBucket({ annual_rate }: CashInterestSettings): string | null {
  if (annual_rate === null) return null
  return annual_rate < 0.02 ? '<2%' : annual_rate < 0.04 ? '2-4%' : '>=4%'
}
