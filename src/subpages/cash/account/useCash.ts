import { getCashAccounts, getCashSettings, type CashAccount, type CashSettings } from '@/api/cash'
import { useQuery } from '@/composables/useQuery'
import { call } from '@/utils/call'
import { devicePersister } from '@/utils/devicePersister'

interface Cash {
  settings: CashSettings
  accounts: CashAccount[]
}

/** The user's cash accounts. Shows the stored copy until the response arrives. */
export const useCash = () =>
  useQuery<object, Cash>(
    async (_question, display) => {
      const [settings, accounts] = await Promise.all([
        call(getCashSettings, {}, display),
        call(getCashAccounts, { ensure: true, include_disabled: true }, display),
      ])
      return { settings, accounts }
    },
    () => ({}),
    { name: 'cash', about: getCashAccounts, persister: devicePersister('cash') },
  )
