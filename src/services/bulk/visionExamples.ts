import { PICTURES_URL } from '@/config'
import { readPublicFile } from '@/utils/publicFile'
import { storage } from '@/utils/storage'

/** An example of a screenshot that can or can't be read. */
export interface VisionExample {
  id: string
  level: string
  title: string
  caption: string
  image: string
}

const visionExampleLevels: Record<string, { text: string; cls: 'can' | 'cannot' }> = {
  recommend: { text: '推荐', cls: 'can' },
  usable: { text: '也可以', cls: 'can' },
  needs_fill: { text: '需补全', cls: 'can' },
  reject: { text: '不行', cls: 'cannot' },
}

export function getVisionExampleLevelBadge(level: string) {
  const values = visionExampleLevels[level] ?? visionExampleLevels.usable!
  return { ...values, icon: values.cls === 'cannot' ? '✗' : '✓' }
}

const folder = `${PICTURES_URL}/vision/demo-in-app`
const example = (id: string, level: string, title: string, caption: string, file = `${id}.webp`) => ({
  id,
  level,
  title,
  caption,
  image: `${folder}/${file}`,
})

export const holdingsScreenshotExamples: VisionExample[] = [
  example('good-1', 'recommend', '券商持仓（场内）', '名称、代码、市值、份额都有，导入后确认即可'),
  example('good-2', 'recommend', '港股持仓', '带币种（HKD）和份额，导入后确认即可'),
  example('good-3', 'recommend', '基金持仓详情', '有持有金额、没份额，导入时按净值自动推算份额'),
  example('no-code-1', 'usable', '持仓列表（无代码）', '有金额和份额，按名称匹配，可能要点一下是哪只资产'),
  example('no-code-2', 'usable', '基金持仓（无代码）', '按名称匹配，A/C 份额需要你确认'),
  example('reject-watchlist', 'reject', '自选 / 行情列表', '只有最新价和涨跌幅，不是你持有的资产，不能导入'),
  example('reject-trade', 'reject', '交易详情', '单笔成交记录，不能代表当前持仓，不能导入'),
]

const tradeExample = (id: string, title: string, caption: string, file: string) =>
  example(id, 'recommend', title, caption, `transaction-list/${file}.webp`)

export const tradeScreenshotExamples: VisionExample[] = [
  tradeExample('trade-fund-order', '基金交易', '场外 · 金额与下单时间', 'jd'),
  tradeExample('trade-fund-confirmed', '交易记录', '场外 · 确认成功时间', 'qieman'),
  tradeExample('trade-exchange-history', '历史成交', '场内 · 成交价与数量', 'huabao'),
  tradeExample('trade-exchange-account', '历史成交', '场内 · 账户级多标的', 'tonghuashun'),
]

/** Why the backend rejected a screenshot of holdings. */
export const visionRejectReasonLabels: Record<string, string> = {
  trade_record: '交易记录',
  watchlist: '自选 / 行情',
  total_assets: '账户总览',
  chart: '收益走势图',
  not_holdings: '非持仓图片',
  empty: '持仓为空',
}

/** Reads the published list of examples. Invalid entries are skipped. */
function readExamples(value: unknown): VisionExample[] {
  const items: unknown = Array.isArray(value) ? value : (value as { items?: unknown } | null)?.items
  if (!Array.isArray(items)) return []
  const textOf = (part: unknown) => (typeof part === 'string' ? part.trim() : '')
  return items.flatMap((entry: Partial<VisionExample> | null, index): VisionExample[] => {
    const image = textOf(entry?.image)
    const title = textOf(entry?.title)
    const level = entry?.level ?? ''
    if (!image || !title || !Object.hasOwn(visionExampleLevels, level)) return []
    const address = /^https?:\/\//i.test(image) ? image : `${folder}/${image.replace(/^\/+/, '')}`
    const id = textOf(entry?.id) || `ex-${index}`
    return [{ id, level, title, caption: textOf(entry?.caption), image: address }]
  })
}

const staleTime = 6 * 60 * 60_000

/** The published examples, or else those in the app. Never rejects, and times out quickly. */
export async function loadVisionExamples(): Promise<VisionExample[]> {
  const stored = storage.get('vision_examples_manifest_v1')
  if (stored?.items?.length && stored.at && Date.now() - stored.at <= staleTime)
    return stored.items as VisionExample[]
  try {
    const items = readExamples(await readPublicFile(`${folder}/manifest.json`))
    if (items.length) {
      storage.keep('vision_examples_manifest_v1', { at: Date.now(), items })
      return items
    }
  } catch (error) {
    console.warn('[Vision] 示例图清单未取到:', error)
  }
  return holdingsScreenshotExamples
}
