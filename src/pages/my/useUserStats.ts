import { getUserStats } from '@/api/account'
import { useQuery } from '@/composables/useQuery'
import { devicePersister } from '@/utils/devicePersister'

/** The three counts on the "my" tab. Shows the stored copy until the response arrives. */
export const useUserStats = () =>
  useQuery(getUserStats, () => ({}), { persister: devicePersister('user stats') })
