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

/** The stored documents of each user, by collection. */
export interface Collections {
  /** One document, with the user's id. */
  users: StoredUser
  /** The id consists of type and text, e.g. "phone:13800138000". */
  identities: object
  /** The id is the hash of the token; `phone` is the hash of the phone's id. */
  tokens: { created_at: string; phone?: string }
  answers: StoredResponse
  settings: { key: string; value: unknown }
  /**
   * A notification with `popup_dismissed` is unread, but doesn't pop up again. `popup_until` is the last day on which it
   * pops up.
   */
  notifications: Notification & { popup_dismissed?: boolean; popup_until?: string; pile?: NotificationDigest }
  /** One document with the id "until". */
  reminded: ReminderProgress
  feedback: StoredThread
  /** The id is the date. */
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
  /** One document with the id "settings". */
  cash_settings: CashSettings
  charts: StoredChart
  chart_categories: StoredCategory
  /** A survey that was answered or dismissed isn't shown again. */
  survey_answers: SurveyResponse | { dismissed: true }
  dividend_records: StoredDividend
  import_records: StoredImport
  own_funds: OwnFund
  export_files: StoredExport
  /** In base64, with the id of the export. */
  export_contents: { content: string }
  liabilities: StoredLiability
  liability_movements: StoredMovement
  repayment_plans: StoredRepaymentPlan
  valuations: StoredValuation
  policies: StoredPolicy
  policy_payments: StoredPayment
  insured: PolicySubject
  policy_files: StoredFile
  /** In base64, with the id of the attachment. */
  policy_file_contents: { content: string }
  rebalance_plans: StoredRebalancePlan
  goals: StoredGoal
  /** The id is the code of the index. */
  index_views: StoredIndexView
  index_plans: IndexPlan

  /** The collections from here on belong to the service, not to a user. */
  versions: AppVersionRecord
  task_runs: StoredRun
}
