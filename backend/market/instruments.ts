import type { MarketCode } from '../../src/api/market'
import { seedOf } from './noise'

/** An asset with a price in the sample market. All companies and funds are made up. */
export interface Instrument {
  id: string
  code: string
  name: string
  displayName?: string
  /** The initials of the name in pinyin, for the search. */
  initials: string
  type: string
  market: MarketCode
  currency: string
  exchange: string
  exchangeTraded: boolean
  dualForm: boolean
  hkConnect: boolean
  investType: string
  category: string
  investMarket: string
  riskLevel: string
  seed: number
  /** The price on 2024-01-01. */
  price: number
  /** The expected annual change and the usual daily change, as fractions. */
  growth: number
  volatility: number
  /** The dividends of a year as a fraction of the price, and the months in which they are paid. */
  dividend: number
  dividendMonths: number[]
  /** For users' own funds: all known prices, oldest first. */
  knownPrices?: KnownPrice[]
}

export interface KnownPrice {
  date: string
  price: number
  /** When the price became known, if later than `date`. */
  known_on?: string
}

interface Kind {
  type: string
  market: MarketCode
  currency: string
  exchange: string
  traded: boolean
  investType: string
  category: string
  investMarket: string
  riskLevel: string
  volatility: number
}

const share = { investType: '股票', category: '股票类', riskLevel: '中高风险', traded: true }
const fund = { type: 'fund', market: 'a', currency: 'CNY', exchange: '', traded: false } as const
const etf = { type: 'etf', market: 'a', currency: 'CNY', exchange: 'SH', traded: true } as const

const kinds = {
  share: {
    ...share,
    type: 'stock',
    market: 'a',
    currency: 'CNY',
    exchange: 'SH',
    investMarket: 'A股',
    volatility: 0.017,
  },
  shareHk: {
    ...share,
    type: 'stock_hk',
    market: 'hk',
    currency: 'HKD',
    exchange: 'HK',
    investMarket: '港股',
    volatility: 0.019,
  },
  shareUs: {
    ...share,
    type: 'stock_us',
    market: 'us',
    currency: 'USD',
    exchange: 'US',
    investMarket: '美股',
    volatility: 0.018,
  },
  etf: {
    ...etf,
    investType: '股票型-指数',
    category: '股票类',
    investMarket: 'A股',
    riskLevel: '中高风险',
    volatility: 0.011,
  },
  etfBond: {
    ...etf,
    investType: '债券型-指数',
    category: '债券类',
    investMarket: 'A股',
    riskLevel: '中低风险',
    volatility: 0.0012,
  },
  etfAbroad: {
    ...etf,
    investType: 'QDII-指数',
    category: '股票类',
    investMarket: '美股',
    riskLevel: '中高风险',
    volatility: 0.011,
  },
  etfHk: {
    ...share,
    investType: '股票型-指数',
    type: 'etf_hk',
    market: 'hk',
    currency: 'HKD',
    exchange: 'HK',
    investMarket: '港股',
    volatility: 0.013,
  },
  etfUs: {
    ...share,
    investType: '股票型-指数',
    type: 'etf',
    market: 'us',
    currency: 'USD',
    exchange: 'US',
    investMarket: '美股',
    volatility: 0.01,
  },
  fundIndex: {
    ...fund,
    investType: '股票型-指数',
    category: '股票类',
    investMarket: 'A股',
    riskLevel: '中高风险',
    volatility: 0.011,
  },
  fundMixed: {
    ...fund,
    investType: '混合型-偏股',
    category: '混合类',
    investMarket: 'A股',
    riskLevel: '中高风险',
    volatility: 0.01,
  },
  fundBond: {
    ...fund,
    investType: '债券型-长债',
    category: '债券类',
    investMarket: 'A股',
    riskLevel: '中低风险',
    volatility: 0.0009,
  },
  fundAbroad: {
    ...fund,
    investType: 'QDII-指数',
    category: '股票类',
    investMarket: '美股',
    riskLevel: '中高风险',
    volatility: 0.011,
  },
  fundMoney: {
    ...fund,
    investType: '货币型-普通货币',
    category: '现金类',
    investMarket: 'A股',
    riskLevel: '低风险',
    volatility: 0,
  },
  bondConvertible: {
    ...etf,
    type: 'bond_cb',
    investType: '可转债',
    category: '债券类',
    investMarket: 'A股',
    riskLevel: '中风险',
    volatility: 0.008,
  },
  reits: {
    ...etf,
    type: 'reits',
    investType: 'REITs',
    category: '房产类',
    investMarket: 'A股',
    riskLevel: '中风险',
    volatility: 0.007,
  },
  gold: {
    ...etf,
    type: 'gold',
    exchange: 'SGE',
    investType: '黄金',
    category: '黄金类',
    investMarket: '全球',
    riskLevel: '中风险',
    volatility: 0.008,
  },
} satisfies Record<string, Kind>

