import type { Asset } from '@/api/assets'
import type { GoalLink } from '@/api/goals'
import type { Portfolio } from '@/api/portfolios'

/** The ids of the portfolios and assets that count towards a goal, in the order of selection. */
export interface ChosenMembers {
  portfolios: ReadonlySet<string>
  assets: ReadonlySet<string>
}

export const membersOf = (links: GoalLink[]) => {
  const idsOf = (type: GoalLink['target_type']) =>
    links.filter(({ target_type }) => target_type === type).map(({ target_id }) => target_id)
  return { portfolios: idsOf('portfolio'), assets: idsOf('asset') }
}

type OfferedAsset = Pick<Asset, 'id' | 'portfolio_id' | 'name' | 'alias' | 'display_name' | 'code' | 'amount'>

export const isCounted = ({ id, portfolio_id }: OfferedAsset, { portfolios, assets }: ChosenMembers) =>
  assets.has(id) || portfolios.has(portfolio_id)

/** The selectable assets by portfolio, optionally only those with the keyword in one of their names or their code. */
export function offeredGroups<One extends OfferedAsset>(
  portfolios: Pick<Portfolio, 'id' | 'name'>[],
  assets: One[],
  keyword: string,
) {
  const key = keyword.trim().toLowerCase()
  const matches = ({ name, alias, display_name, code }: One) =>
    [name, alias, display_name, code].some((text) => text?.toLowerCase().includes(key))
  return portfolios
    .map(({ id, name }) => {
      const ofPortfolio = assets.filter((asset) => asset.portfolio_id === id && matches(asset))
      return {
        id,
        name,
        assets: ofPortfolio,
        amount: ofPortfolio.reduce((sum, { amount }) => sum + Number(amount), 0),
      }
    })
    .filter(({ assets: ofPortfolio }) => ofPortfolio.length)
}

/**
 * Converts a selection to links. Assets in a selected portfolio need no link of their own. Links to assets that
 * aren't in the list are kept.
 */
export function linksOf(chosen: ChosenMembers, offered: OfferedAsset[]): GoalLink[] {
  const withPortfolio = new Set(
    offered.filter(({ portfolio_id }) => chosen.portfolios.has(portfolio_id)).map(({ id }) => id),
  )
  return [
    ...[...chosen.portfolios].map((id) => ({ target_type: 'portfolio' as const, target_id: id })),
    ...[...chosen.assets]
      .filter((id) => !withPortfolio.has(id))
      .map((id) => ({ target_type: 'asset' as const, target_id: id })),
  ]
}
