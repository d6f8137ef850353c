import { assetClassNames, investMarkets, riskLevels } from '../../../src/api/assets'
import type { TagType, TagValue } from '../../../src/api/tags'
import type { Account } from '../../accounts/account'
import { findInstrument, type Instrument } from '../../market/instruments'
import type { Holding } from '../../schema/assets'

/** The standard attributes as tag types. The user's values replace those of the catalogue. */
const systemTagTypes: {
  id: string
  name: string
  color: string
  values: readonly string[]
  of: Attribute
}[] = [
  {
    id: 'asset_category',
    name: '资产大类',
    color: '#1A6DFF',
    values: assetClassNames,
    of: (holding, instrument) => holding.custom_asset_category || instrument?.category,
  },
  {
    id: 'invest_market',
    name: '投资市场',
    color: '#0CA678',
    values: investMarkets,
    of: (holding, instrument) => holding.custom_invest_market || instrument?.investMarket,
  },
  {
    id: 'risk_level',
    name: '风险等级',
    color: '#8C8C8C',
    values: riskLevels,
    of: (holding, instrument) => holding.custom_risk_level || instrument?.riskLevel,
  },
]
type Attribute = (holding: Holding, instrument: Instrument | undefined) => string | undefined

/** The id of a tag that represents a standard attribute. */
export const systemValueId = (typeId: string, value: string) => `${typeId}.${value}`

export const systemTypes: TagType[] = systemTagTypes.map(({ id, name, color, values }, order) => ({
  id,
  name,
  color,
  order,
  scope: ['asset'],
  usage: 'analysis',
  is_system: true,
  is_enabled: true,
  values: values.map((value, index): TagValue => ({
    id: systemValueId(id, value),
    value,
    color: null,
    order: index,
  })),
}))

export const orderOf = ({ order }: { order?: number | null }) => order ?? 0

/**
 * The user's tag types in their order, then the standard ones. With a scope, e.g. "asset", only the types available
 * for it.
 */
export function listTagTypes(account: Account, scope?: string): TagType[] {
  const userTypes = account.list('tag_types').sort((one, other) => orderOf(one) - orderOf(other))
  return [...userTypes, ...systemTypes].filter(
    (type) => !scope || !type.scope?.length || type.scope.includes(scope),
  )
}

/** Returns a function that tells whether a tag still exists. */
export function knownValues(account: Account): (id: string) => boolean {
  const ids = new Set(listTagTypes(account).flatMap(({ values }) => values.map(({ id }) => id)))
  return (id) => ids.has(id)
}

export const isSystemType = (id: unknown) => systemTypes.some((type) => type.id === id)

/** The ids of all tags of a holding, including the standard attributes. */
export function valueIdsOf(holding: Holding): string[] {
  const instrument = findInstrument(holding.system_asset_id)
  const systems = systemTagTypes.flatMap(({ id, of }) => {
    const value = of(holding, instrument)
    return value ? [systemValueId(id, value)] : []
  })
  return [...systems, ...holding.tags.map(({ tagValueId }) => tagValueId)]
}
