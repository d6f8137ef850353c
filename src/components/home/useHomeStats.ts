import { useAnswer } from '@/composables/useAnswer'
import { getHomeStats } from '@/records/home'
import { lastAnswer } from '@/utils/lastAnswer'

/** The user's headline figures: those of the last time at once, then fresh ones. */
export const useHomeStats = () =>
  useAnswer(getHomeStats, () => ({}), { freshFor: 60_000, copy: lastAnswer('home stats') })
