import type { OpenedAsset } from '../useAsset'

/** The methods of the drawer that pages may call. */
export interface AssetDetailDrawerApi {
  open(asset: OpenedAsset): void
  close(): void
}
