import { get, jsonBody, list, noContent, post, put, queryParams, record, remove } from './endpoint'

/** Pure cover, or cover that a surrender pays something back of. */
export type PolicyCategory = 'consumption' | 'savings'

/** The kinds of cover, in the order in which they are offered and listed. */
export const policyTypes = {
  ci: '重疾',
  medical: '医疗',
  accident: '意外',
  term_life: '定期寿险',
  whole_life: '终身寿险',
  annuity: '年金险',
  endowment: '两全险',
  universal: '万能险',
  education: '教育金',
  vehicle: '车险',
  property: '财产险',
  other: '其他',
}
export type PolicyType = keyof typeof policyTypes

export type CoverageTermType = 'lifetime' | 'fixed' | 'to_age'
export type PremiumFrequency = 'monthly' | 'quarterly' | 'semi_yearly' | 'yearly' | 'single'

/** Months from one premium to the next; a single one isn't followed by another. */
export const premiumInterval: Record<PremiumFrequency, number> = {
  monthly: 1,
  quarterly: 3,
  semi_yearly: 6,
  yearly: 12,
  single: 12,
}

/** How many premiums a plan has in all; nothing while its years aren't known. */
export function periodsOf(frequency: PremiumFrequency, years: number | null | undefined): number | null {
  if (frequency === 'single') return 1
  return years ? years * (12 / premiumInterval[frequency]) : null
}

export type PolicyCurrency = 'CNY' | 'USD' | 'HKD'
export type SubjectType = 'person' | 'vehicle' | 'property' | 'other'

/** Who or what is insured, under any number of policies. */
export interface InsuranceSubject {
  id: string
  name: string
  subject_type: SubjectType
  policy_count: number
}

export type PolicySubject = Omit<InsuranceSubject, 'policy_count'>

/** What is written of a policy. What an update leaves out stays as it is, and null clears it. */
export interface PolicyPayload {
  name: string
  category: PolicyCategory
  policy_type: PolicyType | null
  insurer: string | null
  policy_no: string | null
  /** The card that pays the premiums. */
  debit_card: string | null
  /** The sum insured. */
  face_amount: number | null
  description: string | null
  subject_ids: string[]
  effective_date: string | null
  coverage_term_type: CoverageTermType | null
  coverage_end_date: string | null
  coverage_end_age: number | null
  /** Of one period. */
  premium_amount: number | null
  premium_frequency: PremiumFrequency
  payment_years: number | null
  /** The user's own number; left out once premiums are on record, which count themselves. */
  paid_periods: number
  next_payment_date: string | null
  currency: PolicyCurrency
  /** What a surrender would pay now; of savings policies alone, as are the two below. */
  cash_value: number | null
  cash_value_date: string | null
  counts_in_total: boolean
  source: string
}

/** A policy as the service tells of it. All its money is in its own currency. */
export interface InsurancePolicy extends Omit<PolicyPayload, 'subject_ids'> {
  id: string
  subjects: PolicySubject[]
  status: 'active' | 'surrendered'
  /** How many premiums are on record. */
  premium_flow_count: number
  total_periods: number | null
  total_paid: number | null
  remaining_amount: number | null
  remaining_periods: number | null
  is_paid_off: boolean
  /** The cover has ended, by itself or by a surrender. */
  is_expired: boolean
  is_soon_expiring: boolean
  days_to_expiry: number | null
  /** Below zero once a premium is overdue. */
  days_to_payment: number | null
  attachment_count: number
}

/** The totals of the policies in force, in CNY. */
export interface InsuranceSummary {
  policy_count: number
  subject_count: number
  annual_premium: number
  /** There is more that nobody entered. */
  annual_premium_partial: boolean
  total_paid: number
  remaining_amount: number
  remaining_amount_partial: boolean
  due_items: PolicyDueItem[]
  due_total: number
}

/** A premium or the end of a cover that is near. */
export interface PolicyDueItem {
  policy_id: string
  policy_name: string
  due_kind: 'coverage' | 'payment'
  due_date: string
  days_left: number
  /** In CNY. */
  amount: number
}

export type PolicyListView = 'all' | 'by_subject' | 'by_type'

/** The key of the group of policies that insure nobody yet. */
export const withoutSubject = '__none__'

