import { isDate, shiftDays, shiftMonths } from '../../../src/api/days'
import {
  periodsOf,
  type PolicyCurrency,
  type PolicyPayload,
  type PolicyRecognitionItem,
  type PolicyType,
  type PremiumFrequency,
} from '../../../src/api/insurance'
import type { PlacedText } from '../../pictures/placedText'
import { simplified } from '../../pictures/simplifiedChinese'

/**
 * The labels on policies in Chinese and English. The first match counts, so longer words come first, e.g. 号码 before
 * 号. The text recognition doesn't know the traditional characters 險, 繳 and 額, and leaves them out.
 */
const labels = {
  policy_no: /(电子)?(保险?)?(保单|保险单|合同)(编号|号码|号)|(policy|contract) ?(number|no\.?)/,
  insured: /[被受]保(险)?人(姓名)?|保障对象|(life |person )?insured( person)?/,
  plate: /车牌(号码|号)?|号牌号码/,
  other_person: /投保人(姓名)?|保单持有人|受益人|policy ?(holder|owner)|beneficiary/,
  insurer: /保险公司|承保公司|承保机构|insurer|insurance company/,
  name: /(保险产品|产品|险种|保险|主险|保单|计划)名称|投保险种|险种|(plan|product|policy) name/,
  next_payment:
    /(下次|下期|下一期|续期|下个)(应)?[交缴扣]?费?(日期|日|时间)|应[交缴扣](费?日期?)|next (premium|payment) ?(due|date)*/,
  payment_term: /[交缴供]?[费款](期间|年限|年期|期限|期)|(premium|payment) (term|period)/,
  frequency: /[交缴供]?[费款]?(方式|频率|频次|周期)|(premium|payment) (mode|frequency)/,
  paid: /已[交缴](费)?(期数|年数|年限)?/,
  paid_amount: /(累计|已)[交缴](保险费|保费)|(保险费|保费)(累计|已[交缴])|premiums? paid/,
  premium:
    /(每期|首期|首年|期[交缴]|年[交缴]|半年[交缴]|季[交缴]|月[交缴]|趸[交缴]|应[交缴]|每年|每月|总)*(保险费|保费)(合计|总额|金额)?|(annual|yearly|monthly|quarterly|single|total)? ?premium/,
  coverage: /保险?(期间|期限)|保障(期间|期限|年期|期)|承保期间|coverage( period| term)?|policy term/,
  start:
    /(保单|合同|保险)*(生效|承保|起保)(日期|日|时间)|保险起期|^保单日期|(effective|start|commencement) date/,
  end: /(保单|合同|保险)*(满期|到期|终保|终止)(日期|日|时间)|保险止期|保障期?至|(expiry|end|maturity) date/,
  face: /(基本|主险)?(保险?金额|保额|投保额)|保障(额度?|金额)|sum (insured|assured)|face amount/,
  cash_value: /(当前|保单)?(现金价值|现价)|退保(可得|金额)|(cash|surrender) value/,
}
type Label = keyof typeof labels

/** Converts full-width characters to normal ones, and removes spaces except between Latin words. */
const normalize = (text: string) =>
  text
    .replace(/[\uff01-\uff5e]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0))
    .replace(/[\s\u3000]+/g, ' ')
    .replace(/ (?![A-Za-z])|(?<![A-Za-z]) /g, '')

interface Word extends PlacedText {
  label?: Label
  /** The text after the label. */
  value: string
  /** The original text; `text` is in simplified characters. */
  written: string
}

/** An amount in words, which is followed by the same amount in digits. */
const amountInWords = '[零壹贰叁肆伍陆柒捌玖拾佰仟万亿]+[元圆][零壹贰叁肆伍陆柒捌玖角分整正]*'

