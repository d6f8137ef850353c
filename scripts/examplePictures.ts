/** Draws the example pictures for imports from screenshots: npx tsx scripts/examplePictures.ts */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { chromium } from 'playwright-core'
import { findBrowser } from './browser'

const money = (value: number) =>
  value.toLocaleString('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 })
const signed = (value: number) => (value > 0 ? '+' : '') + money(value)
const percent = (value: number) => `${value > 0 ? '+' : ''}${(value * 100).toFixed(2)}%`

interface Held {
  name: string
  code: string
  units: number
  price: number
  cost: number
}
const held = (name: string, code: string, units: number, price: number, cost: number): Held => ({
  name,
  code,
  units,
  price,
  cost,
})
const worth = ({ units, price }: Held) => Math.round(units * price * 100) / 100
const profit = ({ units, price, cost }: Held) => Math.round(units * (price - cost) * 100) / 100

/** A table whose cells have a second, smaller line. */
const table = (heads: string[], rows: [string, string][][]) => `
  <div class="row head">${heads.map((head) => `<div>${head}</div>`).join('')}</div>
  ${rows.map((row) => `<div class="row">${row.map(([main, note]) => `<div>${main}<small>${note}</small></div>`).join('')}</div>`).join('')}`

/** Cards with a name and labelled figures. */
const cards = (rows: { name: string; note?: string; facts: [string, string][] }[]) =>
  rows
    .map(
      ({ name, note = '', facts }) => `
  <section><b>${name}</b> <small>${note}</small>
    <div class="row">${facts.map(([label, value]) => `<div><small>${label}</small>${value}</div>`).join('')}</div>
  </section>`,
    )
    .join('')

const shares = [
  held('澜川银行', '609101', 2000, 9.86, 8.512),
  held('栖梧酒业', '609118', 100, 186.2, 201.35),
  held('澜石大盘300ETF', '519801', 5600, 4.128, 3.905),
  held('沐光转债', '119801', 30, 121.46, 118.2),
]
const abroad = [
  held('潮声互联', '09801', 300, 412.6, 365.8),
  held('港湾公用', '09812', 1500, 48.35, 51.2),
  held('港湾科技龙头ETF', '09874', 2000, 6.245, 5.98),
]
const funds = [
  held('澜石大盘300指数联接A', '980101', 8214.35, 1.6482, 1.5021),
  held('知微均衡成长混合', '980201', 3520.18, 2.1046, 2.2913),
  held('青砚中短债债券C', '980312', 15000, 1.1163, 1.0892),
]

const orders = [
  ['知微均衡成长混合', '买入', '5,000.00元', '2026-12-08'],
  ['知微均衡成长混合', '卖出', '1,200.50份', '2026-11-24'],
  ['知微均衡成长混合', '定投', '800.00元', '2026-11-10'],
]
const traded = (name: string, day: string, way: string, price: number, units: number): [string, string][] => [
  ...([
    [name, day],
    [way, ''],
    [price.toFixed(3), String(units)],
    [money(price * units), ''],
  ] as [string, string][]),
]
const trades = [
  traded('澜川银行', '2026-12-08', '买入', 9.86, 2000),
  traded('澜川银行', '2026-11-20', '卖出', 10.05, 500),
  traded('澜川银行', '2026-10-15', '买入', 9.42, 1000),
  traded('栖梧酒业', '2026-10-12', '买入', 186.2, 100),
  traded('沐光转债', '2026-09-28', '买入', 118.2, 30),
]

const pictures: Record<string, string> = {
  'good-1': `<h1>我的持仓</h1>${table(
    ['证券/代码', '市值/盈亏', '持仓/可用', '成本/现价'],
    shares.map((one) => [
      [one.name, one.code],
      [money(worth(one)), signed(profit(one))],
      [String(one.units), String(one.units)],
      [one.cost.toFixed(3), one.price.toFixed(3)],
    ]),
  )}`,
  'good-2': `<h1>港股持仓</h1><p>币种 HKD</p>${table(
    ['名称/代码', '市值/数量', '现价/成本', '持仓盈亏'],
    abroad.map((one) => [
      [one.name, `${one.code}.HK`],
      [money(worth(one)), String(one.units)],
      [one.price.toFixed(3), one.cost.toFixed(3)],
      [signed(profit(one)), percent(one.price / one.cost - 1)],
    ]),
  )}`,
  'good-3': `<h1>资产详情</h1><section><b>栖云消费龙头指数A</b> <small>980148</small>
    <p>持有金额(元)</p><h2>12,860.42</h2>
    <div class="row"><div><small>昨日收益</small>-35.18</div><div><small>持有收益</small>+1,260.42</div><div><small>累计收益</small>+1,805.77</div></div></section>
    <section><p>业绩走势　净值　交易规则</p></section>`,
  'no-code-1': `<h1>持仓</h1>${table(
    ['名称/市值', '持仓/可用', '现价/成本', '盈亏'],
    shares.slice(0, 3).map((one) => [
      [one.name, money(worth(one))],
      [String(one.units), String(one.units)],
      [one.price.toFixed(3), one.cost.toFixed(3)],
      [signed(profit(one)), percent(one.price / one.cost - 1)],
    ]),
  )}`,
  'no-code-2': `<h1>我的基金</h1>${cards(
    funds.map((one) => ({
      name: one.name.replace(/[AC]$/, ''),
      facts: [
        ['金额', money(worth(one))],
        ['昨日收益', signed(-12.36)],
        ['持有收益', signed(profit(one))],
        ['持有收益率', percent(one.price / one.cost - 1)],
      ],
    })),
  )}`,
  'reject-watchlist': `<h1>自选</h1>${table(
    ['名称/代码', '最新价', '涨跌幅', '涨跌额'],
    [...shares, ...abroad].map((one) => [
      [one.name, one.code],
      [one.price.toFixed(2), ''],
      [percent(one.price / one.cost / 10 - 0.1), ''],
      [signed((one.price - one.cost) / 10), ''],
    ]),
  )}`,
  'reject-trade': `<h1>交易详情</h1><section><b>知微均衡成长混合</b> <small>980201</small><h2>买入 5,000.00 元</h2>
    ${[
      ['交易类型', '申购'],
      ['交易状态', '确认成功'],
      ['下单时间', '2026-12-08 10:21:35'],
      ['确认日期', '2026-12-09'],
      ['确认份额', '2,372.18'],
      ['确认净值', '2.1046'],
      ['手续费', '7.49'],
    ]
      .map(([label, value]) => `<div class="row fact"><div>${label}</div><div>${value}</div></div>`)
      .join('')}</section>`,
  'transaction-list/jd': `<h1>基金交易</h1>${orders.map(([name, way, size, day]) => `<section><b>${name}</b><div class="row"><div>${way}<small>${day} 10:21</small></div><div>${size}<small>交易成功</small></div></div></section>`).join('')}`,
  'transaction-list/qieman': `<h1>交易记录</h1>${orders.map(([name, way, size, day]) => `<section><div class="row"><div><b>${way}</b></div><div>${size}</div></div><div class="row"><div>${name}</div><div>${day} 确认成功</div></div></section>`).join('')}`,
  'transaction-list/huabao': `<h1>历史成交</h1>${table(['名称/时间', '方向', '成交价/数量', '成交额'], trades.slice(0, 3))}`,
  'transaction-list/tonghuashun': `<h1>历史成交</h1>${table(['名称/时间', '方向', '成交价/数量', '成交额'], trades)}`,
}

const style = `
  body { margin: 0; width: 390px; font: 15px 'Noto Sans CJK SC', sans-serif; color: #1c2430; background: #f4f6f9 }
  h1 { margin: 0; padding: 18px; font-size: 18px; text-align: center; background: white }
  h2 { margin: 8px 0 16px; font-size: 28px }
  p { margin: 12px 16px; color: #7a8494; font-size: 13px }
  section p { margin: 12px 0 0 }
  section { margin: 10px 0; padding: 16px; background: white }
  small { color: #7a8494; font-size: 12px }
  .row { display: flex; padding: 12px 16px; background: white; border-bottom: 1px solid #edf0f4 }
  .row > div { flex: 1; text-align: right }
  .row > div:first-child { flex: 1.3; text-align: left }
  .row small { display: block; margin: 4px 0 }
  .head { color: #7a8494; font-size: 12px }
  section .row { padding: 12px 0 0; border: 0 }`

const browser = await chromium.launch({ executablePath: await findBrowser() })
const page = await browser.newPage({ viewport: { width: 390, height: 560 }, deviceScaleFactor: 2 })
for (const [name, content] of Object.entries(pictures)) {
  await page.setContent(`<style>${style}</style>${content}`)
  const file = join('public/vision/demo-in-app', `${name}.webp`)
  mkdirSync(dirname(file), { recursive: true })
  const png = (await page.screenshot()).toString('base64')
  // Chromium converts the picture to WebP.
  const webp = await page.evaluate(async (source) => {
    const image = new Image()
    image.src = `data:image/png;base64,${source}`
    await image.decode()
    const canvas = Object.assign(document.createElement('canvas'), {
      width: image.width,
      height: image.height,
    })
    canvas.getContext('2d')!.drawImage(image, 0, 0)
    return canvas.toDataURL('image/webp', 0.8).split(',')[1]!
  }, png)
  writeFileSync(file, Buffer.from(webp, 'base64'))
}
await browser.close()
