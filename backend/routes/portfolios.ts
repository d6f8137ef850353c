import { charactersOf } from '../../src/api/characters'
import {
  createPortfolio,
  deletePortfolio,
  getPortfolio,
  getPortfolioDay,
  getPortfolioDisplay,
  getPortfolioHistory,
  getPortfolios,
  getPortfolioXirr,
  maxAvatarCharacters,
  refreshAllPrices,
  reorderPortfolios,
  setPortfolioTags,
  setPortfolioXirr,
  updatePortfolio,
  updatePortfolioDisplay,
  type NamedHolding,
  type PortfolioXirrConfig,
} from '../../src/api/portfolios'
import type { Account } from '../accounts/account'
import { removeHoldings } from '../books/assets/removal'
import { defaultDisplay } from '../books/display'
import { portfolioDay, portfolioHistory } from '../books/portfolios/history'
import {
  holdingsOf,
  isIncomplete,
  isReturnOff,
  listPortfolios,
  portfolioRecord,
  portfolioReturn,
  requirePortfolio,
} from '../books/portfolios/portfolioRecord'
import { readTagData, tagDetails } from '../books/tags/tags'
import { serve } from '../http/serve'
import { fail } from '../input/apiError'
import { oneOf, readDate, readNumber, readOrder, readText, type Body } from '../input/body'
import { isCurrency } from '../market/currencies'
import { findInstrument } from '../market/instruments'
import type { Holding } from '../schema/assets'
import type { StoredPortfolio } from '../schema/portfolios'

const record = (account: Account, portfolio: StoredPortfolio) =>
  portfolioRecord(account, portfolio, tagDetails(account))

function change(account: Account, id: string, changes: Partial<StoredPortfolio>): StoredPortfolio {
  const changed = { ...requirePortfolio(account, id), ...changes }
  account.put('portfolios', id, changed)
  return changed
}

export const portfolios = [
  serve(getPortfolios, ({ account }) => {
    const tags = tagDetails(account)
    return listPortfolios(account).map((portfolio) => portfolioRecord(account, portfolio, tags))
  }),
  serve(createPortfolio, ({ account, body }) => {
    const portfolio: StoredPortfolio = {
      id: account.newId(),
      description: '',
      color: '#0052D9',
      avatar_icon: null,
      avatar_text: null,
      goal_amount: null,
      goal_currency: 'CNY',
      create_time: account.clock.now().toISOString(),
      tags: [],
      xirr_enabled: false,
      settings: defaultDisplay,
      ...readPortfolio(body),
      name: readPortfolioName(body.name),
    }
    account.put('portfolios', portfolio.id, portfolio)
    return record(account, portfolio)
  }),
  serve(refreshAllPrices, ({ account }) => {
    const held = account.book.holdings().filter((holding) => holding.system_asset_id)
    const touched = new Set(held.map((holding) => holding.portfolio_id))
    return { success: true, total_updated: held.length, updated_portfolios: touched.size }
  }),
  serve(reorderPortfolios, ({ account, body }) => {
    const order = readOrder(body.order_list)
    for (const { id } of listPortfolios(account)) {
      if (order.has(id)) change(account, id, { sort_order: order.get(id) })
    }
  }),
  serve(getPortfolio, ({ account, id }) => record(account, requirePortfolio(account, id))),
  serve(updatePortfolio, ({ account, id, body }) => {
    const name = 'name' in body && { name: readPortfolioName(body.name) }
    return record(account, change(account, id, { ...readPortfolio(body), ...name }))
  }),
  serve(deletePortfolio, ({ account, id }) => {
    requirePortfolio(account, id)
    removeHoldings(account, holdingsOf(account.book, id))
    account.remove('portfolios', id)
  }),
  serve(setPortfolioTags, ({ account, id, body }) => {
    change(account, id, { tags: readTagData(account, body.tagData) })
  }),
  serve(getPortfolioDisplay, ({ account, id }) => requirePortfolio(account, id).settings),
  serve(updatePortfolioDisplay, ({ account, id, body }) => {
    const settings = { ...requirePortfolio(account, id).settings, ...readDisplaySettings(body) }
    return change(account, id, { settings }).settings
  }),
  serve(getPortfolioXirr, ({ account, id }) => xirrConfig(account, requirePortfolio(account, id))),
  serve(setPortfolioXirr, ({ account, id, body: { enabled } }) => {
    if (typeof enabled !== 'boolean') fail(422, '开关状态无效')
    change(account, id, { xirr_enabled: enabled })
  }),
  serve(getPortfolioHistory, ({ account, id }) =>
    portfolioHistory(account, requirePortfolio(account, id).id),
  ),
  serve(getPortfolioDay, ({ account, id, date }) =>
    portfolioDay(account, requirePortfolio(account, id).id, readDate(date)),
  ),
]

function readPortfolioName(value: unknown): string {
  const name = readText(value, '组合名称', 140).trim()
  return name || fail(422, '请输入组合名称')
}

function readAvatarText(value: unknown): string | null {
  const text = readText(value, '头像文字')
  if (charactersOf(text).length > maxAvatarCharacters) fail(422, `头像文字不能超过${maxAvatarCharacters}个字`)
  return text || null
}

function readPortfolio(body: Body): Partial<StoredPortfolio> {
  const fields: Partial<StoredPortfolio> = {}
  if ('description' in body) fields.description = readText(body.description, '组合描述')
  if (body.color) {
    const color = readText(body.color, '颜色')
    fields.color = /^#[0-9a-fA-F]{6}$/.test(color) ? color : fail(422, '颜色格式有误')
  }
  if ('avatar_icon' in body) fields.avatar_icon = readText(body.avatar_icon, '图标', 50) || null
  if ('avatar_text' in body) fields.avatar_text = readAvatarText(body.avatar_text)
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

function xirrConfig(account: Account, portfolio: StoredPortfolio): PortfolioXirrConfig {
  const { book } = account
  const holdings = holdingsOf(book, portfolio.id)
  const held = holdings.filter((holding) => holding.system_asset_id && book.valuation(holding).quantity > 0)
  const off = held.filter(isReturnOff)
  const named = (holding: Holding): NamedHolding => ({
    asset_id: holding.id,
    name: book.nameOf(holding),
    code: findInstrument(holding.system_asset_id)?.code ?? '',
  })
  return {
    portfolio_id: portfolio.id,
    xirr_enabled: portfolio.xirr_enabled,
    xirr: portfolioReturn(account, portfolio),
    holding_asset_count: held.length,
    enabled_asset_count: held.length - off.length,
    unenabled_asset_count: off.length,
    unenabled_assets: off.map(named),
    incomplete_assets: holdings.filter((holding) => isIncomplete(book, holding)).map(named),
  }
}
