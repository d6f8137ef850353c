import { useAnswer } from '@/composables/useAnswer'
import { getCashAccounts, getCashSettings, type CashAccount, type CashSettings } from '@/records/cash'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { readSwrCache, writeSwrCache } from '@/utils/swrCache'

interface Cash {
  settings: CashSettings
  accounts: CashAccount[]
}

const copyKey = 'cash_account_cache'
const isCash = (data: unknown): data is Cash => Array.isArray((data as Partial<Cash>).accounts)

/** The user's cash accounts, first as this device remembers them. */
export function useCash() {
  const user = useUserStore()
  return useAnswer<object, Cash>(
    'cash',
    () => ({}),
    async (_question, display) => {
      const [settings, accounts] = await Promise.all([
        call(getCashSettings, {}, display),
        call(getCashAccounts, { ensure: true, include_disabled: true }, display),
      ])
      return { settings, accounts }
    },
    {
      about: getCashAccounts,
      copy: {
        read() {
          const copy = readSwrCache<Cash>(copyKey, user.userInfo)
          return copy && isCash(copy.data) ? copy : undefined
        },
        keep: (_question, data) => writeSwrCache(copyKey, user.userInfo, data),
      },
    },
  )
}
