import { Hono } from 'hono'
import type { PortfolioXirrConfig } from '../../src/records/portfolios'
import { oneOf, readNumber, readText, type Body } from '../body'
import { bookOf } from '../books/book'
import { defaultDisplay, type StoredPortfolio } from '../books/display'
import {
  holdingsOf,
  listPortfolios,
  portfolioRecords,
  portfolioReturn,
  requirePortfolio,
} from '../books/portfolioRecord'
import { removeHolding } from '../books/removal'
import { readTagData } from '../books/tags'
import { fail, readBody, userId, type Context } from '../context'
import { isCurrency } from '../market/currencies'
import { findInstrument } from '../market/instruments'
import { readOrder } from './tags'

export function portfolios(context: Context): Hono {
  const { store, clock } = context
  const routes = new Hono()
  const save = (owner: string, portfolio: StoredPortfolio) =>
    store.put('portfolios', owner, portfolio.id, portfolio)

  routes.get('/portfolios/', (call) => {
    const owner = userId(call)
    return call.json(portfolioRecords(context, owner, listPortfolios(context, owner)))
  })

  routes.post('/portfolios/', async (call) => {
    const owner = userId(call)
    const body = await readBody(call)
    const portfolio: StoredPortfolio = {
      id: store.newId(),
      description: '',
      color: '#0052D9',
      avatar_icon: null,
      avatar_text: null,
      goal_amount: null,
      goal_currency: 'CNY',
      create_time: clock.now().toISOString(),
      tags: [],
      xirr_enabled: false,
      settings: defaultDisplay,
      ...readPortfolio(body),
      name: readPortfolioName(body.name),
    }
    save(owner, portfolio)
    return call.json(portfolioRecords(context, owner, [portfolio])[0])
  })

  routes.post('/portfolios/refresh-all', (call) => {
    const owner = userId(call)
    const held = bookOf(context, owner)
      .holdings()
      .filter((holding) => holding.system_asset_id)
    const touched = new Set(held.map((holding) => holding.portfolio_id))
    return call.json({ success: true, total_updated: held.length, updated_portfolios: touched.size })
  })

  routes.post('/portfolios/reorder', async (call) => {
    const owner = userId(call)
    const order = readOrder((await readBody(call)).order_list)
    store.transaction(() => {
      for (const portfolio of listPortfolios(context, owner)) {
        if (order.has(portfolio.id)) save(owner, { ...portfolio, sort_order: order.get(portfolio.id) })
      }
    })
    return call.json({ success: true })
  })

  routes.get('/portfolios/:id', (call) => {
    const owner = userId(call)
    const portfolio = requirePortfolio(context, owner, call.req.param('id'))
    return call.json(portfolioRecords(context, owner, [portfolio])[0])
  })

  routes.put('/portfolios/:id', async (call) => {
    const owner = userId(call)
    const body = await readBody(call)
    const portfolio = requirePortfolio(context, owner, call.req.param('id'))
    const changes = { ...readPortfolio(body), ...('name' in body && { name: readPortfolioName(body.name) }) }
    save(owner, { ...portfolio, ...changes })
    return call.json(portfolioRecords(context, owner, [{ ...portfolio, ...changes }])[0])
  })

  routes.delete('/portfolios/:id', (call) => {
    const owner = userId(call)
    const { id } = requirePortfolio(context, owner, call.req.param('id'))
    const book = bookOf(context, owner)
    book.change((writer) => {
      for (const holding of holdingsOf(book, id)) removeHolding(context, owner, writer, holding.id)
      store.remove('portfolios', owner, id)
    })
    return call.json({ success: true })
  })

  routes.put('/portfolios/:id/tags', async (call) => {
    const owner = userId(call)
    const { tagData } = await readBody(call)
    const portfolio = requirePortfolio(context, owner, call.req.param('id'))
    save(owner, { ...portfolio, tags: readTagData(context, owner, tagData) })
    return call.json({ success: true })
  })

  routes.get('/portfolios/:id/display-settings', (call) =>
    call.json(requirePortfolio(context, userId(call), call.req.param('id')).settings),
  )

  routes.put('/portfolios/:id/display-settings', async (call) => {
    const owner = userId(call)
    const changes = readDisplaySettings(await readBody(call))
    const portfolio = requirePortfolio(context, owner, call.req.param('id'))
    const settings = { ...portfolio.settings, ...changes }
    save(owner, { ...portfolio, settings })
    return call.json(settings)
  })

  routes.get('/portfolios/:id/xirr-config', (call) => {
    const owner = userId(call)
    const portfolio = requirePortfolio(context, owner, call.req.param('id'))
    return call.json(xirrConfig(context, owner, portfolio))
  })

  routes.put('/portfolios/:id/xirr', async (call) => {
    const owner = userId(call)
    const { enabled } = await readBody(call)
    const portfolio = requirePortfolio(context, owner, call.req.param('id'))
    if (typeof enabled !== 'boolean') fail(422, '开关状态无效')
    save(owner, { ...portfolio, xirr_enabled: enabled })
    return call.json({ success: true })
  })

  return routes
}

