import { instruments } from './instruments'
import { randomWalk, seedOf } from './noise'

/** A company in indexes and funds, with its industry (`sw`) and sector (`gics`). */
export interface Company {
  code: string
  name: string
  /** The company's usual Chinese name, if it differs from `name`. */
  displayName?: string
  market: 'A股' | '港股' | '美股'
  sw: string
  gics: string
  /** The relative market value of its free float. */
  size: number
  /** The position in a list sorted by industry and sector. */
  place: number
}

/** The industries (SW) in each sector (GICS), with endings for the made-up names of their companies. */
const sectors: Record<string, Record<string, string[]>> = {
  能源: { 煤炭: ['煤业', '矿能'], 石油石化: ['石化', '油服'] },
  原材料: {
    基础化工: ['化工', '新材'],
    钢铁: ['钢铁', '特钢'],
    有色金属: ['铜业', '稀土'],
    建筑材料: ['建材', '玻璃'],
  },
  工业: {
    机械设备: ['机床', '重机'],
    电力设备: ['电气', '储能'],
    国防军工: ['航发', '船舶'],
    建筑装饰: ['建工', '路桥'],
    交通运输: ['物流', '港口'],
    环保: ['环境', '水处理'],
    综合: ['控股', '集团'],
  },
  可选消费: {
    汽车: ['汽车', '车灯'],
    家用电器: ['电器', '厨电'],
    纺织服饰: ['服饰', '家纺'],
    轻工制造: ['家居', '纸业'],
    商贸零售: ['百货', '超市'],
    社会服务: ['旅游', '酒店'],
  },
  日常消费: { 食品饮料: ['乳业', '酒业'], 农林牧渔: ['种业', '牧业'], 美容护理: ['日化', '美妆'] },
  医疗保健: { 医药生物: ['制药', '医疗'] },
  金融: { 银行: ['银行', '农商行'], 非银金融: ['证券'] },
  信息技术: { 电子: ['微电', '光电'], 计算机: ['信息', '软件'] },
  通信服务: { 通信: ['通信', '光缆'], 传媒: ['传媒', '影业'] },
  公用事业: { 公用事业: ['电力', '燃气'] },
  房地产: { 房地产: ['置业', '物业'] },
}
const sectorOf = new Map(
  Object.entries(sectors).flatMap(([sector, industries]) =>
    Object.keys(industries).map((industry) => [industry, sector]),
  ),
)

const places =
  '澄岚 栖岳 砚池 霁川 朔溪 桐野 芜城 樾溪 岚汀 沐野 启岑 衡溪 垣野 榆川 漱石 苇洲 檀溪 蘅皋 松岫 霜林 汀兰 远岫 鹭洲 枫浦 凌汐 青崖'.split(
    ' ',
  )

/** The companies that users can also hold directly, largest first. */
const listed: [code: string, industry: string][] = [
  ['609118', '食品饮料'],
  ['609101', '银行'],
  ['309024', '电力设备'],
  ['009052', '家用电器'],
  ['309011', '电子'],
  ['609126', '煤炭'],
  ['609133', '医药生物'],
  ['009068', '食品饮料'],
  ['309036', '计算机'],
  ['609205', '建筑材料'],
  ['609217', '机械设备'],
  ['009077', '房地产'],
  ['09801', '传媒'],
  ['09826', '非银金融'],
  ['09833', '商贸零售'],
  ['09812', '公用事业'],
  ['09847', '交通运输'],
  ['09858', '食品饮料'],
  ['HLWT', '计算机'],
  ['QNTL', '电子'],
  ['LKSP', '机械设备'],
  ['OAKV', '汽车'],
  ['MRDN', '医药生物'],
  ['BRSK', '食品饮料'],
]

/** Large foreign companies that only funds hold. */
const abroad: [code: string, name: string, industry: string][] = [
  ['NBRG', '北桥云计算', '计算机'],
  ['STLW', '静水搜索', '传媒'],
  ['PNCR', '松冠电商', '商贸零售'],
  ['GLDN', '格兰登芯片设计', '电子'],
  ['WHTM', '白磨坊支付', '非银金融'],
  ['ARBL', '阿布尔存储', '电子'],
]

function company(code: string, name: string, industry: string, more: Partial<Company>): Company {
  const kind = { market: 'A股', sw: industry, gics: sectorOf.get(industry)! } as const
  return { code, name, ...kind, size: 1, place: 0, ...more }
}

function listedCompany([code, industry]: (typeof listed)[number], index: number): Company {
  const { name, displayName, market } = instruments.find((instrument) => instrument.code === code)!
  const size = Math.exp(5.4 - (index % 12) / 4)
  return company(code, name, industry, {
    displayName,
    size,
    market: market === 'a' ? 'A股' : market === 'hk' ? '港股' : '美股',
  })
}

function sampleCompanies(): Company[] {
  return [...sectorOf.keys()].flatMap((industry, row) =>
    places.map((place, column) => {
      const number = row * places.length + column
      const code = `${number % 2 ? '00' : '60'}${9300 + (number >> 1)}`
      const words = sectors[sectorOf.get(industry)!]![industry]!
      const name = place + words[Math.abs(seedOf(place + industry)) % words.length]
      return company(code, name, industry, { size: 2 + Math.exp(5 * randomWalk(seedOf(code), 0, 1)) })
    }),
  )
}

const industries = [...sectorOf.keys()]

export const companies: Company[] = [
  ...listed.map(listedCompany),
  ...abroad.map(([code, name, industry], index) =>
    company(code, name, industry, { market: '美股', size: Math.exp(5.3 - index / 4) }),
  ),
  ...sampleCompanies(),
]
  .sort((one, other) => industries.indexOf(one.sw) - industries.indexOf(other.sw))
  .map((one, index) => ({ ...one, place: index }))

const byCode = new Map(companies.map((one) => [one.code, one]))

export const findCompany = (code: string | undefined) => byCode.get(code ?? '')
