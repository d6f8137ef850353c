import { useAnswer } from '@/composables/useAnswer'
import { getUserStats } from '@/records/account'
import { lastAnswer } from '@/utils/lastAnswer'

/** The three counts of the signed-in user's ledger: the last known ones at once, then those of today. */
export const useUserStats = () => useAnswer(getUserStats, () => ({}), { copy: lastAnswer('user stats') })
