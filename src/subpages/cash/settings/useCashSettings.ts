import { computed, shallowRef } from 'vue'
import {
  getCashAccounts,
  getCashSettings,
  toggleCashAccount,
  updateCashSettings,
  type CashSettings,
} from '@/api/cash'
import { useMutation, type MutationContext } from '@/composables/useMutation'
import { useQuery } from '@/composables/useQuery'
import { showDialog } from '@/platform/dialogs'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'
import { invalidateQueries } from '@/utils/queryCache'
import { showSuccess } from '@/utils/toast'

export const linkModes = [
  { value: 'auto', label: '自动关联', note: '买入自动从现金账户扣款，卖出和分红自动存回' },
  { value: 'manual', label: '手动关联', note: '不自动记账，记一笔时自己选账户' },
] as const
type LinkMode = (typeof linkModes)[number]['value']

/** The settings for cash accounts, with optimistic updates. One change is saved at a time. */
export function useCashSettings() {
  const stored = useQuery(getCashSettings)
  const accountsQuery = useQuery(getCashAccounts, () => ({ include_disabled: true }))
  const changing = shallowRef<CashSettings>({})
  const settings = computed(() => stored.data.value && { ...stored.data.value, ...changing.value })
  /** The account whose switch is being saved. */
  const switching = shallowRef<{ currency: string; enabled: boolean }>()
  const accounts = accountsQuery.data
  const inUse = computed(() => (accounts.value ?? []).filter(({ enabled }) => enabled))
  const linkMode = computed<LinkMode>(() => (settings.value?.link_mode === 'auto' ? 'auto' : 'manual'))
  const { mutate, isSaving } = useMutation()

  async function save(send: (context: MutationContext) => Promise<unknown>, done: string, track: () => void) {
    const result = await mutate({ name: '这项设置', send, errorText: '保存失败，请重试', onSuccess: track })
    if (result) showSuccess(done)
  }

  async function saveSettings(changes: CashSettings, done: string, track: () => void) {
    const send = async (context: MutationContext) => {
      await call(updateCashSettings, { body: changes }, context)
      stored.change((before) => ({ ...before, ...changes }))
    }
    changing.value = changes
    await save(send, done, track)
    changing.value = {}
  }

  const includeInTotal = (include_in_total: boolean) =>
    saveSettings({ include_in_total }, include_in_total ? '已计入总资产' : '已不计入总资产', () =>
      analytics.track('cash_include_in_total_toggle', { value: include_in_total }),
    )

  async function chooseLinkMode(to: LinkMode) {
    const from = linkMode.value
    if (to === from) return
    if (to === 'manual') {
      const { confirm } = await showDialog({
        title: '改为手动关联？',
        content: '之后的买卖和分红不再自动记入现金账户。\n\n已有的流水和余额不受影响，随时可以改回自动关联。',
        confirmText: '改为手动',
        cancelText: '再想想',
      })
      if (!confirm) return
    }
    const excluded_count = settings.value?.excluded_asset_ids?.length ?? 0
    await saveSettings({ link_mode: to }, to === 'auto' ? '已开启自动关联' : '已改为手动关联', () =>
      analytics.track('cash_link_mode_change', {
        from,
        to,
        excluded_count,
        account_count: accounts.value?.length ?? 0,
      }),
    )
  }

  /** Shows or hides an account, and creates it if it doesn't exist yet. */
  async function toggle(currency: string, enabled: boolean, from_list: 'main' | 'manage') {
    const isNew = !accounts.value?.some((account) => account.currency === currency)
    const send = async (context: MutationContext) => {
      if (isNew) {
        // Refetch even after a failure: the account may have been created although the response was lost.
        const opened = await call(
          getCashAccounts,
          { ensure: true, currency, include_disabled: true },
          context,
        ).finally(() => invalidateQueries(getCashAccounts.path))
        accountsQuery.change((before) => [...before.filter((one) => one.currency !== currency), ...opened])
        return
      }
      await call(toggleCashAccount, { currency, body: { enabled } }, context)
      accountsQuery.change((before) =>
        before.map((one) => (one.currency === currency ? { ...one, enabled } : one)),
      )
    }
    const others = inUse.value.filter((account) => account.currency !== currency).length
    const more = from_list === 'main' ? { enabled_count_after: others } : { is_new_account: isNew }
    switching.value = { currency, enabled }
    await save(send, enabled ? '已开启' : from_list === 'main' ? '已停用' : '已关闭', () =>
      analytics.track('cash_currency_toggle', { currency, enabled, from_list, ...more }),
    )
    switching.value = undefined
  }

  /** Whether the account is shown. While its switch is being saved, the new state counts. */
  const isShown = (currency: string) =>
    switching.value?.currency === currency
      ? switching.value.enabled
      : inUse.value.some((account) => account.currency === currency)

  return {
    stored,
    accountsQuery,
    settings,
    accounts,
    inUse,
    linkMode,
    isBusy: isSaving,
    includeInTotal,
    chooseLinkMode,
    toggle,
    isShown,
  }
}
