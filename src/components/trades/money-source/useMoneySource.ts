import { computed, shallowRef, watch } from 'vue'
import { useAnswer } from '@/composables/useAnswer'
import type { Asset } from '@/records/assets'
import { getCashAccounts, getCashLink, getCashSettings } from '@/records/cash'
import { proposedSource, unsetSource, type MoneySource } from '@/services/trades/moneySource'
import { getAssetDisplayCurrency } from '@/services/assets/holdingMoney'

/**
 * The money source of one form, for `MoneySourceField`: what the user chose, else what is proposed for the holding.
 * Ask with nothing until the holding is known. One that is only being added has no id, and gets a proposal for its first
 * buy alone: as it stands already, nobody pays for it now.
 */
export function useMoneySource(
  holding: () => Partial<Asset> | undefined,
  { offersCash = true, isFirstBuy = (): boolean => false } = {},
) {
  const chosen = shallowRef<MoneySource>(unsetSource)
  const currency = computed(() => holding() && getAssetDisplayCurrency(holding()))
  const wantsCash = () => offersCash && currency.value !== undefined
  const accounts = useAnswer(
    'cash accounts',
    () =>
      wantsCash()
        ? { ensure: Boolean(holding()?.id), include_disabled: false, currency: currency.value }
        : undefined,
    getCashAccounts,
  )
  const settings = useAnswer('cash settings', () => (wantsCash() ? {} : undefined), getCashSettings)

  const link = useAnswer(
    'cash link',
    () => (wantsCash() && holding()?.id ? { id: holding()!.id! } : undefined),
    getCashLink,
  )

  /** The one that the pickers offer. */
  const cashAccount = computed(
    () => accounts.data.value?.find((each) => each.enabled && each.currency === currency.value) ?? null,
  )
  const proposal = computed(() =>
    proposedSource(
      holding() ?? {},
      cashAccount.value,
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
