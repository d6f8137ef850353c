import type { AssetDrawerItem } from '@/services/assets/assetDrawer'

/** What a page can ask of its drawer. */
export interface AssetDetailDrawerApi {
  open(item: AssetDrawerItem): void
  close(): void
  readonly isOpen: boolean
}
