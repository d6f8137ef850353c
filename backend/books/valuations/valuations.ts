import { oldestFirst } from '../../../src/api/days'
import { currencySymbols } from '../../../src/api/market'
import { round, sum } from '../../../src/api/numbers'
import type {
  ValuationAsset,
  ValuationRecord,
  ValuationSummary,
  ValuedAsset,
} from '../../../src/api/valuations'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { oneOf, readDate, readNumber, readText, type Body } from '../../input/body'
import type { StoredValuation, StoredValue } from '../../schema/valuations'
import { mainCurrency } from '../display'
import { worthToday } from '../otherAsset'
import { assetOfValuation } from './countedValuations'

const requireValuation = (account: Account, id: string): StoredValuation =>
  account.get('valuations', id) ?? fail(404, '资产不存在或已被删除')

function changeSince(before: StoredValue | undefined, { value }: StoredValue) {
  if (!before) return { change: null, change_pct: null }
  const change = round(value - before.value, 2)
  return { change, change_pct: before.value ? round((change / before.value) * 100, 2) : null }
}

const recordsOf = ({ values }: StoredValuation): ValuationRecord[] =>
  values.map((value, index) => ({ ...value, ...changeSince(values[index - 1], value) })).reverse()

function valuationRecord(valuation: StoredValuation): ValuationAsset {
  const { id, name, currency, counts_in_total, remark } = valuation
  const [newest] = recordsOf(valuation)
  return {
    id,
    name,
    currency,
    counts_in_total,
    remark,
    current_value: newest?.value ?? 0,
    valued_on: newest?.valued_on ?? null,
    change: newest?.change ?? null,
    change_pct: newest?.change_pct ?? null,
  }
}

const withRecords = (valuation: StoredValuation): ValuedAsset => ({
  ...valuationRecord(valuation),
  records: recordsOf(valuation),
})

export const valuationList = (account: Account) => account.list('valuations').map(valuationRecord)
export const valuedAsset = (account: Account, id: string) => withRecords(requireValuation(account, id))

export function valuationSummary(account: Account): ValuationSummary {
  const all = account.list('valuations')
  const currency = mainCurrency(account)
  return {
    display_currency: currency,
    total_display: sum(
      all.map((each) => worthToday(assetOfValuation(each), currency, account.today).display),
    ),
    asset_count: all.length,
    counted_count: all.filter(({ counts_in_total }) => counts_in_total).length,
    latest_valued_on:
      all
        .flatMap(({ values }) => values.map(({ valued_on }) => valued_on))
        .sort()
        .at(-1) ?? null,
  }
}

const readDetails = (body: Body) => ({
  name: readText(body.name, '名称', 64).trim() || fail(422, '请填写名称'),
  counts_in_total: body.counts_in_total === true,
  remark: readText(body.remark, '备注', 200).trim() || null,
})

function readValue(account: Account, body: Body): StoredValue {
  const value = readNumber(body.value, '估值')
  if (value === undefined || value < 0) fail(422, '请填写有效估值')
  const valued_on = body.valued_on ? readDate(body.valued_on, '估值日期') : account.today
  if (valued_on > account.today) fail(422, '估值日期不能晚于今天')
  const remark = readText(body.remark, '备注', 200).trim() || null
  return { id: account.newId(), valued_on, value: round(value, 2), remark }
}

export function addValuation(account: Account, body: Body): ValuationAsset {
  const valuation: StoredValuation = {
    id: account.newId(),
    ...readDetails(body),
    currency: oneOf(body.currency, Object.keys(currencySymbols), '币种'),
    create_time: account.clock.now().toISOString(),
    // The remark belongs to the asset, not to the value.
    values: [{ ...readValue(account, body), remark: null }],
  }
  account.put('valuations', valuation.id, valuation)
  return valuationRecord(valuation)
}

export function changeValuation(account: Account, id: string, body: Body): void {
  account.put('valuations', id, { ...requireValuation(account, id), ...readDetails(body) })
}

export function removeValuation(account: Account, id: string): void {
  requireValuation(account, id)
  account.remove('valuations', id)
}

/** Replaces a value of the same day. Its remark stays if the request contains none. */
export function addValue(account: Account, id: string, body: Body): ValuedAsset {
  const valuation = requireValuation(account, id)
  const value = readValue(account, body)
  const replaced = valuation.values.find(({ valued_on }) => valued_on === value.valued_on)
  const others = valuation.values.filter((each) => each !== replaced)
  if (replaced && body.remark === undefined) value.remark = replaced.remark
  const values = [...others, value].sort(oldestFirst(({ valued_on }) => valued_on))
  account.put('valuations', id, { ...valuation, values })
  return withRecords({ ...valuation, values })
}

export function removeValue(account: Account, valueId: string): ValuedAsset {
  const owner =
    account.list('valuations').find(({ values }) => values.some(({ id }) => id === valueId)) ??
    fail(404, '这条估值记录不存在或已被删除')
  const changed = { ...owner, values: owner.values.filter(({ id }) => id !== valueId) }
  account.put('valuations', owner.id, changed)
  return withRecords(changed)
}
