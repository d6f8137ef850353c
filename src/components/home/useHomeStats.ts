import { getHomeStats, type HomeStats } from '@/api/home'
import { useQuery } from '@/composables/useQuery'
import { devicePersister } from '@/utils/devicePersister'

export const homeStatsCopy = devicePersister<object, HomeStats>('home stats')

/** The user's headline figures: those of the last time at once, then fresh ones. */
export const useHomeStats = () =>
  useQuery(getHomeStats, () => ({}), { staleTime: 60_000, persister: homeStatsCopy })
