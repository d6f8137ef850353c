import { computed } from 'vue'
import { getCashAccounts, type CashAccount } from '@/api/cash'
import { useQuery } from '@/composables/useQuery'

/** The cash account in a currency. If there is none yet, returns one without an id: choosing it creates it. */
export function useCashAccount(currency: () => string | undefined) {
  const accounts = useQuery(getCashAccounts, () => {
    const wantedCurrency = currency()
    return wantedCurrency === undefined ? undefined : { include_disabled: true, currency: wantedCurrency }
  })
  const cashAccount = computed<CashAccount | null>(() => {
    const wantedCurrency = currency()
    if (!accounts.data.value || !wantedCurrency) return null
    const account = accounts.data.value.find((each) => each.currency === wantedCurrency)
    if (account) return account.enabled ? account : null
    return { id: '', currency: wantedCurrency, enabled: true, balance: 0 }
  })
  return { accounts, cashAccount }
}