export interface PolicyGroup {
  key: string
  name: string
  policy_count: number
  /** In CNY. */
  annual_premium: number
  policies: InsurancePolicy[]
}

export interface PolicyList {
  groups: PolicyGroup[]
  expired_count: number
}

export type CashFlowType = 'premium' | 'annuity' | 'dividend' | 'surrender' | 'other'
export type CashFlowDirection = 'in' | 'out'

export interface PolicyCashFlow {
  id: string
  flow_date: string
  amount: number
  direction: CashFlowDirection
  flow_type: CashFlowType
  remark?: string
  currency: string
}

export type NewCashFlow = Omit<PolicyCashFlow, 'id' | 'currency'>

export interface PolicyAttachment {
  id: string
  file_name: string
  /** "pdf", or the kind of a picture. */
  file_type: string
  file_size: number
  create_time: string
}

/** What a policy may carry. */
export const attachmentLimits = {
  count: 10,
  size: 20 * 1024 * 1024,
  extensions: ['pdf', 'jpg', 'jpeg', 'png', 'webp'],
}

/** A policy that was found in pictures. */
export interface PolicyRecognitionItem {
  draft: Partial<PolicyPayload>
  insured_names?: string[]
  subject_kind?: string
  face_amount?: number | null
  /** Why this one couldn't be read. */
  error?: string | null
}

export const getInsuranceSummary = get('/insurance/summary', record<InsuranceSummary>('policy_count'))
export const getInsurancePolicies = get(
  '/insurance/policies',
  record<PolicyList>('groups'),
  queryParams<{ view: PolicyListView; include_expired?: boolean }>(),
)
export const getInsurancePolicy = get('/insurance/policies/:id', record<InsurancePolicy>('id'))
export const createInsurancePolicy = post(
  '/insurance/policies',
  record<InsurancePolicy>('id'),
  jsonBody<Partial<PolicyPayload>>(),
)
export const updateInsurancePolicy = put(
  '/insurance/policies/:id',
  record<InsurancePolicy>('id'),
  jsonBody<Partial<PolicyPayload>>(),
)
export const deleteInsurancePolicy = remove('/insurance/policies/:id', noContent)
export const surrenderInsurancePolicy = post(
  '/insurance/policies/:id/surrender',
  record<InsurancePolicy>('id'),
)
export const importInsurancePolicies = post(
  '/insurance/policies/import',
  list<InsurancePolicy>(),
  jsonBody<{ items: Partial<PolicyPayload>[] }>(),
)
export const recognizeInsurancePolicies = post(
  '/insurance/ocr',
  list<PolicyRecognitionItem>('items'),
  jsonBody<{ image_keys: string[] }>(),
)

export const getPolicyCashFlows = get('/insurance/policies/:id/cash-flows', list<PolicyCashFlow>())
export const createPolicyCashFlow = post(
  '/insurance/policies/:id/cash-flows',
  record<InsurancePolicy>('id'),
  jsonBody<NewCashFlow>(),
)
export const createPolicyCashFlowsBatch = post(
  '/insurance/policies/:id/cash-flows/batch',
  record<InsurancePolicy>('id'),
  jsonBody<{ items: { flow_date: string; amount: string }[] }>(),
)
export const deletePolicyCashFlow = remove('/insurance/cash-flows/:id', noContent)

export const getPolicyAttachments = get('/insurance/policies/:id/attachments', list<PolicyAttachment>())
export const deletePolicyAttachment = remove('/insurance/attachments/:id', noContent)
export const getPolicyAttachmentDownload = get(
  '/insurance/attachments/:id/download',
  record<{ url: string }>('url'),
)

export const getInsuranceSubjects = get('/insurance/subjects', list<InsuranceSubject>())
export const createInsuranceSubject = post(
  '/insurance/subjects',
  record<InsuranceSubject>('id'),
  jsonBody<{ name: string; subject_type: SubjectType }>(),
)
export const updateInsuranceSubject = put(
  '/insurance/subjects/:id',
  record<InsuranceSubject>('name'),
  jsonBody<{ name: string }>(),
)
export const deleteInsuranceSubject = remove('/insurance/subjects/:id', noContent)
