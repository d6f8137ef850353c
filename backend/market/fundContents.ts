import { daysBetween, shiftDays, shiftMonths } from '../../src/api/days'
import { apportion } from './apportion'
import { companies, findCompany, type Company } from './companies'
import type { Index } from './indexes'
import type { Instrument } from './instruments'
import { randomWalk, seedOf } from './noise'

/** The known components of a fund or an index: companies with their weights in percent. */
export interface Contents {
  /** Largest first. */
  weights: { company: Company; weight: number }[]
  date: string
}

/** A fund's quarterly or half-yearly report. */
export interface FundReport extends Contents {
  /** Quarterly reports contain the ten largest holdings, half-yearly ones all. */
  isWhole: boolean
}

const bySize = (list: Company[]) => [...list].sort((one, other) => other.size - one.size)
const largest = (count: number, market: Company['market'], ...industries: string[]) =>
  bySize(companies)
    .filter((one) => one.market === market && (!industries.length || industries.includes(one.sw)))
    .slice(0, count)

const domestic = largest(800, 'A股')
/** The companies in each index, by its code. */
const members: Record<string, Company[]> = {
  '990300.SH': domestic.slice(0, 300),
  '990905.SH': domestic.slice(300),
  '990650.SH': largest(50, 'A股', '电子', '计算机', '通信'),
  '990922.CSI': largest(60, 'A股', '银行', '煤炭', '公用事业', '交通运输', '家用电器'),
  '990933.CSI': largest(50, 'A股', '医药生物'),
  '990975.CSI': largest(50, 'A股', '非银金融').filter(({ name }) => name.endsWith('证券')),
  '990941.CSI': largest(50, 'A股', '电力设备', '汽车', '有色金属'),
  '990987.CSI': largest(50, 'A股', '食品饮料', '家用电器', '商贸零售', '美容护理'),
}

function toWeights(members: Company[], sizes: number[], percent: number): Contents['weights'] {
  const total = sizes.reduce((sum, size) => sum + size, 0)
  const weights = apportion(percent, sizes, total)
  return members
    .map((company, index) => ({ company, weight: weights[index]! }))
    .sort((one, other) => other.weight - one.weight)
}

const cache = new Map<string, Contents['weights']>()
function cached(name: string, work: () => Contents['weights']): Contents['weights'] {
  const contents = cache.get(name) ?? work()
  cache.set(name, contents)
  return contents
}

/** The last day of the previous month, e.g. 2026-02-28 for a date in March 2026, moved by `months` months. */
function monthEnd(date: string, months = 0): string {
  return shiftDays(shiftMonths(date, months, 1), -1)
}

export function indexContents({ code, frequency }: Index, today: string): Contents {
  const monthsBack = frequency === '每月' ? 0 : (Number(today.slice(5, 7)) - 1) % 6
  const ofIndex = members[code] ?? []
  const sizes = ofIndex.map(({ size }) => size)
  return { weights: cached(code, () => toWeights(ofIndex, sizes, 100)), date: monthEnd(today, -monthsBack) }
}

/**
 * The latest published report: a quarterly one appears after three weeks, a half-yearly one after two months, and
 * that of the whole year after three.
 */
function latestReport(today: string): { date: string; isWhole: boolean } {
  const quarter = (Number(today.slice(5, 7)) - 1) % 3
  for (let back = quarter; ; back += 3) {
    const date = monthEnd(today, -back)
    const age = daysBetween(date, today)
    if (age < 21) continue
    const isHalfYear = date.endsWith('06-30') || date.endsWith('12-31')
    return { date, isWhole: isHalfYear && age >= (date.endsWith('12-31') ? 90 : 60) }
  }
}

/** The made-up holdings of an actively managed fund. Larger companies are more likely to be in a fund. */
const managerWeights = ({ id, seed }: Instrument): Contents['weights'] =>
  cached(id, () => {
    const preference = (one: Company) => Math.log(one.size) + 2.5 * randomWalk(seed ^ seedOf(one.code), 0, 1)
    const chosen = [...domestic].sort((one, other) => preference(other) - preference(one)).slice(0, 45)
    const falling = chosen.map((_, index) => 0.93 ** index)
    return toWeights(chosen, falling, 89.6)
  })

const americanShares = ['HLWT', 'NBRG', 'QNTL', 'STLW', 'PNCR', 'GLDN', 'OAKV', 'WHTM', 'ARBL', 'LKSP']

/** Undefined if the fund's holdings are unknown. */
export function fundReport(fund: Instrument, today: string): FundReport | undefined {
  const { date, isWhole } = latestReport(today)
  if (fund.investType === '混合型-偏股') {
    const weights = managerWeights(fund)
    return { date, isWhole, weights: isWhole ? weights : weights.slice(0, 10) }
  }
  if (fund.investType !== 'QDII-指数') return undefined
  const members = americanShares.map((code) => findCompany(code)!)
  const sizes = members.map(({ size }) => size)
  return {
    date,
    isWhole: false,
    weights: cached(fund.id, () => toWeights(members, sizes, fund.name.includes('科技') ? 46.5 : 31.2)),
  }
}
