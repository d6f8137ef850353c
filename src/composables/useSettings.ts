import { getSettings } from '@/api/account'
import { useQuery } from '@/composables/useQuery'

export const useSettings = () => useQuery(getSettings, () => ({}), { staleTime: 60_000 })