function readPortfolioName(value: unknown): string {
  const name = readText(value, '组合名称', 50).trim()
  return name || fail(422, '请输入组合名称')
}

function readPortfolio(body: Body): Partial<StoredPortfolio> {
  const fields: Partial<StoredPortfolio> = {}
  if ('description' in body) fields.description = readText(body.description, '组合描述')
  if (body.color) {
    const color = readText(body.color, '颜色')
    fields.color = /^#[0-9a-fA-F]{6}$/.test(color) ? color : fail(422, '颜色格式有误')
  }
  if ('avatar_icon' in body) fields.avatar_icon = readText(body.avatar_icon, '图标', 50) || null
  if ('avatar_text' in body) fields.avatar_text = readText(body.avatar_text, '头像文字', 8) || null
  if (body.goal_clear === true) return { ...fields, goal_amount: null, goal_currency: 'CNY' }
  const goal = readNumber(body.goal_amount, '目标金额')
  if (goal !== undefined) {
    if (goal <= 0) fail(422, '请输入有效的目标金额')
    const currency = body.goal_currency || 'CNY'
    fields.goal_amount = goal
    fields.goal_currency = isCurrency(currency) ? currency : fail(422, '不支持该币种')
  }
  return fields
}

function readDisplaySettings(body: Body): Partial<StoredPortfolio['settings']> {
  const sorts = ['custom', 'amount_desc', 'amount_asc', 'name_asc'] as const
  const currency = readText(body.display_currency, '显示币种').toUpperCase()
  if (currency && !['AUTO', 'GLOBAL'].includes(currency) && !isCurrency(currency)) fail(422, '不支持该币种')
  return {
    ...('asset_card_view' in body && {
      asset_card_view: oneOf(body.asset_card_view, ['standard', 'compact'], '卡片样式'),
    }),
    ...('asset_sort' in body && { asset_sort: oneOf(body.asset_sort, sorts, '排序方式') }),
    ...('enable_holding_days' in body && { enable_holding_days: body.enable_holding_days === true }),
    ...(currency && { display_currency: currency }),
  }
}

function xirrConfig(context: Context, owner: string, portfolio: StoredPortfolio): PortfolioXirrConfig {
  const book = bookOf(context, owner)
  const held = holdingsOf(book, portfolio.id).filter(
    (holding) => holding.system_asset_id && book.valuation(holding).quantity > 0,
  )
  const off = held.filter((holding) => !holding.xirr_enabled)
  return {
    portfolio_id: portfolio.id,
    xirr_enabled: portfolio.xirr_enabled,
    xirr: portfolioReturn(context, owner, portfolio),
    holding_asset_count: held.length,
    enabled_asset_count: held.length - off.length,
    unenabled_asset_count: off.length,
    unenabled_assets: off.map((holding) => ({
      asset_id: holding.id,
      name: holding.alias || holding.name,
      code: findInstrument(holding.system_asset_id)?.code ?? '',
    })),
  }
}
