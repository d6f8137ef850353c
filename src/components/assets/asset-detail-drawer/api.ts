import type { OpenedAsset } from '../useAsset'

/** What a page can ask of its drawer. */
export interface AssetDetailDrawerApi {
  open(asset: OpenedAsset): void
  close(): void
}
