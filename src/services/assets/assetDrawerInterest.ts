import type { Asset, InterestDetail, PrincipalChanges } from '@/api/assets'
import { getAssetDisplayCurrency } from '@/services/assets/holdingMoney'
import { getCurrencySymbol } from '@/utils/currency'
import { signClass } from '@/utils/figures'
import { formatAmount, formatSignedMoney, formatYearlyRate } from '@/utils/format'
import type { DrawerRow } from './assetDrawer'

/** The interest of a deposit, its terms, and the history of its principal. */

const earnsInterest = (item: Asset) => Boolean(item.is_custom && item.interest_enabled)

export function interestSection(item: Asset, detail?: InterestDetail): DrawerRow[] {
  if (!earnsInterest(item)) return []
  const row = (key: string, label: string, text: string, tone?: 'up'): DrawerRow => ({
    key,
    label,
    figures: [{ text, tone, masked: true }],
  })
  const isKnown = (value: unknown) => value !== null && value !== undefined
  return [
    ...(isKnown(item.cumulative_interest_original)
      ? [row('total', '累计利息', `+${formatAmount(item.cumulative_interest_original)}`, 'up')]
      : []),
    ...(isKnown(item.today_interest)
      ? [row('today', '今日利息', `+${formatAmount(item.today_interest)}`, 'up')]
      : []),
    ...(detail && detail.paid > 0
      ? [
          {
            key: 'paid',
            label: '已付 / 待付',
            figures: [
              { text: formatAmount(detail.paid), masked: true },
              { text: '/' },
              { text: formatAmount(detail.unpaid), masked: true },
            ],
          },
        ]
      : []),
  ]
}

const basisLabels: Record<number, string> = { 360: '360天/年', 365: '365天/年', 366: '平年365天 / 闰年366天' }

export function termsSection(item: Asset): DrawerRow[] {
  if (!earnsInterest(item)) return []
  const row = (key: string, label: string, text: string): DrawerRow => ({ key, label, figures: [{ text }] })
  const { annual_rate: rate, interest_days_basis: basis } = item
  return [
    ...(item.custom_start_date ? [row('start', '起息日', item.custom_start_date)] : []),
    row('rate', '年利率', rate === null || rate === undefined ? '--' : formatYearlyRate(rate)),
    ...(basis === undefined
      ? []
      : [row('basis', '计息基数', basis === null ? '--' : (basisLabels[basis] ?? `${basis}天/年`))]),
  ]
}

const changeLabels: Record<string, string> = {
  deposit: '存入',
  withdraw: '取出',
  adjust: '调整',
  interest_capitalized: '利息转本金',
}

const shownChanges = 5

export function principalRows(item: Asset, principal?: PrincipalChanges): DrawerRow[] {
  if (!earnsInterest(item) || !principal?.items.length) return []
  const symbol = getCurrencySymbol(getAssetDisplayCurrency(item))
  return [
    {
      key: 'current',
      label: '当前本金',
      figures: [{ text: formatAmount(principal.current_principal), masked: true }],
    },
    ...principal.items.slice(0, shownChanges).map((change) => ({
      key: change.id,
      label: `${change.change_date} ${changeLabels[change.change_type] ?? change.change_type}`,
      figures: [
        { text: formatSignedMoney(change.amount, symbol), tone: signClass(change.amount), masked: true },
      ],
    })),
  ]
}
