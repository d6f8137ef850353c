import {
  getInsuranceSubjects,
  createInsuranceSubject,
  type PolicyPayload,
  type PolicyRecognitionItem,
  type SubjectType,
} from '@/api/insurance'
import { call } from '@/utils/call'
import { formatMoney } from '@/utils/format'
import { readNumber } from '@/utils/numberInput'
import { randomId } from '@/utils/randomId'
import { coverageText, policyTypeLabel, premiumLabel, premiumText, premiumWords } from './policies'

/** A policy read from pictures, before it is imported. */
export interface RecognizedPolicy {
  /** The data to import. */
  draft: PolicyDraft
  /** The names of the insured persons. */
  insured: string[]
  insuredType: SubjectType
  /** Why the policy couldn't be read. */
  error: string | null
  skipped: boolean
  /** The user has corrected the policy. */
  manual: boolean
}

export type PolicyDraft = Partial<PolicyPayload> & Pick<PolicyPayload, 'name' | 'category' | 'subject_ids'>

export const unnamed = '未命名保单'

/** Keeps only fields that were read, and adds the required ones. */
export function normalizePolicyDraft(draft: unknown): PolicyDraft {
  const { name, category, subject_ids, ...rest } = Object(draft) as Partial<PolicyPayload>
  const isRead = ([, value]: [string, unknown]) => value !== '' && value !== null && value !== undefined
  return {
    ...(Object.fromEntries(Object.entries(rest).filter(isRead)) as Partial<PolicyPayload>),
    name: String(name ?? '').trim() || unnamed,
    category: category === 'savings' ? 'savings' : 'consumption',
    subject_ids: Array.isArray(subject_ids) ? subject_ids : [],
    source: 'ocr',
  }
}

/** Also copies the sum insured into the draft, if it was read separately. */
export const recognizedPolicy = (item: PolicyRecognitionItem): RecognizedPolicy => ({
  draft: normalizePolicyDraft({ ...item.draft, face_amount: item.draft?.face_amount ?? item.face_amount }),
  insured: [...new Set((item.insured_names ?? []).map((name) => name.trim()).filter(Boolean))],
  insuredType: item.subject_kind === 'vehicle' ? 'vehicle' : 'person',
  error: item.error || null,
  skipped: false,
  manual: false,
})

export const isImportable = ({ error, manual }: RecognizedPolicy) => !error || manual
export const willBeImported = (policy: RecognizedPolicy) => isImportable(policy) && !policy.skipped

interface RecognizedLine {
  key: string
  label: string
  /** Empty if it wasn't read. */
  text: string
  /** An amount, masked if the user hides amounts. */
  isMoney?: boolean
}

export function recognizedLines({ draft, insured }: RecognizedPolicy): RecognizedLine[] {
  const { subject_ids, premium_frequency: frequency, payment_years, paid_periods, currency } = draft
  const linked = subject_ids.length ? `已关联 ${subject_ids.length} 位` : ''
  const people = insured.join('、') || linked
  const plan = [frequency && premiumWords[frequency]?.plan, payment_years && `${payment_years} 年`]
  const money = (amount: unknown) =>
    readNumber(amount) === undefined ? '' : formatMoney(Number(amount), currency)
  // A word, so separated from the amount, unlike a unit such as "/月".
  const premium = money(draft.premium_amount) && premiumText(draft).replace('趸缴', ' 趸缴')
  return [
    { key: 'subjects', label: '被保人', text: people && `${people}（后续可修改）` },
    { key: 'type', label: '险种', text: draft.policy_type ? policyTypeLabel(draft.policy_type) : '' },
    { key: 'insurer', label: '保险公司', text: draft.insurer ?? '' },
    { key: 'policy_no', label: '保单号', text: draft.policy_no ?? '' },
    { key: 'premium', label: premiumLabel(draft), text: premium, isMoney: true },
    { key: 'pay_plan', label: '缴费计划', text: plan.filter(Boolean).join(' · ') },
    { key: 'paid_periods', label: '已缴期数', text: paid_periods ? `${paid_periods} 期` : '' },
    { key: 'next_payment', label: '下次缴费', text: draft.next_payment_date ?? '' },
    { key: 'coverage', label: '保险期间', text: coverageText(draft) },
    { key: 'face_amount', label: '保额', text: money(draft.face_amount), isMoney: true },
    ...(draft.category === 'savings'
      ? [{ key: 'cash_value', label: '现金价值', text: money(draft.cash_value), isMoney: true }]
      : []),
  ]
}

