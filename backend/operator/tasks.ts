import type { AdminTask, AdminTaskAction } from '../../src/api/operator'
import type { Account } from '../accounts/account'
import { bookDueEntries } from '../books/dueEntries'
import { mailOperators } from '../books/feedback/operators'
import { deleteExpiredExports } from '../books/imports/exportFiles'
import { executePending } from '../books/trades/pending'
import type { Context } from '../context'
import { deleteOldPictures } from '../files/uploads'
import { deleteOldResponses } from '../http/idempotency'
import { fail } from '../input/apiError'
import { instruments } from '../market/instruments'
import { latestQuote } from '../market/prices'
import type { StoredUser } from '../schema/account'
import type { StoredThread } from '../schema/feedback'
import { deleteOldRuns } from './runLog'
import type { Schedule } from './schedule'

/** Does the work and returns a summary. Other requests are handled during each `pause`. */
type Work = (context: Context, pause: () => Promise<void>) => Promise<string>

export interface Task extends Pick<AdminTask, 'name' | 'display_name' | 'description' | 'group'> {
  /** If missing, the task is only started manually. */
  schedule?: Schedule
  work: Work
  actions?: (AdminTaskAction & { work: Work })[]
}

/**
 * Runs the work for one user after the other, and returns the sum of the results. If the work fails for some users,
 * throws after the last one.
 */
async function forEachUser(
  { store, accountOf }: Context,
  pause: () => Promise<void>,
  work: (account: Account) => number,
) {
  const users = store.listAll<StoredUser>('users')
  let count = 0
  let failed = 0
  for (const { id } of users) {
    await pause()
    try {
      // Skip users who were deleted meanwhile.
      if (accountOf(id).get('users', id)) count += work(accountOf(id))
    } catch (error) {
      console.error(`Task for user ${id}`, error)
      failed += 1
    }
  }
  if (failed) fail(500, `${failed} 位用户处理失败，原因见日志；其余 ${users.length - failed} 位已处理`)
  return { users: users.length, count }
}

const bookDueForEveryUser: Work = async (context, pause) => {
  const { users, count } = await forEachUser(context, pause, bookDueEntries)
  return `检查 ${users} 位用户，入账 ${count} 笔`
}

const publishPrices: Work = async (context, pause) => {
  const today = context.clock.today()
  let fresh = 0
  for (const [index, instrument] of instruments.entries()) {
    if (index % 50 === 0) await pause()
    if (latestQuote(instrument, today).date === today) fresh += 1
  }
  const { count } = await forEachUser(context, pause, (account) => {
    const waiting = account.count('pending_transactions')
    executePending(account)
    return waiting - account.count('pending_transactions')
  })
  return `${instruments.length} 个品种，其中 ${fresh} 个有当天价格；${count} 笔待确认交易入账`
}

const maxRetries = 5

const mailAgain: Work = async (services) => {
  /** Recent feedback is skipped, as its mail may still be on the way. */
  const anHourAgo = new Date(services.clock.now().getTime() - 60 * 60_000).toISOString()
  const isUnsent = ({ mail_status, create_time, retry_count }: StoredThread) =>
    (mail_status === 'failed' || (mail_status === 'pending' && create_time < anHourAgo)) &&
    retry_count < maxRetries
  const waiting = services.store.listAll<StoredThread>('feedback').filter(isUnsent)
  let sent = 0
  for (const thread of waiting) {
    const account = services.accountOf(thread.user_id)
    await mailOperators(services, account, thread)
    const tried = account.get('feedback', thread.id)
    if (!tried) continue
    account.put('feedback', thread.id, { ...tried, retry_count: tried.retry_count + 1 })
    if (tried.mail_status === 'sent') sent += 1
  }
  return `补发 ${waiting.length} 封，成功 ${sent} 封`
}

const recalculateHoldings: Work = async (context, pause) => {
  const { users, count } = await forEachUser(context, pause, ({ book }) => {
    for (const holding of book.holdings()) {
      book.saveHolding(holding)
      book.valuation(holding)
    }
    return book.holdings().length
  })
  return `${users} 位用户的 ${count} 项持仓已重新计算`
}

const cleanUp: Work = async (context, pause) => {
  const responseCount = deleteOldResponses(context)
  const runCount = deleteOldRuns(context)
  const { count } = await forEachUser(
    context,
    pause,
    (account) => deleteOldPictures(context, account.id) + deleteExpiredExports(account),
  )
  return `删除 ${count} 个图片和导出文件、${responseCount} 条提交凭据、${runCount} 条执行记录`
}

const tasks: Task[] = [
  {
    name: 'publish_prices',
    display_name: '更新行情与净值',
    description: '取得全部品种的最新价格；净值已公布的待确认交易随即入账。',
    group: '估值更新',
    schedule: { everyMinutes: 60 },
    work: publishPrices,
    actions: [
      {
        name: 'reckon_again',
        label: '重算持仓',
        confirm_desc: '将按全部交易重新计算每位用户的持仓市值和收益，交易记录不会改变。',
        work: recalculateHoldings,
      },
    ],
  },
  {
    name: 'settle_due',
    display_name: '到期入账',
    description: '逐户执行到期的定投和还款计划，自动记录已派发的分红，并发送提醒。用户打开应用时也会处理。',
    group: '业务运营',
    schedule: { dailyAt: '00:05' },
    work: bookDueForEveryUser,
  },
  {
    name: 'clean_up',
    display_name: '清理过期数据',
    description: '删除一天前用于识别的图片和导出的文件、一周前的提交凭据和三十天前的任务执行记录。',
    group: '系统运维',
    schedule: { dailyAt: '03:30' },
    work: cleanUp,
  },
]

/** Only added if a mail server is configured. */
const mailFeedback: Task = {
  name: 'mail_feedback',
  display_name: '补发反馈邮件',
  description: '用户提交反馈时会发邮件通知运营人员；没有发出的，由此重试。',
  group: '业务运营',
  schedule: { everyMinutes: 60 },
  work: mailAgain,
}

/** Only added if the date was fixed by a setting. */
const nextDay: Task = {
  name: 'next_day',
  display_name: '进入下一天',
  description: '服务的日期已被固定。执行后日期加一天，并处理所有用户当天到期的事项，不能退回。',
  group: '系统运维',
  async work(context, pause) {
    context.clock.moveOn?.()
    return `今天是 ${context.clock.today()}；${await bookDueForEveryUser(context, pause)}`
  },
}

export const tasksOf = ({ clock, sendMail }: Context): Task[] => [
  ...tasks,
  ...(sendMail ? [mailFeedback] : []),
  ...(clock.moveOn ? [nextDay] : []),
]