interface Extra extends Partial<Pick<Kind, 'investType' | 'category' | 'investMarket' | 'riskLevel'>> {
  displayName?: string
  dividend?: number
  months?: number[]
  dualForm?: boolean
  hkConnect?: boolean
}

type Row = [code: string, name: string, initials: string, price: number, growth: number, extra?: Extra]

const yearly = (dividend: number, ...months: number[]): Extra => ({ dividend, months })

const listed: Record<keyof typeof kinds, Row[]> = {
  share: [
    ['609101', '澜川银行', 'lcyh', 9.86, 0.06, yearly(0.052, 6)],
    ['609118', '栖梧酒业', 'xwjy', 268.5, 0.03, yearly(0.026, 6, 12)],
    ['609126', '朔原能源', 'syny', 27.4, 0.09, yearly(0.061, 7)],
    ['609133', '霁岚医药', 'jlyy', 46.2, -0.04, yearly(0.011, 6)],
    ['609205', '砚山水泥', 'yssn', 12.35, -0.07, yearly(0.034, 7)],
    ['609217', '垣曲重工', 'yqzg', 8.12, 0.04],
    ['309011', '沐光芯片', 'mgxp', 88.6, 0.22],
    ['309024', '启棠新能源', 'qtxny', 152.3, 0.07, yearly(0.008, 5)],
    ['309036', '云澈软件', 'ycrj', 35.7, 0.12],
    ['009052', '桐里家电', 'tljd', 54.9, 0.11, yearly(0.045, 6)],
    ['009068', '衡芜食品', 'hwsp', 31.2, -0.02, yearly(0.022, 6)],
    ['009077', '樾湾地产', 'ywdc', 7.45, -0.18],
  ],
  shareHk: [
    ['09801', '潮声互联', 'cshl', 312.4, 0.14, { ...yearly(0.009, 5), hkConnect: true }],
    ['09812', '港湾公用', 'gwgy', 48.35, 0.03, { ...yearly(0.058, 5, 10), hkConnect: true }],
    ['09826', '赤柱保险', 'czbx', 66.2, 0.08, { ...yearly(0.043, 6), hkConnect: true }],
    ['09833', '鲤门外卖', 'lmwm', 118.7, 0.02, { hkConnect: true }],
    ['09847', '维澳航运', 'wahy', 15.84, 0.05, yearly(0.09, 5, 9)],
    ['09858', '南丫茶饮', 'nycy', 9.27, -0.12],
  ],
  shareUs: [
    [
      'LKSP',
      'Larkspur Robotics',
      'yqjqr',
      184.2,
      0.19,
      { displayName: '云雀机器人', ...yearly(0.005, 2, 5, 8, 11) },
    ],
    [
      'HLWT',
      'Hollowtree Software',
      'kxrj',
      371.5,
      0.15,
      { displayName: '空心树软件', ...yearly(0.007, 3, 6, 9, 12) },
    ],
    [
      'BRSK',
      'Briskwater Foods',
      'jssp',
      58.4,
      0.04,
      { displayName: '激水食品', ...yearly(0.031, 1, 4, 7, 10) },
    ],
    ['QNTL', 'Quintelle Semiconductor', 'ktbdt', 92.1, 0.31, { displayName: '昆特半导体' }],
    [
      'MRDN',
      'Meridane Health',
      'mdjk',
      143.8,
      0.06,
      { displayName: '梅丹健康', ...yearly(0.024, 3, 6, 9, 12) },
    ],
    ['OAKV', 'Oakvale Motors', 'xgqc', 238.6, 0.05, { displayName: '橡谷汽车' }],
  ],
  etf: [
    ['519801', '澜石大盘300ETF', 'lsdp300etf', 3.452, 0.06, yearly(0.021, 6)],
    ['519812', '澜石中盘500ETF', 'lszp500etf', 5.418, 0.05],
    ['519826', '栖云科技创新50ETF', 'xykjcx50etf', 0.862, 0.13],
    ['519835', '青砚红利低波动ETF', 'qyhldbdetf', 1.124, 0.08, yearly(0.046, 3, 6, 9, 12)],
    ['519849', '青砚医疗保健ETF', 'qyylbjetf', 0.418, -0.05],
    ['519853', '栖云证券行业ETF', 'xyzqhyetf', 0.874, 0.07],
  ],
  etfBond: [['519902', '澜石十年国债ETF', 'lssngzetf', 112.38, 0.034, yearly(0.026, 4, 10)]],
  etfAbroad: [
    ['519915', '远帆美国大型股500ETF', 'yfmgdxg500etf', 1.386, 0.14],
    ['519923', '远帆美国科技100ETF', 'yfmgkj100etf', 1.295, 0.18],
  ],
  etfHk: [
    ['09861', '港湾香港蓝筹ETF', 'gwxglcetf', 18.42, 0.07, { ...yearly(0.033, 5, 11), hkConnect: true }],
    ['09874', '港湾科技龙头ETF', 'gwkjltetf', 4.186, 0.11, { hkConnect: true }],
  ],
  etfUs: [
    [
      'FVHD',
      'Fernvale 500 Index Fund',
      'fw500zs',
      472.6,
      0.12,
      { displayName: '蕨谷500指数基金', ...yearly(0.014, 3, 6, 9, 12) },
    ],
    [
      'FVBD',
      'Fernvale Treasury Bond Fund',
      'fwgz',
      96.8,
      0.015,
      {
        displayName: '蕨谷国债基金',
        investType: '债券型-指数',
        category: '债券类',
        riskLevel: '中低风险',
        ...yearly(0.036, 1, 4, 7, 10),
      },
    ],
  ],
  fundIndex: [
    ['980101', '澜石大盘300指数联接A', 'lsdp300zslja', 1.4826, 0.06],
    ['980112', '澜石中盘500指数增强A', 'lszp500zszqa', 1.2374, 0.08],
    ['980125', '青砚红利低波动指数A', 'qyhldbdzsa', 1.3518, 0.09, yearly(0.042, 3, 9)],
    ['980137', '栖云新能源产业指数C', 'xyxnycyzsc', 0.8642, -0.03],
    ['980148', '栖云消费龙头指数A', 'xyxfltzsa', 1.0863, 0.01],
  ],
  fundMixed: [
    ['980201', '知微均衡成长混合', 'zwjhczhh', 2.3185, 0.09, yearly(0.03, 1)],
    ['980214', '知微稳健回报灵活配置混合', 'zwwjhblhpzhh', 1.6429, 0.06],
    ['980226', '岭南先进制造主题精选混合型证券投资基金', 'lnxjzzztjxhhxzqtzjj', 1.1936, 0.1],
    ['980238', '青砚价值发现三年持有混合', 'qyjzfxsncyhh', 0.9478, 0.04],
  ],
  fundBond: [
    ['980301', '澜石纯债债券A', 'lsczzqa', 1.1042, 0.031, yearly(0.028, 3, 6, 9, 12)],
    ['980312', '青砚中短债债券C', 'qyzdzzqc', 1.0618, 0.026],
    ['980325', '知微双利增强债券A', 'zwslzqzqa', 1.2754, 0.044],
    ['980427', '远帆全球债券人民币A', 'yfqqzqrmba', 1.1283, 0.03, { investMarket: '全球' }],
  ],
  fundAbroad: [
    ['980401', '远帆美国大型股500指数人民币A', 'yfmgdxg500zsrmba', 3.4167, 0.13],
    ['980413', '远帆美国科技100指数人民币A', 'yfmgkj100zsrmba', 4.2086, 0.17],
  ],
  fundMoney: [
    ['980501', '零钱罐货币A', 'lqghba', 1, 0.0168],
    ['980512', '澜石现金添利货币B', 'lsxjtlhbb', 1, 0.0191],
  ],
  bondConvertible: [
    ['119801', '沐光转债', 'mgzz', 126.84, 0.04],
    ['119815', '澜川转债', 'lczz', 111.26, 0.03],
  ],
  reits: [
    ['509801', '岭南产业园REIT', 'lncyyreit', 2.864, 0.01, yearly(0.044, 4, 10)],
    ['509812', '江左高速公路REIT', 'jzgsglreit', 6.215, -0.02, yearly(0.068, 5, 11)],
  ],
  gold: [['AU9999', '黄金9999', 'hj9999', 481.2, 0.16]],
}

