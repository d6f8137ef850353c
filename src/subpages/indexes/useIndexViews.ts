import type { IndexOverviewItem, IndexPreference } from '@/api/indexes'
import { updateIndexPreference } from '@/api/indexes'
import { useOptimisticChoices } from '@/composables/useOptimisticChoices'
import { withPreference } from '@/services/indexes/indexList'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'

/** Shows or hides indexes, with optimistic updates that are undone if saving fails. */
export function useIndexViews(keep: (code: string, change: IndexPreference) => void) {
  const { waiting, choose } = useOptimisticChoices()
  const unsentPreference = (code: string) =>
    waiting(`index ${code}`) as { value: IndexPreference } | undefined

  return {
    isBusy: (code: string) => unsentPreference(code) !== undefined,
    asChosen(item: IndexOverviewItem): IndexOverviewItem {
      const choice = unsentPreference(item.index_code)
      return choice ? withPreference(item, choice.value) : item
    },
    change(code: string, change: IndexPreference) {
      if (!code || unsentPreference(code)) return
      void choose({
        name: `index ${code}`,
        value: change,
        errorText: '操作失败，请重试',
        send: (context) => call(updateIndexPreference, { code, body: change }, context),
        onSuccess() {
          keep(code, change)
          const { is_hidden = false, force_show = false } = change
          analytics.track('index_analysis_toggle_hidden', { index_code: code, hidden: is_hidden, force_show })
        },
      })
    },
  }
}