function readWord({ text, box }: PlacedText): Word {
  const written = normalize(text)
  const plainText = simplified(written)
  for (const [label, pattern] of Object.entries(labels) as [Label, RegExp][]) {
    const match = new RegExp(
      `^[^\\u4e00-\\u9fa5A-Za-z]{0,2}(?:${pattern.source})(?:\\(.{1,5}\\))?(:?)(?:${amountInWords})?(.*)$`,
      'i',
    ).exec(plainText)
    const [sign, value = ''] = match?.slice(-2) ?? []
    // A label needs a value or a separator: "重疾保险产品名称" and "保费豁免" only start like one.
    const start = label === 'coverage' ? /^[自至]?\d/ : /^[\d¥$*]/
    if (match && (sign || !value || start.test(value)))
      return { text: plainText, written, box, label, value: written.slice(written.length - value.length) }
  }
  return { text: plainText, written, box, value: '' }
}

const middle = ({ box }: Word) => box.y + box.height / 2
const isBeside = (one: Word, other: Word) =>
  Math.abs(middle(one) - middle(other)) < Math.min(one.box.height, other.box.height) * 0.6
const byHeight = (one: Word, other: Word) => middle(one) - middle(other) || one.box.x - other.box.x

/** Whether a text continues on the line below. */
function isContinued({ box: above }: Word, { box: below }: Word): boolean {
  const gap = below.y - above.y - above.height
  const overlaps = below.x < above.x + above.width && below.x + below.width > above.x
  return overlaps && gap > -above.height / 2 && gap < Math.min(above.height, below.height) * 0.8
}

/** Joins labels that take two lines in narrow table cells. */
function joinLabels(words: Word[]): Word[] {
  const joined = [...words]
  for (const word of words) {
    const continuation = joined.find((other) => other !== word && isContinued(word, other))
    if (!continuation || word.value || continuation.value || !joined.includes(word)) continue
    const { x, y, width } = word.box
    const height = continuation.box.y + continuation.box.height - y
    const joinedWord = readWord({ text: word.written + continuation.written, box: { x, y, width, height } })
    if (!joinedWord.label || joinedWord.value) continue
    joined.splice(joined.indexOf(word), 1, joinedWord)
    joined.splice(joined.indexOf(continuation), 1)
  }
  return joined
}

/** The value of a label if its own text has none: the text to the right, or else the text below. */
function valuesBeside(word: Word, words: Word[]): Word[] {
  if (word.value) return []
  const { x, y, width, height } = word.box
  const right = words
    .filter(({ box }) => box.x > x + width / 2)
    .filter((other) => Math.abs(middle(other) - middle(word)) < height / 2 + other.box.height * 0.7)
  const nearest = Math.min(...right.map(({ box }) => box.x))
  const column = right.filter(({ box }) => box.x < nearest + 2 * box.height).sort(byHeight)
  const below = words
    .filter(({ box }) => box.y > y + height / 2 && box.y < y + height * 5)
    .filter(({ box }) => box.x < x + width && box.x + box.width > x)
    .sort(byHeight)
    .slice(0, 1)
  // The digits of an amount in words are to the right, never below.
  const isInWords = new RegExp(`${amountInWords}$`).test(word.text)
  const lines = column.length && !column.some(({ label }) => label) ? column : isInWords ? [] : below
  if (lines.some(({ label }) => label)) return []
  return [...lines, ...furtherLines(lines.at(-1), words)]
}

/** The further lines of a long value. A line beside another label belongs to that label. */
function furtherLines(last: Word | undefined, words: Word[]): Word[] {
  const isFree = (word: Word) =>
    !word.label &&
    !words.some((other) => other.label && Math.abs(middle(other) - middle(word)) < word.box.height)
  const next = last && words.find((word) => word !== last && isContinued(last, word) && isFree(word))
  return next ? [next, ...furtherLines(next, words)] : []
}

/** The order matters, e.g. a cancer policy for life isn't life insurance. */
const kinds: [PolicyType, RegExp][] = [
  ['vehicle', /车险|机动车|交强|车损|汽车/],
  ['ci', /重疾|危疾|重大疾病|疾病保险|防癌|恶性肿瘤/],
  ['medical', /医疗|住院|门诊/],
  ['accident', /意外/],
  ['universal', /万能/],
  ['education', /教育|少儿年金|大学/],
  ['annuity', /年金|养老/],
  ['endowment', /两全/],
  ['whole_life', /终身寿|增额|终身保险|whole life/i],
  ['term_life', /定期寿|寿险/],
  ['property', /家财|财产|房屋/],
]
const kindOf = (name: string) => kinds.find(([, pattern]) => pattern.test(name))?.[0]
const savingsKinds: (PolicyType | undefined)[] = [
  'universal',
  'education',
  'annuity',
  'endowment',
  'whole_life',
]