function describe(kind: Kind, [code, name, initials, price, growth, extra = {}]: Row): Instrument {
  return {
    id: `${kind.market}-${code.toLowerCase()}${kind.traded ? '' : '-otc'}`,
    code,
    name,
    displayName: extra.displayName,
    initials,
    type: kind.type,
    market: kind.market,
    currency: kind.currency,
    exchange: kind.exchange,
    exchangeTraded: kind.traded,
    dualForm: extra.dualForm ?? false,
    hkConnect: extra.hkConnect ?? false,
    investType: extra.investType ?? kind.investType,
    category: extra.category ?? kind.category,
    investMarket: extra.investMarket ?? kind.investMarket,
    riskLevel: extra.riskLevel ?? kind.riskLevel,
    seed: seedOf(code),
    price,
    growth,
    volatility: kind.volatility,
    dividend: extra.dividend ?? 0,
    dividendMonths: extra.months ?? [],
  }
}

/** A fund that is sold on and off the exchange, with the same code. */
const bothForms: Row = ['169801', '知微科创成长LOF', 'zwkcczlof', 1.0752, 0.11, { dualForm: true }]

export const instruments: Instrument[] = [
  ...Object.entries(listed).flatMap(([kind, rows]) =>
    rows.map((row) => describe(kinds[kind as keyof typeof kinds], row)),
  ),
  describe({ ...kinds.fundMixed, type: 'fund', exchange: 'SZ', traded: true }, bothForms),
  describe(kinds.fundMixed, bothForms),
]

const byId = new Map(instruments.map((instrument) => [instrument.id, instrument]))

export const findInstrument = (id: string | null | undefined) => (id ? byId.get(id) : undefined)

/** A fund that isn't in the catalogue, from a user's imported file. */
export interface OwnFund {
  id: string
  code: string
  name: string
  currency: string
  knownPrices: KnownPrice[]
}

/** Makes the fund available by its id, which only its owner knows. */
export function listOwnFund({ code, name, ...fund }: OwnFund): Instrument {
  const unsorted = { investType: '', category: '', investMarket: '', riskLevel: '', volatility: 0 }
  const instrument = { ...describe({ ...kinds.fundMixed, ...unsorted }, [code, name, '', 0, 0]), ...fund }
  byId.set(fund.id, instrument)
  return instrument
}
