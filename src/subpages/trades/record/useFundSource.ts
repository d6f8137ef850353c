import { shallowRef, watch } from 'vue'
import { markCashIntro } from '@/api/cash'
import { showActionSheet } from '@/platform/dialogs'
import { navigateTo } from '@/platform/pages'
import { getAssetDisplayCurrency } from '@/services/assets/holdingMoney'
import type { MoneySource } from '@/services/trades/moneySource'
import { movedMoney, type RecordForm } from '@/services/trades/recordForm'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'
import { getAmountBucket, getCurrencySymbol } from '@/utils/currency'
import { formatAmount } from '@/utils/format'
import type { RecordFormState } from './useRecordForm'

const negativeChoices = [
  { choice: 'set_initial_balance', text: '先设置期初余额' },
  { choice: 'record_anyway', text: '仍然记入（余额会变负）' },
  { choice: 'skip_cash_link', text: '本次不关联现金账户' },
] as const

/** How the transaction changes the cash account, with a question before the balance becomes negative. */
export function useFundSource({ form, money }: Pick<RecordFormState, 'form' | 'money'>) {
  const { cashAccount, settings } = money

  function cashHint(trade: RecordForm): string {
    const { value: account } = cashAccount
    const moved = movedMoney(trade)
    if (trade.source.kind !== 'cash' || !account || moved <= 0) return ''
    const after = Number(account.balance) + (trade.type === 'buy' ? -moved : moved)
    const symbol = getCurrencySymbol(account.currency)
    const warning = after < 0 && Number(account.balance) >= 0 ? '（将变负）' : ''
    return `余额 ${symbol}${formatAmount(account.balance)} → ${symbol}${formatAmount(after)}${warning}`
  }

  function track(selected: MoneySource['kind'], action = 'select') {
    if (selected === 'asset') return
    analytics.track('cash_fund_source_select', {
      selected,
      action,
      from_default: action === 'prefill',
      link_mode: settings.value?.link_mode ?? 'manual',
      transaction_type: form.value.type,
      currency: getAssetDisplayCurrency(form.value.asset),
      was_negative: Number(cashAccount.value?.balance ?? 0) < 0,
    })
  }
  watch(
    () => money.isProposed.value && form.value.source.kind === 'cash' && form.value.type,
    (proposedFor) => proposedFor && track('cash', 'prefill'),
    { immediate: true },
  )

  const isAnswered = shallowRef(false)

  /**
   * Asks how to continue if a purchase makes the balance negative, e.g. because the opening balance is missing. The
   * user only answers this once. Undefined if they cancel or first set the opening balance.
   */
  async function askAboutNegativeBalance(trade: RecordForm): Promise<'go-on' | 'without-cash' | undefined> {
    const { value: account } = cashAccount
    const amount = movedMoney(trade)
    const isBeyond =
      trade.type === 'buy' && trade.source.kind === 'cash' && account && amount > Number(account.balance)
    if (!isBeyond || isAnswered.value || settings.value?.negative_prompt_shown_at) return 'go-on'
    const buckets = { buy_amount_bucket: getAmountBucket(amount) }
    analytics.track('cash_negative_prompt_view', {
      ...buckets,
      balance_bucket: getAmountBucket(account.balance),
      link_mode: settings.value?.link_mode ?? 'manual',
    })
    const texts = negativeChoices.map((option) => option.text)
    const chosen = negativeChoices[await showActionSheet(texts, '这笔买入超过了现金账户的余额')]
    analytics.track('cash_negative_prompt_choice', { ...buckets, choice: chosen?.choice ?? 'dismiss' })
    if (!chosen) return undefined
    isAnswered.value = true
    // Ignore a failure: the question then appears once more.
    call(markCashIntro, { body: { field: 'negative_prompt_shown_at' } }, { errorDisplay: 'silent' }).catch(
      () => {},
    )
    if (chosen.choice === 'set_initial_balance') {
      void navigateTo('/subpages/cash/account', { currency: account.currency })
    }
    if (chosen.choice === 'skip_cash_link') return 'without-cash'
    return chosen.choice === 'record_anyway' ? 'go-on' : undefined
  }

  return { cashHint, track, askAboutNegativeBalance }
}

export type FundSource = ReturnType<typeof useFundSource>
