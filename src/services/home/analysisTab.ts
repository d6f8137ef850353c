import { switchTab } from '@/platform/pages'
import { storage } from '@/utils/storage'

export type AnalysisView = 'profit' | 'industry' | 'dividend' | 'custom'

/** Opens the analysis tab on one of its views, which the tab takes from the device once. */
export function openAnalysis(view: AnalysisView): void {
  storage.keep('analysis_pending_tab', view)
  void switchTab('pages/analysis/index')
}
