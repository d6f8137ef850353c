import { useAnswer } from '@/composables/useAnswer'
import { getAssets } from '@/records/assets'

/**
 * All that the user holds, for names to look up and lists to choose from. Pages share the answer: it is asked for anew
 * when the books have changed, and after a minute, since prices move.
 */
export const useAllHoldings = (isWanted: () => boolean = () => true) =>
  useAnswer(getAssets, () => (isWanted() ? {} : undefined), { freshFor: 60_000 })
