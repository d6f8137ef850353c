import { useAnswer } from '@/composables/useAnswer'
import { getHomeStats } from '@/records/home'
import { statsCopy, statsFreshFor } from '@/services/home/homeStatsCache'

/** The user's headline figures: those of the last time at once, then fresh ones. */
export const useHomeStats = () =>
  useAnswer('home stats', () => ({}), getHomeStats, { freshFor: statsFreshFor, copy: statsCopy })
