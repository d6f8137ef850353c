import { useAnswer } from '@/composables/useAnswer'
import { getHomeStats, type HomeStats } from '@/records/home'
import { lastAnswer } from '@/utils/lastAnswer'

export const homeStatsCopy = lastAnswer<object, HomeStats>('home stats')

/** The user's headline figures: those of the last time at once, then fresh ones. */
export const useHomeStats = () =>
  useAnswer(getHomeStats, () => ({}), { freshFor: 60_000, copy: homeStatsCopy })
