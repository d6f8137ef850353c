import { getSettings } from '@/api/account'
import { useQuery } from '@/composables/useQuery'

/** All of the user's preferences, loaded in one request. */
export const useSettings = () => useQuery(getSettings, () => ({}), { staleTime: 60_000 })