const needed = ['subjects', 'premium', 'coverage']
export const needsCompletion = (policy: RecognizedPolicy): boolean =>
  Boolean(policy.error) || recognizedLines(policy).some(({ key, text }) => !text && needed.includes(key))

/** Text recognition skips some traditional characters, so a name that contains others may be incomplete. */
const traditional = /[險額計劃終醫療傳儲壽償億歲貴豐業國際資產優選萬愛無憂護環創進總備與團體學對適單產繳費]/
export const isNameDoubtful = ({ draft, manual }: RecognizedPolicy) => !manual && traditional.test(draft.name)

interface RecognizedStatus {
  tag: string
  tone?: 'success' | 'warning'
  tick: string
}

export function recognizedStatus(policy: RecognizedPolicy): RecognizedStatus {
  if (!isImportable(policy)) return { tag: '未识别', tick: '无法导入' }
  if (policy.skipped) return { tag: '不导入', tick: '不导入' }
  return needsCompletion(policy)
    ? { tag: '待补充', tone: 'warning', tick: '将导入' }
    : { tag: '可导入', tone: 'success', tick: '将导入' }
}

export function recognitionSummary(policies: RecognizedPolicy[]) {
  const total = policies.length
  const count = (matches: (policy: RecognizedPolicy) => boolean) => policies.filter(matches).length
  const failed = count(({ error }) => Boolean(error))
  const chosen = count(willBeImported)
  const incomplete = count((policy) => !policy.skipped && needsCompletion(policy))
  const unticked = count((policy) => isImportable(policy) && policy.skipped)
  const blocked = count((policy) => !isImportable(policy))
  const allFailed = total > 0 && failed === total
  const rules: [boolean, string, string][] = [
    [!total, '没有识别到保单', ''],
    [allFailed, `共 ${total} 张 · 都没认出来`, '可以重拍更清晰的照片，也可以逐张手动录入。'],
    [!chosen, `已识别 ${total} 张 · 没有勾选`, '勾选要导入的那几张，再点导入。'],
    [!incomplete, `已识别 ${total} 张 · 全部可导入`, ''],
    [true, `已识别 ${total} 张 · 其中 ${incomplete} 张需要补充`, ''],
  ]
  const [, heading = '', advice = ''] = rules.find(([applies]) => applies) ?? []
  const others = unticked
    ? `${unticked} 张未勾选，不会导入。`
    : '核对无误后导入。没认出来的项可以先导入、之后在详情里补。'
  return {
    total,
    failed,
    chosen,
    incomplete,
    allFailed,
    heading,
    advice: advice || others,
    hint: [
      `已勾选 ${chosen} 张`,
      ...(unticked ? [`${unticked} 张不导入`] : []),
      ...(blocked ? [`${blocked} 张无法导入`] : []),
    ].join(' · '),
  }
}

/** The policies to import. Insured persons are matched by name; new ones are created, each once. */
export async function draftsToImport(policies: RecognizedPolicy[]): Promise<PolicyDraft[]> {
  const keyOf = (type: SubjectType, name: string) => `${type} ${name}`
  const subjectsByKey = new Map(
    (await call(getInsuranceSubjects, {})).map(({ id, name, subject_type }) => [
      keyOf(subject_type, name),
      id,
    ]),
  )
  const drafts: PolicyDraft[] = []
  for (const { draft, insured, insuredType: subject_type } of policies) {
    const ids: string[] = []
    for (const name of insured) {
      const key = keyOf(subject_type, name)
      try {
        const body = { name, subject_type }
        // The idempotency key prevents duplicates if the request is repeated.
        const id =
          subjectsByKey.get(key) ?? (await call(createInsuranceSubject, { body }, { key: randomId() })).id
        subjectsByKey.set(key, id)
        ids.push(id)
      } catch (failure) {
        console.warn('[insurance] 新建被保对象失败:', failure)
      }
    }
    drafts.push({ ...normalizePolicyDraft(draft), ...(ids.length && { subject_ids: ids }) })
  }
  return drafts
}
