import type { SameDayDuplicate } from '@/api/trades'
import { showDialog } from '@/platform/dialogs'
import { transactionTypeLabels } from '@/services/trades/transactionLabels'
import { explain } from '@/utils/toast'

/** Messages and questions of the pages that record transactions. */

export function showFormatError(label: string) {
  return explain(
    '数字格式有误',
    `「${label}」里含有无法识别的字符，请只填写数字和一个小数点。\n如果输入法是中文状态，按 Shift 切换成英文后再输入小数点即可正常录入。`,
    '去修改',
  )
}

/** Resolves to true if the user confirms that the new transaction isn't a duplicate. */
export async function confirmDuplicate(
  duplicate: Omit<SameDayDuplicate, 'existing_amount'>,
): Promise<boolean> {
  const direction = transactionTypeLabels[duplicate.direction] ?? duplicate.direction
  const shares = duplicate.existing_quantity ? '、份额' : ''
  const { confirm } = await showDialog({
    title: '这笔可能已经记过',
    content: `账本里 ${duplicate.matched_date} 已有一笔${direction}，方向、日期、金额${shares}都对得上。\n\n确认是两笔不同的交易吗？`,
    cancelText: '返回检查',
    confirmText: '仍然记录',
  })
  return confirm
}

/** Informs after a save that a similar transaction exists. */
export function explainDuplicate(
  title: string,
  { matched_date, direction }: Omit<SameDayDuplicate, 'existing_amount'>,
) {
  const word = transactionTypeLabels[direction] ?? direction
  return explain(
    title,
    `账本里 ${matched_date} 已有一笔${word}，方向、日期、金额都对得上。\n\n如果不是有意的，可以再改一下日期或金额。`,
  )
}

/** Explains why an order asks for the fee before its price is known. */
export const explainOrderFee = () =>
  explain(
    '关于手续费',
    '提前录入买卖时，系统唯一没法自动补的就是手续费（净值、份额都可以等）。\n\n· 填了手续费：净值出来后，系统会自动把这笔转成正式交易，直接计入持仓。\n· 没填手续费：净值出来后，这笔仍需你手动补录手续费，才能算完成。',
  )
