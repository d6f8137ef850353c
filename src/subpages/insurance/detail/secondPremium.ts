import { showDialog } from '@/platform/dialogs'

/** Who pays and who keeps the books may both record a premium: asks before a period that has one gets another. */
export async function confirmSecond(dates: string[]): Promise<boolean> {
  if (!dates.length) return true
  const { confirm } = await showDialog({
    title: '这一期已有缴费记录',
    content: `${dates.join('、')} 已经有保费记录。继续添加会多算一期，例如预缴了下一期。`,
    confirmText: '继续添加',
  })
  return confirm
}
