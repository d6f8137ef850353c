import { computed, shallowRef, watch } from 'vue'
import type { Asset } from '@/api/assets'
import { getCashLink, getCashSettings } from '@/api/cash'
import { useQuery } from '@/composables/useQuery'
import { getAssetDisplayCurrency } from '@/services/assets/holdingMoney'
import { proposedSource, unsetSource, type MoneySource } from '@/services/trades/moneySource'
import { useCashAccount } from './useCashAccount'

/**
 * The money source of one form, for `MoneySourceField`: what the user chose, else what is proposed for the holding.
 * Ask with nothing until the holding is known. One that is only being added has no id, and gets a proposal for its first
 * buy alone: as it stands already, nobody pays for it now.
 */
export function useMoneySource(
  holding: () => Partial<Asset> | undefined,
  {
    offersCash = true,
    isFirstBuy = (): boolean => false,
    /** The form opens the account that it proposes once it is saved. */
    opensAccount = false,
  } = {},
) {
  const chosen = shallowRef<MoneySource>(unsetSource)
  const currency = computed(() => holding() && getAssetDisplayCurrency(holding()))
  const wantsCash = () => offersCash && currency.value !== undefined
  const { accounts, cashAccount: offered } = useCashAccount(() => (wantsCash() ? currency.value : undefined))
  const settings = useQuery(getCashSettings, () => (wantsCash() ? {} : undefined))

  const link = useQuery(getCashLink, () =>
    wantsCash() && holding()?.id ? { id: holding()!.id! } : undefined,
  )

  /** Who is only adding a holding opens no account with a tap. */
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
  /** Back to what is proposed. */
  const forget = () => void (chosen.value = unsetSource)
  // Money of another currency can't pay for the holding.
  watch(currency, forget, { flush: 'sync' })

  return {
    source,
    cashAccount,
    settings: settings.data,
    isProposed: computed(() => chosen.value.kind === 'unset'),
    forget,
    settled: () => Promise.all([accounts.settled(), settings.settled(), link.settled()]),
  }
}
