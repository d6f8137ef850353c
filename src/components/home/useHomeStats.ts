import { getHomeStats, type HomeStats } from '@/api/home'
import { useQuery } from '@/composables/useQuery'
import { devicePersister } from '@/utils/devicePersister'

export const homeStatsCopy = devicePersister<object, HomeStats>('home stats')

/** The user's total figures. Shows the stored copy until the response arrives. */
export const useHomeStats = () =>
  useQuery(getHomeStats, () => ({}), { staleTime: 60_000, persister: homeStatsCopy })