const company = /[\u4e00-\u9fa5]{2,12}?(人寿|财产|健康|养老)?保险(股份|集团)?有限(责任)?公司/
const insurance =
  /保险|重疾|医疗险|意外险|寿险|年金|车险|两全|万能|教育金|[\u4e00-\u9fa5]险(\(|$)|(保险?|保障|寿险?|储蓄|年金|危疾|医疗)计划|\b(insurance|plan|assurance)$/i

/** The product's name is a text of its own, above the details. Riders are ignored. */
function titleOf({ text, written, label }: Word): string | undefined {
  const ending = /(电子)?(保险单|保单|合同)(\(.*\))?$/.exec(text)?.[0] ?? ''
  const product = text.slice(0, text.length - ending.length)
  // "意外伤害保险单" is the policy of "意外伤害保险", but "申请纸质保险单" is a button.
  const isShortened = ending.startsWith('保险') && kindOf(product) && !insurance.test(product)
  const name = isShortened ? `${product}保险` : product
  const isName = !label && name.length >= 4 && name.length <= 40 && insurance.test(name)
  const isOther =
    /[:。，,;]|公司|^附加|^我的|被保|·.*·|保单(列表|信息|管理)|保险(责任|条款)$|保障中|^共\d|\d+[份张]|(日|日期|期间|金额|方式|状态|险种)$/.test(
      name,
    )
  return isName && !isOther ? written.slice(0, name.length) : undefined
}

/** Undefined unless the whole number is readable. */
function readAmount(text: string): number | undefined {
  const [, all, size] =
    /(?<![\d,.])((?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d+)?)(?![\d,.]*\d)(亿|万)?/.exec(text) ?? []
  if (!all) return undefined
  const unit = size === '亿' ? 1e8 : size === '万' ? 1e4 : 1
  return Math.round(Number(all.replaceAll(',', '')) * unit * 100) / 100
}

function datesIn(text: string): string[] {
  const matches = text.matchAll(/(\d{4})[-/.年](\d{1,2})[-/.月](\d{1,2})日?/g)
  return [...matches]
    .map(([, year, month, day]) => `${year}-${month!.padStart(2, '0')}-${day!.padStart(2, '0')}`)
    .filter(isDate)
}

const frequencyOf = (text: string): PremiumFrequency | undefined =>
  (
    [
      ['single', /趸|一次性|single/i],
      ['semi_yearly', /半年|semi|half/i],
      ['quarterly', /季|quarter/i],
      ['monthly', /月|month/i],
      ['yearly', /年|annual|year/i],
    ] as const
  ).find(([, pattern]) => pattern.test(text))?.[0]

const currencyOf = (text: string): PolicyCurrency | undefined =>
  /美元|USD|US\$/.test(text) ? 'USD' : /港[币元]|HKD|HK\$/.test(text) ? 'HKD' : undefined

type Draft = Partial<PolicyPayload>

/** Reads the cover, e.g. "终身", "至70周岁", "30年(至2054-03-04)", "1年" or two dates. */
function readCoverage(text: string, draft: Draft): Draft {
  const dates = datesIn(text)
  const [start, end] = dates.length === 1 && /[至到]\d{4}/.test(text) ? [undefined, ...dates] : dates
  const from = start ? { effective_date: start } : {}
  if (/终身|whole life|lifetime/i.test(text)) return { coverage_term_type: 'lifetime', ...from }
  const age = /(\d{1,3})周?岁/.exec(text)?.[1]
  if (age) return { coverage_term_type: 'to_age', coverage_end_age: Number(age), ...from }
  if (end) return { coverage_term_type: 'fixed', coverage_end_date: end, ...from }
  const years = /(\d{1,2})年(?!\d)/.exec(text)?.[1]
  const begins = start ?? draft.effective_date
  if (!start && years && begins) {
    const last = shiftDays(shiftMonths(begins, 12 * Number(years)), -1)
    return { coverage_term_type: 'fixed', coverage_end_date: last }
  }
  return from
}

interface ReadPolicy {
  facts: Partial<Record<Label, string>>
  title?: string
  /** All texts, to find facts without a label. */
  texts: string[]
}

const isTotal = ({ text }: Word) => /合计|总/.test(text)

/**
 * Removes the table of covers, which isn't a list of policies. Only its first row stays, the main cover; for a car,
 * no row. The premium is read from the total below the table.
 */
function withoutCovers(words: Word[]): Word[] {
  const head = words.find(
    (word) =>
      /险种|保障项目|保险责任|责任名称/.test(word.text) &&
      !word.value &&
      words.filter((one) => one.label && one !== word && isBeside(one, word)).length > 0,
  )
  if (!head) return words
  const isHead = (word: Word) => word === head || (word.label !== undefined && isBeside(word, head))
  const isBelow = (word: Word) => middle(word) > middle(head) && !isBeside(word, head)
  const end = words.find((word) => isBelow(word) && (word.label || /合计|总计/.test(word.text)))
  const rows = words.filter(
    (word) => isBelow(word) && (!end || middle(word) < middle(end) - end.box.height / 2),
  )
  const isFirst = (word: Word) => isBeside(word, rows[0]!)
  const hasSeveral = rows.some((word) => !isFirst(word) && /\d$/.test(word.text))
  const isCar = words.some(({ text, label }) => label === 'plate' || kindOf(text) === 'vehicle')
  return words.filter((word) => {
    if (isCar) return !isHead(word) && !rows.includes(word)
    return hasSeveral
      ? !(isHead(word) && word.label === 'premium') && (!rows.includes(word) || isFirst(word))
      : true
  })
}

/** Splits a picture with several policies: a new one starts with a title or another policy number. */
function split(words: Word[]): ReadPolicy[] {
  const policies: ReadPolicy[] = []
  let current: ReadPolicy | undefined
  const startPolicy = () => {
    current = { facts: {}, texts: [] }
    policies.push(current)
    return current
  }
  const assigned = new Set<Word>()
  for (const word of words) {
    if (assigned.has(word)) continue
    const title = titleOf(word)
    if (title) {
      // If the current policy has no facts but a name, its title was only a heading, which this title replaces.
      const isAnew = !current || Object.keys(current.facts).some((label) => label !== 'name')
      const policy = isAnew || !current ? startPolicy() : current
      policy.title = title
    }
    if (word.label) {
      const values = valuesBeside(word, words)
      values.forEach((value) => assigned.add(value))
      const value = word.value || values.map(({ written }) => written).join('')
      if (!value) continue
      const isAnew =
        word.label === 'policy_no' && current?.facts.policy_no && current.facts.policy_no !== value
      const policy = isAnew || !current ? startPolicy() : current
      if (word.label === 'premium' && isTotal(word)) delete policy.facts.premium
      policy.facts[word.label] ??= word.label === 'premium' ? `${value} ${word.text}` : value
      policy.texts.push(value)
    }
    current?.texts.push(word.text)
  }
  return policies
}

/** Drops impossible values: they were misread, and would prevent saving the policy. */
function dropImplausible(draft: Draft): Draft {
  const { effective_date: start, coverage_end_date: end, paid_periods: paid } = draft
  const total = periodsOf(draft.premium_frequency ?? 'yearly', draft.payment_years)
  return dropEmpty({
    ...draft,
    paid_periods: paid && total && paid > total ? undefined : paid,
    ...(start && end && end < start && { coverage_end_date: undefined, coverage_term_type: undefined }),
  })
}

const dropEmpty = <Value extends object>(value: Value): Value =>
  Object.fromEntries(Object.entries(value).filter(([, member]) => member !== undefined)) as Value

function itemOf(
  { facts, title, texts }: ReadPolicy,
  insurer: string | undefined,
): PolicyRecognitionItem | undefined {
  const name = facts.name ?? title
  const all = texts.join(' ')
  if (!name && !facts.policy_no) return undefined
  const factOf = (label: Label) => simplified(facts[label] ?? '')
  const policy_type = facts.plate ? 'vehicle' : kindOf(name ? simplified(name) : all)
  const cash_value = readAmount(factOf('cash_value'))
  const paid = /^(\d{1,4})(\/\d+)?[期年]?$/.exec(factOf('paid'))?.[1]
  const years = /(?<!\d)(\d{1,2}) ?(年|years?)/i.exec(factOf('payment_term'))?.[1]
  const frequency =
    frequencyOf(factOf('frequency')) ??
    (/趸|一次/.test(factOf('payment_term')) ? 'single' : frequencyOf(factOf('premium')))
  const started = datesIn(factOf('start'))[0]
  const endDate = datesIn(factOf('end'))[0]
  const dates = dropEmpty<Draft>({
    effective_date: started,
    ...(endDate
      ? { coverage_end_date: endDate, coverage_term_type: 'fixed' }
      : readCoverage(factOf('end'), {})),
  })
  const draft = dropEmpty<Draft>({
    name,
    policy_type,
    category: savingsKinds.includes(policy_type) || cash_value ? 'savings' : 'consumption',
    insurer: facts.insurer ?? insurer,
    policy_no: /[\w-]{5,}/.exec(facts.policy_no ?? '')?.[0],
    face_amount: readAmount(factOf('face')),
    // Without the reduced price of the first month, as in "首月0元，次月起每月32.50元". A total isn't the premium.
    premium_amount: readAmount(factOf('premium').replace(/首[月期]\d[\d.]*元[^共总合]*?(?=\d[\d.,]*元)/, '')),
    premium_frequency: frequency,
    payment_years: frequency === 'single' ? 1 : years ? Number(years) : undefined,
    paid_periods: paid ? Number(paid) : undefined,
    next_payment_date: datesIn(factOf('next_payment'))[0],
    currency: currencyOf(all),
    cash_value,
    ...dates,
    ...readCoverage(factOf('coverage'), dates),
  })
  const insured = facts.plate ?? facts.insured ?? ''
  return {
    draft: dropImplausible(draft),
    insured_names: insured
      .split(/[、,;/]/)
      .filter((each) => each && each.length <= (/^[A-Z]/i.test(each) ? 30 : 12)),
    subject_kind: facts.plate ? 'vehicle' : 'person',
  }
}

const unreadable = '没有认出保单信息，请换一张更清晰、更完整的图片'

/** The policies in one picture, or an error if there are none. */
function policiesIn(texts: PlacedText[]): PolicyRecognitionItem[] {
  const all = joinLabels(texts.map(readWord).filter(({ text }) => text)).sort(byHeight)
  const words = withoutCovers(all)
  const insurer = all.map(({ text }) => company.exec(text)?.[0]).find(Boolean)
  const found = split(words).flatMap((policy) => {
    const hasFacts = Object.keys(policy.facts).length >= 2
    return (hasFacts && itemOf(policy, insurer)) || []
  })
  return found.length ? found : [{ draft: {}, error: unreadable }]
}

/** The policies in several pictures. Two pictures of the same policy are combined. */
export function readPolicyTexts(pictures: PlacedText[][]): PolicyRecognitionItem[] {
  const items: PolicyRecognitionItem[] = []
  for (const item of pictures.flatMap(policiesIn)) {
    const { policy_no } = item.draft
    const index = items.findIndex(({ draft }) => policy_no && draft.policy_no === policy_no)
    const earlier = items[index]
    if (!earlier) items.push(item)
    else {
      const insured_names = earlier.insured_names?.length ? earlier.insured_names : item.insured_names
      items[index] = { ...item, ...earlier, insured_names, draft: { ...item.draft, ...earlier.draft } }
    }
  }
  return items
}
