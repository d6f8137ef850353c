import type { CashEntry, CashSettings } from '../../src/api/cash'
import type { SurveyResponse } from '../../src/api/home'
import type { IndexPlan } from '../../src/api/indexes'
import type { PolicySubject } from '../../src/api/insurance'
import type { Notification } from '../../src/api/messages'
import type { AppVersionRecord } from '../../src/api/operator'
import type { TagType } from '../../src/api/tags'
import type { OwnFund } from '../market/instruments'
import type { StoredResponse, StoredUser } from './account'
import type { Holding } from './assets'
import type { StoredCashAccount } from './cash'
import type { StoredCategory, StoredChart } from './charts'
import type { StoredDividend } from './dividends'
import type { StoredThread } from './feedback'
import type { StoredExport, StoredFile, Upload } from './files'
import type { StoredGoal } from './goals'
import type { StoredImport } from './imports'
import type { StoredIndexView } from './indexes'
import type { StoredPayment, StoredPolicy } from './insurance'
import type { StoredLiability, StoredMovement, StoredRepaymentPlan } from './liabilities'
import type { StoredAnchor } from './market'
import type { NotificationDigest, ReminderProgress } from './messages'
import type { StoredRun, Visit } from './operator'
import type { StoredExecution, StoredPlan } from './plans'
import type { StoredPortfolio } from './portfolios'
import type { StoredRebalancePlan } from './rebalancing'
import type { Entry, StoredPending, StoredPendingRecord } from './trades'
import type { StoredValuation } from './valuations'

/** What is kept of each user, by the name of its collection. */
export interface Collections {
  /** The user, under the user's own id. */
  users: StoredUser
  /** By kind and text, such as "phone:13800138000". */
  identities: object
  /** By the hash of the token; the phone that signed in by its hash, too. */
  tokens: { created_at: string; phone?: string }
  answers: StoredResponse
  settings: { key: string; value: unknown }
  /** A message that was put off stays unread but no longer opens by itself. */
  notifications: Notification & { popup_dismissed?: boolean; pile?: NotificationDigest }
  /** One record, "until". */
  reminded: ReminderProgress
  feedback: StoredThread
  /** By day. */
  visits: Visit
  uploads: Upload

  portfolios: StoredPortfolio
  assets: Holding
  transactions: Entry
  pending_transactions: StoredPending
  pending_records: StoredPendingRecord
  recurring_plans: StoredPlan
  plan_executions: StoredExecution
  price_anchors: StoredAnchor
  tag_types: TagType
  cash_accounts: StoredCashAccount
  cash_entries: CashEntry
  /** One record, "settings". */
  cash_settings: CashSettings
  charts: StoredChart
  chart_categories: StoredCategory
  /** Answered or put away; either way it isn't shown again. */
  survey_answers: SurveyResponse | { dismissed: true }
  dividend_records: StoredDividend
  import_records: StoredImport
  own_funds: OwnFund
  export_files: StoredExport
  /** Base64, under the id of the file. */
  export_contents: { content: string }
  liabilities: StoredLiability
  liability_movements: StoredMovement
  repayment_plans: StoredRepaymentPlan
  valuations: StoredValuation
  policies: StoredPolicy
  policy_payments: StoredPayment
  insured: PolicySubject
  policy_files: StoredFile
  /** Base64, under the id of the file. */
  policy_file_contents: { content: string }
  rebalance_plans: StoredRebalancePlan
  goals: StoredGoal
  /** Under the code of the index. */
  index_views: StoredIndexView
  index_plans: IndexPlan

  /** Of the service itself, as the two below. */
  versions: AppVersionRecord
  task_runs: StoredRun
}
