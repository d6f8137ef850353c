import { getSettings } from '@/api/account'
import { useQuery } from '@/composables/useQuery'

/** All preferences that the server keeps for the user: one answer for whoever needs one of them. */
export const useSettings = () => useQuery(getSettings, () => ({}), { staleTime: 60_000 })
