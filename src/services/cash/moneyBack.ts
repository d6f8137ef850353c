import type { MoneyBack } from '@/api/cash'
import { formatMoney } from '@/utils/format'

/** Explains before a deletion how it changes cash accounts and linked holdings. */
export function moneyBackText(sums: MoneyBack[], mask = (text: string) => text): string {
  const textsWithSign = (sign: number) =>
    sums
      .filter(({ amount }) => amount * sign > 0)
      .map(({ amount, currency }) => mask(formatMoney(Math.abs(amount), currency)))
      .join('、')
  const refunded = textsWithSign(1)
  const withdrawn = textsWithSign(-1)
  if (!refunded && !withdrawn) return '现金账户和关联资产不受影响。'
  return [
    refunded && `它的交易花掉的 ${refunded} 会退回现金账户或关联资产。`,
    withdrawn && `它的交易带来的 ${withdrawn} 会从现金账户或关联资产中扣回。`,
  ].join('')
}
