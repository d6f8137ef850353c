/*
 * Works out where a trade's money comes from or goes to and keeps the answer in the form.
 * loadCashContext fetches the cash settings and accounts, after which prefillFundSource can
 * propose a source; the handlers for the user's own choice overwrite it. In form.linkedAssetId and
 * form.cashAccountId, null means undecided, and a proposal is made only while both are null.
 * confirmNegativeBalance is a gate to pass before a write and may still drop the cash account.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { showActionSheet, showToast } from '@/platform/dialogs'
import { navigateTo } from '@/platform/pages'
import type { CashAccount } from '@/records/cash'
import { isReinvestment, movedMoney, type RecordForm } from '@/services/trades/recordForm'
import { getCashAccounts } from '@/services/assets/holdings'
import {
  fetchCashSettings,
  markNegativePromptShown,
  updateDividendPreference,
} from '@/services/trades/trades'
import { analytics } from '@/utils/analytics'
import { getAmountBucket, getAssetDisplayCurrency, getCurrencySymbol } from '@/utils/currency'
import { formatAmount } from '@/utils/format'
import { serverReason } from '@/utils/toast'

/**
 * The order matters only within this list: the index that the action sheet gives back picks the
 * entry from it.
 */
const negativeChoices = [
  { choice: 'set_initial_balance', text: '先设置期初余额' },
  { choice: 'record_anyway', text: '仍然记入（余额会变负）' },
  { choice: 'skip_cash_link', text: '本次不关联现金账户' },
] as const

