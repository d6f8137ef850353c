import { switchTab } from '@/platform/pages'
import { storage } from '@/utils/storage'

export type AnalysisView = 'profit' | 'industry' | 'dividend' | 'custom'

/** Opens a view of the analysis tab. The tab reads it from the device's storage, and deletes it. */
export function openAnalysis(view: AnalysisView): void {
  storage.keep('analysis_pending_tab', view)
  void switchTab('pages/analysis/index')
}
