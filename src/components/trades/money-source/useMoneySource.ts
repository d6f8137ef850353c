import { computed, shallowRef, watch } from 'vue'
import { useAnswer } from '@/composables/useAnswer'
import type { Asset } from '@/records/assets'
import { getCashAccounts, getCashLink, getCashSettings, type CashAccount } from '@/records/cash'
import { proposedSource, unsetSource, type MoneySource } from '@/services/trades/moneySource'
import { getAssetDisplayCurrency } from '@/services/assets/holdingMoney'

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
  const accounts = useAnswer(getCashAccounts, () =>
    wantsCash() ? { include_disabled: true, currency: currency.value } : undefined,
  )
  const settings = useAnswer(getCashSettings, () => (wantsCash() ? {} : undefined))

  const link = useAnswer(getCashLink, () =>
    wantsCash() && holding()?.id ? { id: holding()!.id! } : undefined,
  )

  const known = computed(() => accounts.data.value?.find((each) => each.currency === currency.value))
  /** The one that the pickers offer. Where there is none yet, choosing it opens it. */
  const cashAccount = computed<CashAccount | null>(() => {
    if (known.value) return known.value.enabled ? known.value : null
    const isMissing = accounts.data.value && currency.value && holding()?.id
    return isMissing ? { id: '', currency: currency.value!, enabled: true, balance: 0 } : null
  })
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