/** Where the money of a trade comes from or goes to: another holding, a cash account, or nowhere told. */
export function useFundSource(form: RecordForm) {
  const currency = computed(() => getAssetDisplayCurrency(form.asset))
  const accounts = shallowRef<CashAccount[]>([])
  const linkMode = ref<'auto' | 'manual'>('manual')
  const excludedAssetIds = shallowRef<string[]>([])
  const negativePromptAnswered = ref(false)

  /** The account that the pickers offer. */
  const cashAccount = computed(
    () => accounts.value.find((account) => account.enabled && account.currency === currency.value) ?? null,
  )
  const cashSelected = computed(() => Boolean(form.cashAccountId))

  // With a balance of 500 and 620 moved, a buy leaves -120, and any other type leaves 1120.
  // Without an account the sum starts from 0.
  const balanceAfter = computed(() => {
    const moved = movedMoney(form)
    return Number(cashAccount.value?.balance ?? 0) + (form.type === 'buy' ? -moved : moved)
  })
  const cashBalanceHint = computed(() => {
    if (!cashSelected.value || !cashAccount.value || movedMoney(form) <= 0) return ''
    const symbol = getCurrencySymbol(cashAccount.value.currency)
    const warning = balanceAfter.value < 0 ? '（将变负）' : ''
    return `余额 ${symbol}${formatAmount(cashAccount.value.balance)} → ${symbol}${formatAmount(balanceAfter.value)}${warning}`
  })

  const cashContext = useLatest()
  async function loadCashContext() {
    try {
      // An answer overtaken by a newer question comes back as stale and is dropped, so settings
      // and accounts change together from one request.
      const context = await cashContext.ask(() =>
        Promise.all([
          fetchCashSettings(),
          getCashAccounts({ ensure: true, include_disabled: false, currency: currency.value }),
        ]),
      )
      if (context === stale) return
      const [settings, list] = context
      linkMode.value = settings.link_mode ?? 'manual'
      excludedAssetIds.value = settings.excluded_asset_ids ?? []
      // An answer given on this page holds even if the settings don't show it yet, so the prompt
      // isn't repeated.
      negativePromptAnswered.value ||= Boolean(settings.negative_prompt_shown_at)
      // The accounts may come as a bare list or wrapped in data; if there is neither, the list is
      // empty.
      accounts.value = Array.isArray(list) ? list : (list?.data ?? [])
    } catch (error) {
      console.warn('加载现金账户失败:', error)
    }
  }

  function track(selected: 'cash' | 'none', action = 'select') {
    analytics.track('cash_fund_source_select', {
      selected,
      action,
      from_default: action === 'prefill',
      link_mode: linkMode.value,
      transaction_type: form.type,
      currency: currency.value,
      was_negative: Number(cashAccount.value?.balance ?? 0) < 0,
    })
  }

  /** Proposes a source, unless the user has chosen one, or chosen to name none. */
  function prefillFundSource() {
    const { asset } = form
    if (!asset.id || form.linkedAssetId !== null || form.cashAccountId !== null || isReinvestment(form))
      return
    // The holding's own default link wins over the cash account and applies in manual mode too.
    if (asset.linked_asset_id) {
      form.linkedAssetId = asset.linked_asset_id
      return
    }
    if (linkMode.value !== 'auto' || excludedAssetIds.value.includes(asset.id) || !cashAccount.value) return
    form.cashAccountId = cashAccount.value.id
    track('cash', 'prefill')
  }

  // Null, unlike the values that onSelectNoFundSource writes, opens both fields to
  // prefillFundSource again.
  function clearFundSource() {
    form.linkedAssetId = null
    form.cashAccountId = null
  }

  // Picking a holding gives up the cash account. The sync flush does this within the assignment,
  // so no later statement finds both chosen.
  watch(
    () => form.linkedAssetId,
    (id) => id && (form.cashAccountId = ''),
    { flush: 'sync' },
  )

  function onSelectCashAccount() {
    track('cash')
    form.linkedAssetId = ''
    // Without an enabled account in this currency the field goes back to undecided.
    form.cashAccountId = cashAccount.value?.id ?? null
  }

  function onSelectNoFundSource() {
    track('none')
    form.linkedAssetId = ''
    form.cashAccountId = ''
  }

  function onClearCashAccount() {
    track('none', 'clear')
    // Keeps a holding that was picked, and settles the field only when it is still null.
    form.linkedAssetId ??= ''
    form.cashAccountId = ''
  }

  async function saveDefault(linkedAssetId: string | null, done: string, failed: string) {
    const { asset } = form
    if (!asset.id) return
    try {
      // The service goes first; if it refuses, the holding keeps its old link and the toast gives
      // the reason.
      await updateDividendPreference(asset.id, { linked_asset_id: linkedAssetId })
      asset.linked_asset_id = linkedAssetId
      if (!linkedAssetId) asset.linked_asset_name = ''
      showToast({ title: done, icon: linkedAssetId ? 'none' : 'success' })
    } catch (error) {
      showToast({ title: serverReason(error) || failed })
    }
  }

  const setDefaultLinkedAsset = (id: string | null) =>
    id ? saveDefault(id, '已设为默认关联货币资产', '设置失败') : Promise.resolve()
  const clearDefaultLinkedAsset = () => saveDefault(null, '已清除默认关联', '清除失败')

  /** Asked once: a buy beyond the balance can mean that the account's opening balance is missing. */
  async function confirmNegativeBalance(): Promise<boolean> {
    const account = cashAccount.value
    const amount = movedMoney(form)
    // Spending exactly the balance passes: with 500 in the account, a buy of 500 goes through and
    // one of 620 asks.
    const isBeyond = form.type === 'buy' && cashSelected.value && account && amount > Number(account.balance)
    if (!isBeyond || negativePromptAnswered.value) return true
    const buckets = { buy_amount_bucket: getAmountBucket(amount) }
    analytics.track('cash_negative_prompt_view', {
      ...buckets,
      balance_bucket: getAmountBucket(account.balance),
      link_mode: linkMode.value,
    })
    const answer =
      negativeChoices[
        await await showActionSheet(
          negativeChoices.map((option) => option.text),
          '这笔买入超过了现金账户的余额',
        )
      ]
    analytics.track('cash_negative_prompt_choice', { ...buckets, choice: answer?.choice ?? 'dismiss' })
    // A dismissed sheet stops the write without marking the prompt as answered, so the next
    // attempt asks again.
    if (!answer) return false
    negativePromptAnswered.value = true
    markNegativePromptShown()
    if (answer.choice === 'set_initial_balance') {
      void navigateTo('/subpages/cash/account')
      return false
    }
    // The submission builds its payload after this gate, so an account dropped here is left out of
    // the transaction too.
    if (answer.choice === 'skip_cash_link') form.cashAccountId = ''
    return true
  }

  return {
    currency,
    cashAccount,
    cashSelected,
    cashBalanceHint,
    loadCashContext,
    prefillFundSource,
    clearFundSource,
    onSelectCashAccount,
    onSelectNoFundSource,
    onClearCashAccount,
    setDefaultLinkedAsset,
    clearDefaultLinkedAsset,
    confirmNegativeBalance,
  }
}

export type FundSource = ReturnType<typeof useFundSource>
