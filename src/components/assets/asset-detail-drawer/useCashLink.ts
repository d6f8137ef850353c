import { computed, shallowRef, watch } from 'vue'
import { useDesensitize } from '@/composables/useDesensitize'
import { stale, useLatest } from '@/composables/useLatest'
import type { AssetCashLink, CashAccount } from '@/records/cash'
import type { AssetDrawerItem } from '@/services/assets/assetDrawer'
import { getCashAccounts, updateAssetCashLink, type CashLinkMode } from '@/services/assets/holdings'
import { updateDividendPreference } from '@/services/trades/trades'
import { getAssetDisplayCurrency } from '@/utils/currency'
import { request } from '@/utils/request'
import type { ShownHolding } from './useShownHolding'

type Answer<T> = T & { data?: T }

/** How the trades of the shown holding move money. */
export function useCashLink({ item, save }: ShownHolding) {
  /** What the service says of the shown holding; until then its record tells as much as it knows. */
  const link = shallowRef<Partial<AssetCashLink>>()
  const cashAccount = shallowRef<CashAccount | null>(null)
  const newest = useLatest()
  const newestAccount = useLatest()

  async function load(id: string): Promise<void> {
    try {
      const answer = await newest.ask(() =>
        request<Answer<AssetCashLink>>({
          url: `/cash/assets/${encodeURIComponent(id)}/link`,
          errorDisplay: 'silent',
        }),
      )
      if (answer !== stale) link.value = answer?.data ?? answer
    } catch {
      link.value = undefined
    }
  }

  async function loadAccount(currency: string): Promise<void> {
    const answer = await newestAccount.ask(() =>
      getCashAccounts({ include_disabled: false, currency }).catch(() => []),
    )
    if (answer === stale) return
    const accounts = Array.isArray(answer) ? answer : (answer?.data ?? [])
    cashAccount.value = accounts.find((account) => account.enabled && account.currency === currency) ?? null
  }

  watch(
    () => item.value?.id,
    (id) => {
      link.value = undefined
      cashAccount.value = null
      if (!id) return
      void load(id)
      void loadAccount(getAssetDisplayCurrency(item.value))
    },
  )

  const mode = computed(() => link.value?.mode ?? (item.value?.linked_asset_id ? 'asset' : 'inherit'))
  const isAutomatic = computed(
    () => link.value?.global_active === true && link.value.global_link_mode === 'auto',
  )
  const { maskName } = useDesensitize()
  const text = computed(() => {
    const linked = link.value?.linked_asset_name || item.value?.linked_asset_name
    if (mode.value === 'cash') return '现金账户'
    if (mode.value === 'none') return '未关联'
    if (mode.value === 'asset' && linked) return maskName(linked)
    return mode.value === 'inherit' && isAutomatic.value ? '现金账户（自动）' : '未设置（可选）'
  })
  const isHint = computed(() => mode.value === 'inherit')

  /** What was just written is newer than any answer on its way. */
  function take(id: string, change: Partial<AssetCashLink>) {
    if (item.value?.id !== id) return
    newest.forget()
    link.value = { ...link.value, ...change }
  }

  /** After a failure the drawer shows what is really stored. */
  async function change(write: (id: string) => Promise<Partial<AssetDrawerItem>>, done: string) {
    const id = item.value?.id
    if (!id) return
    const saved = await save(write, { done, icon: 'none' })
    if (!saved && item.value?.id === id) await load(id)
  }

  async function writeMode(id: string, wanted: CashLinkMode): Promise<void> {
    const answer = (await updateAssetCashLink(id, wanted)) as Answer<Partial<AssetCashLink>> | null
    const stored = answer?.data ?? answer
    take(id, { mode: wanted, linked_asset_name: '', ...stored })
  }

  const setMode = (wanted: 'cash' | 'none') =>
    change(
      async (id) => {
        await writeMode(id, wanted)
        return { linked_asset_id: null, linked_asset_name: null }
      },
      wanted === 'cash' ? '已关联现金账户' : '已设为未关联',
    )

  const linkAsset = (linkedAssetId: string) =>
    change(async (id) => {
      const former = mode.value
      // A cash mode of its own goes first; it comes back when the holding can't be linked.
      const hadOwnMode = former === 'none' || former === 'cash'
      if (hadOwnMode) await writeMode(id, 'inherit')
      try {
        const answer = (await updateDividendPreference(id, { linked_asset_id: linkedAssetId })) as Pick<
          AssetDrawerItem,
          'linked_asset_id' | 'linked_asset_name'
        > | null
        take(id, { mode: 'asset', linked_asset_name: answer?.linked_asset_name ?? '' })
        return {
          linked_asset_id: answer?.linked_asset_id ?? linkedAssetId,
          linked_asset_name: answer?.linked_asset_name ?? null,
        }
      } catch (error) {
        if (hadOwnMode) await writeMode(id, former).catch(() => {})
        throw error
      }
    }, '已设置关联货币资产')

  return { mode, text, isHint, cashAccount, setMode, linkAsset }
}

export type CashLink = ReturnType<typeof useCashLink>
