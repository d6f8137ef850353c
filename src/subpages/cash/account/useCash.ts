import { useAnswer } from '@/composables/useAnswer'
import { getCashAccounts, getCashSettings, type CashAccount, type CashSettings } from '@/records/cash'
import { call } from '@/utils/call'
import { lastAnswer } from '@/utils/lastAnswer'

interface Cash {
  settings: CashSettings
  accounts: CashAccount[]
}

/** The user's cash accounts, first as this device remembers them. */
export const useCash = () =>
  useAnswer<object, Cash>(
    async (_question, display) => {
      const [settings, accounts] = await Promise.all([
        call(getCashSettings, {}, display),
        call(getCashAccounts, { ensure: true, include_disabled: true }, display),
      ])
      return { settings, accounts }
    },
    () => ({}),
    { name: 'cash', about: getCashAccounts, copy: lastAnswer('cash') },
  )
