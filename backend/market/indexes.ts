import { findInstrument, type Instrument } from './instruments'

/** A market index with known components and levels. */
export interface Index {
  code: string
  name: string
  shortName: string
  /** How often the weights of the index's companies are published. */
  frequency: '每月' | '每半年'
  /** The assets that track the index. Its level, and the prices of the others, follow the price of the first one. */
  trackers: string[]
  /** On 2024-01-01. */
  level: number
}

type Row = [code: string, name: string, level: number, ...trackers: string[]]

const monthly: Row[] = [
  ['990300.SH', '大盘300指数', 3431.1, 'a-519801', 'a-980101-otc'],
  ['990905.SH', '中盘500指数', 5429.57, 'a-519812', 'a-980112-otc'],
  ['990650.SH', '科技创新50指数', 852.01, 'a-519826'],
]
const halfYearly: Row[] = [
  ['990922.CSI', '红利低波动指数', 10318.64, 'a-519835', 'a-980125-otc'],
  ['990933.CSI', '医疗保健指数', 8906.15, 'a-519849'],
  ['990975.CSI', '证券行业指数', 727.36, 'a-519853'],
  ['990941.CSI', '新能源产业指数', 2264.88, 'a-980137-otc'],
  ['990987.CSI', '消费龙头指数', 11742.3, 'a-980148-otc'],
]

const describe =
  (frequency: Index['frequency']) =>
  ([code, name, level, ...trackers]: Row): Index => ({
    code,
    name,
    shortName: name.replace('指数', ''),
    frequency,
    trackers,
    level,
  })

export const indexes: Index[] = [...monthly.map(describe('每月')), ...halfYearly.map(describe('每半年'))]

const byCode = new Map(indexes.map((index) => [index.code, index]))
const byTracker = new Map(indexes.flatMap((index) => index.trackers.map((id) => [id, index] as const)))

export const findIndex = (code: string) => byCode.get(code)
export const indexOf = ({ id }: Instrument) => byTracker.get(id)

/** The asset whose price changes this one follows: the first one that tracks the same index, or itself. */
export const leaderOf = (instrument: Instrument): Instrument =>
  findInstrument(indexOf(instrument)?.trackers[0]) ?? instrument
