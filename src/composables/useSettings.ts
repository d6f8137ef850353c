import { useAnswer } from '@/composables/useAnswer'
import { getSettings } from '@/records/account'

/** All preferences that the server keeps for the user: one answer for whoever needs one of them. */
export const useSettings = () => useAnswer(getSettings, () => ({}), { freshFor: 60_000 })
