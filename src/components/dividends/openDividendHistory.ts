import type { RankedDividends } from '@/api/dividends'
import { showToast } from '@/platform/dialogs'
import { navigateTo } from '@/platform/pages'
import { analytics } from '@/utils/analytics'

/** Opens the dividend history of a catalogue asset. */
export function openDividendHistory(
  { system_asset_id, asset_name, asset_code }: RankedDividends,
  from: 'dividend_index_ranking' | 'dividend_ranking_all',
): void {
  if (!system_asset_id) return showToast({ title: '资产信息缺失' })
  analytics.track('tap_dividend_asset_history_entry', { from })
  void navigateTo('/subpages/analysis/dividend-history/record', { system_asset_id, asset_name, asset_code })
}
