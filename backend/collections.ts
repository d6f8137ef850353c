import type { CashEntry, CashSettings } from '../src/records/cash'
import type { SurveyResponse } from '../src/records/home'
import type { IndexPlan } from '../src/records/indexes'
import type { Notification } from '../src/records/messages'
import type { AppVersionRecord } from '../src/records/operator'
import type { TagType } from '../src/records/tags'
import type { StoredCashAccount } from './books/cash/cashBook'
import type { StoredDividend } from './books/dividends/holdingDividends'
import type { StoredExport } from './books/imports/exportFiles'
import type { StoredImport } from './books/imports/importRecords'
import type { StoredIndexView } from './books/indexes/overview'
import type { StoredThread } from './books/feedback/threads'
import type { PolicySubject } from '../src/records/insurance'
import type { StoredFile } from './books/insurance/attachments'
import type { StoredPayment, StoredPolicy } from './books/insurance/policyBook'
import type { StoredCategory, StoredChart } from './books/charts/charts'
import type { StoredLiability, StoredMovement } from './books/liabilities/liabilities'
import type { StoredRepaymentPlan } from './books/liabilities/repaymentPlans'
import type { StoredPortfolio } from './books/display'
import type { StoredGoal } from './books/goals/goals'
import type { Holding } from './books/holding'
import type { Entry } from './books/ledger'
import type { StoredAnchor } from './books/market/anchors'
import type { Pile } from './books/messages/messages'
import type { Reminded } from './books/messages/reminders'
import type { StoredExecution } from './books/plans/executions'
import type { StoredPlan } from './books/plans/planRecord'
import type { StoredRebalancePlan } from './books/rebalancing/plans'
import type { StoredPending } from './books/trades/pending'
import type { StoredPendingRecord } from './books/trades/pendingRecords'
import type { StoredValuation } from './books/valuations/countedValuations'
import type { KeptAnswer } from './keptAnswers'
import type { OwnFund } from './market/instruments'
import type { StoredRun } from './operator/runLog'
import type { Visit } from './operator/statistics'
import type { StoredUser } from './users'

/** What is kept of each user, by the name of its collection. */
export interface Collections {
  /** The user, under the user's own id. */
  users: StoredUser
  /** By kind and text, such as "phone:13800138000". */
  identities: object
  /** By the hash of the token. */
  tokens: { created_at: string }
  answers: KeptAnswer
  settings: { key: string; value: unknown }
  /** A message that was put off stays unread but no longer opens by itself. */
  notifications: Notification & { popup_dismissed?: boolean; pile?: Pile }
  /** One record, "until". */
  reminded: Reminded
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

/** The right to upload one picture; the picture itself takes its place. */
interface Upload {
  key: string
  /** Base64 of the picture, once it is there. */
  content?: string
}
