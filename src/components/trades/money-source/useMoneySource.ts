import { computed, shallowRef, watch } from 'vue'
import type { Asset } from '@/api/assets'
import { getCashLink, getCashSettings } from '@/api/cash'
import { useQuery } from '@/composables/useQuery'
import { getAssetDisplayCurrency } from '@/services/assets/holdingMoney'
import { proposedSource, unsetSource, type MoneySource } from '@/services/trades/moneySource'
import { useCashAccount } from './useCashAccount'

/**
 * The payment account in a form, for `MoneySourceField`: the user's choice, or else the default of the holding.
 * `holding` returns undefined until it is loaded. A new asset has no id yet. It only gets a default account for its
 * first purchase: an existing position was paid for earlier.
 */
export function useMoneySource(
  holding: () => Partial<Asset> | undefined,
  {
    offersCash = true,
    isFirstBuy = (): boolean => false,
    /** Also suggests a cash account that doesn't exist yet. The form then creates it when saving. */
    opensAccount = false,
  } = {},
) {
  const chosen = shallowRef<MoneySource>(unsetSource)
  const currency = computed(() => holding() && getAssetDisplayCurrency(holding()))
  const needsCashAccount = () => offersCash && currency.value !== undefined
  const { accounts, cashAccount: offered } = useCashAccount(() =>
    needsCashAccount() ? currency.value : undefined,
  )
  const settings = useQuery(getCashSettings, () => (needsCashAccount() ? {} : undefined))

  const link = useQuery(getCashLink, () =>
    needsCashAccount() && holding()?.id ? { id: holding()!.id! } : undefined,
  )

  /**
   * For a new asset, only offer an existing cash account: choosing one mustn't create it before the asset is saved.
   */
  const cashAccount = computed(() => (offered.value?.id || holding()?.id ? offered.value : null))
  const proposal = computed(() =>
    proposedSource(
      holding() ?? {},
      cashAccount.value?.id || opensAccount ? cashAccount.value : null,
      settings.data.value,
      link.data.value?.mode,
      isFirstBuy(),
    ),
  )
  const source = computed({
    get: () => (chosen.value.kind === 'unset' ? proposal.value : chosen.value),
    set: (choice) => (chosen.value = choice),
  })
  const restoreDefault = () => void (chosen.value = unsetSource)
  // An account in another currency can't pay for the holding.
  watch(currency, restoreDefault, { flush: 'sync' })

  return {
    source,
    cashAccount,
    settings: settings.data,
    isProposed: computed(() => chosen.value.kind === 'unset'),
    restoreDefault,
    settled: () => Promise.all([accounts.settled(), settings.settled(), link.settled()]),
  }
}
