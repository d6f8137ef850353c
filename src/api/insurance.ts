import { get, jsonBody, list, noContent, post, put, queryParams, record, remove } from './endpoint'

/** Pure protection, or a policy with a cash value. */
export type PolicyCategory = 'consumption' | 'savings'

/** The types of cover, in display order. */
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

/** Months between two premiums. A single premium counts as yearly when payments are matched to due dates. */
export const premiumInterval: Record<PremiumFrequency, number> = {
  monthly: 1,
  quarterly: 3,
  semi_yearly: 6,
  yearly: 12,
  single: 12,
}

/** A frequency that only a newer service knows counts as yearly. */
export const premiumMonths = (frequency: PremiumFrequency): number => premiumInterval[frequency] ?? 12

/** The total number of premiums; null while the payment years are unknown. */
export function periodsOf(frequency: PremiumFrequency, years: number | null | undefined): number | null {
  if (frequency === 'single') return 1
  return years ? years * (12 / premiumMonths(frequency)) : null
}

export type PolicyCurrency = 'CNY' | 'USD' | 'HKD'
export type SubjectType = 'person' | 'vehicle' | 'property' | 'other'

/** An insured person or thing, which may have several policies. */
export interface InsuranceSubject {
  id: string
  name: string
  subject_type: SubjectType
  policy_count: number
}

export type PolicySubject = Omit<InsuranceSubject, 'policy_count'>

/** The editable fields of a policy. In an update, missing fields stay unchanged, and null clears a field. */
export interface PolicyPayload {
  name: string
  category: PolicyCategory
  policy_type: PolicyType | null
  insurer: string | null
  policy_no: string | null
  /** The bank card that pays the premiums. */
  debit_card: string | null
  /** The sum insured. */
  face_amount: number | null
  description: string | null
  subject_ids: string[]
  effective_date: string | null
  coverage_term_type: CoverageTermType | null
  coverage_end_date: string | null
  coverage_end_age: number | null
  /** Per payment. */
  premium_amount: number | null
  premium_frequency: PremiumFrequency
  payment_years: number | null
  /** Typed by the user. The app only sends it if no premiums are recorded; otherwise, the backend counts them. */
  paid_periods: number
  next_payment_date: string | null
  currency: PolicyCurrency
  /** The current surrender value. Only for savings policies, like the next two fields. */
  cash_value: number | null
  cash_value_date: string | null
  counts_in_total: boolean
  source: string
}

/** A policy. Amounts are in its currency. */
export interface InsurancePolicy extends Omit<PolicyPayload, 'subject_ids'> {
  id: string
  subjects: PolicySubject[]
  status: 'active' | 'surrendered'
  /** The number of recorded premiums. */
  premium_flow_count: number
  total_periods: number | null
  total_paid: number | null
  remaining_amount: number | null
  remaining_periods: number | null
  is_paid_off: boolean
  /** The cover has ended. The hosted service may not set this for surrendered policies. */
  is_expired: boolean
  is_soon_expiring: boolean
  days_to_expiry: number | null
  /** Negative if a premium is overdue. */
  days_to_payment: number | null
  attachment_count: number
}

/** Totals of the active policies, in CNY. */
export interface InsuranceSummary {
  policy_count: number
  subject_count: number
  annual_premium: number
  /** The premiums of some policies are unknown. */
  annual_premium_partial: boolean
  total_paid: number
  remaining_amount: number
  remaining_amount_partial: boolean
  due_items: PolicyDueItem[]
  due_total: number
}

/** A premium or an end of cover that is due soon. */
export interface PolicyDueItem {
  policy_id: string
  policy_name: string
  due_kind: 'coverage' | 'payment'
  due_date: string
  days_left: number
  /** The premium, in CNY. At an end of cover, nothing is due. */
  amount: number
}

export type PolicyListView = 'all' | 'by_subject' | 'by_type'

/** The key of the group of policies without an insured person. */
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
  /** "pdf", or an image type. */
  file_type: string
  file_size: number
  create_time: string
}

export const attachmentLimits = {
  count: 10,
  size: 20 * 1024 * 1024,
  extensions: ['pdf', 'jpg', 'jpeg', 'png', 'webp'],
}

/** A policy read from pictures. */
export interface PolicyRecognitionItem {
  draft: Partial<PolicyPayload>
  insured_names?: string[]
  subject_kind?: string
  face_amount?: number | null
  error?: string | null
}

const policyDefaults = {
  subjects: [],
  face_amount: null,
  premium_amount: null,
  total_paid: null,
  remaining_amount: null,
} as const
const policyRecord = record<InsurancePolicy>('id', policyDefaults)

export const getInsuranceSummary = get(
  '/insurance/summary',
  record<InsuranceSummary>('policy_count', {
    policy_count: 0,
    subject_count: 0,
    annual_premium: 0,
    total_paid: 0,
    remaining_amount: 0,
    due_items: [{ days_left: 0 }],
  }),
)
export const getInsurancePolicies = get(
  '/insurance/policies',
  record<PolicyList>('groups', { groups: [{ policies: [policyDefaults] }], expired_count: 0 }),
  queryParams<{ view: PolicyListView; include_expired?: boolean }>(),
)
export const getInsurancePolicy = get('/insurance/policies/:id', policyRecord)
export const createInsurancePolicy = post(
  '/insurance/policies',
  policyRecord,
  jsonBody<Partial<PolicyPayload>>(),
)
export const updateInsurancePolicy = put(
  '/insurance/policies/:id',
  policyRecord,
  jsonBody<Partial<PolicyPayload>>(),
)
export const deleteInsurancePolicy = remove('/insurance/policies/:id', noContent)
export const surrenderInsurancePolicy = post('/insurance/policies/:id/surrender', policyRecord)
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
  policyRecord,
  jsonBody<NewCashFlow>(),
)
export const createPolicyCashFlowsBatch = post(
  '/insurance/policies/:id/cash-flows/batch',
  policyRecord,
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
