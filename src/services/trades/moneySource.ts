import type { Asset } from '@/api/assets'
import type { CashAccount, CashLinkMode, CashSettings } from '@/api/cash'

/**
 * Where the money of a trade comes from or goes to: another holding, the cash account of its currency, or nowhere
 * told. "unset" until somebody chooses; what is proposed may stand there meanwhile.
 */
export type MoneySource = { kind: 'unset' } | { kind: 'none' } | { kind: 'asset' | 'cash'; id: string }

export const unsetSource: MoneySource = { kind: 'unset' }
export const noSource: MoneySource = { kind: 'none' }

/** What a write says of it; an edit puts null beside, to clear what was stored. */
export interface SourceIds {
  linked_asset_id?: string
  cash_account_id?: string
}

export function sourceIds(source: MoneySource): SourceIds {
  if (source.kind === 'asset') return { linked_asset_id: source.id }
  return source.kind === 'cash' ? { cash_account_id: source.id } : {}
}

/** As a stored entry names it. A holding wins over a cash account. */
export function storedSource(entry: { [Key in keyof SourceIds]?: string | null }): MoneySource {
  if (entry.linked_asset_id) return { kind: 'asset', id: entry.linked_asset_id }
  return entry.cash_account_id ? { kind: 'cash', id: entry.cash_account_id } : noSource
}

/**
 * What stands there until the user chooses: the holding's own default, else the cash account where the holding is
 * linked to it. A holding that says nothing of its own follows what holds for all.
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
