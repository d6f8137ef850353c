import type { Asset } from '@/api/assets'
import type { CashAccount, CashLinkMode, CashSettings } from '@/api/cash'

/**
 * The payment account of a trade: another holding, a cash account, or none. "unset": the user hasn't chosen, so a
 * proposal may be shown.
 */
export type MoneySource = { kind: 'unset' } | { kind: 'none' } | { kind: 'asset' | 'cash'; id: string }

export const unsetSource: MoneySource = { kind: 'unset' }
export const noSource: MoneySource = { kind: 'none' }

/** The payment account in a request; without one, both fields are missing. */
export interface SourceIds {
  linked_asset_id?: string
  cash_account_id?: string
}

export function sourceIds(source: MoneySource): SourceIds {
  if (source.kind === 'asset') return { linked_asset_id: source.id }
  return source.kind === 'cash' ? { cash_account_id: source.id } : {}
}

/** The payment account of a stored entry. A holding takes precedence over a cash account. */
export function storedSource(entry: { [Key in keyof SourceIds]?: string | null }): MoneySource {
  if (entry.linked_asset_id) return { kind: 'asset', id: entry.linked_asset_id }
  return entry.cash_account_id ? { kind: 'cash', id: entry.cash_account_id } : noSource
}

/**
 * The payment account proposed until the user chooses one: the holding's default, or else the cash account if the
 * settings link them.
 */
export function proposedSource(
  asset: Partial<Asset>,
  account: CashAccount | null | undefined,
  settings: CashSettings | undefined,
  link: CashLinkMode = 'inherit',
  isFirstBuy = false,
): MoneySource {
  if (!asset.id && !isFirstBuy) return unsetSource
  if (asset.linked_asset_id) return { kind: 'asset', id: asset.linked_asset_id }
  const isLinkedWithAll =
    settings?.link_mode === 'auto' && !settings.excluded_asset_ids?.includes(asset.id ?? '')
  const isLinked = link === 'cash' || (link !== 'none' && isLinkedWithAll)
  return isLinked && account ? { kind: 'cash', id: account.id } : unsetSource
}
