import type { ExportFile } from '../../../src/api/imports'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { readDate, readText, type Body } from '../../input/body'
import type { SendMail } from '../../mail/mail'
import type { Sheet } from '../../spreadsheets/writeWorkbook'
import { storeExport } from './exportFiles'
import { movementSheets, todaySheets, netWorthSheets } from './exportSheets'

/** The minimum time between two mails, in ms. */
const pause = 60_000
const lastMail = new WeakMap<Account, number>()

function readEmail(body: Body): string {
  const email = readText(body.email, '邮箱', 200)
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email) ? email : fail(422, '邮箱格式不正确')
}

export function exportSheets(account: Account, body: Body): Sheet[] {
  readEmail(body)
  const from = body.start_date ? readDate(body.start_date, '开始日期') : '0000-00-00'
  const to = body.end_date ? readDate(body.end_date, '结束日期') : account.today
  const sheets = [
    ...(body.include_holdings === true ? todaySheets(account) : []),
    ...(body.include_transactions === true ? movementSheets(account, from, to) : []),
    ...(body.include_net_worth === true ? netWorthSheets(account, from, to) : []),
  ]
  return sheets.length ? sheets : fail(422, '请至少选择一项导出内容')
}

/** Sends an export by mail. If there is no mail server or sending fails, stores it as a file in the app. */
export function deliverExport(
  account: Account,
  body: Body,
  content: Uint8Array,
  sendMail: SendMail | undefined,
): { file?: ExportFile } {
  const name = `Velmora-${account.today}.xlsx`
  if (!sendMail) return { file: storeExport(account, name, content, '') }
  const now = account.clock.now().getTime()
  if (now - (lastMail.get(account) ?? 0) < pause) fail(429, '导出太频繁，请一分钟后再试')
  lastMail.set(account, now)
  const to = readEmail(body)
  sendMail({
    to,
    subject: 'Velmora 数据导出',
    attachments: [{ filename: name, content }],
    text: `您在 Velmora 导出的数据见附件「${name}」。\n\n如果不是您本人操作，请尽快修改密码。`,
  }).catch((error: unknown) => {
    console.error('An export could not be mailed:', error)
    // The user may have been deleted meanwhile.
    if (!account.count('users')) return
    account.transaction(() => storeExport(account, name, content, `邮件没有发送到 ${to}。`))
  })
  return {}
}
