import { getUserStats } from '@/api/account'
import { useQuery } from '@/composables/useQuery'
import { devicePersister } from '@/utils/devicePersister'

/** The three counts of the signed-in user's ledger: the last known ones at once, then those of today. */
export const useUserStats = () =>
  useQuery(getUserStats, () => ({}), { persister: devicePersister('user stats') })
