import { computed, ref, shallowRef, watch, type ShallowRef } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { showToast } from '@/platform/dialogs'
import type { AssetCashLink, CashAccount } from '@/records/cash'
import type { AssetDrawerItem } from '@/services/assetDrawer'
import { getCashAccounts, updateAssetCashLink, type CashLinkMode } from '@/services/holdings'
import { updateDividendPreference } from '@/services/trades'
import { getOriginalCurrency } from '@/utils/currency'
import { request } from '@/utils/request'
import { serverReason } from '@/utils/toast'

type Answer<T> = T & { data?: T }

/** How the trades of the shown holding move money. */
export function useCashLink(
  item: Readonly<ShallowRef<AssetDrawerItem | undefined>>,
  apply: (id: string, change: Partial<AssetDrawerItem>) => void,
) {
  const mode = ref<AssetCashLink['mode']>('inherit')
  const linkedName = ref('')
  const isAutomatic = ref(false)
  const cashAccount = shallowRef<CashAccount | null>(null)
  const newest = useLatest()
  const saving = ref(false)

  const path = (id: string) => `/cash/assets/${encodeURIComponent(id)}/link`

  async function load(id: string): Promise<void> {
    try {
      const answer = await newest.ask(() =>
        request<Answer<AssetCashLink>>({ url: path(id), errorDisplay: 'silent' }),
      )
      if (answer === stale) return
      const link = answer?.data ?? answer
      mode.value = link?.mode ?? 'inherit'
      linkedName.value = link?.linked_asset_name ?? ''
      isAutomatic.value = link?.global_active === true && link.global_link_mode === 'auto'
    } catch {
      mode.value = 'inherit'
      isAutomatic.value = false
    }
  }

  async function loadAccount(id: string, currency: string): Promise<void> {
    const answer = await getCashAccounts({ include_disabled: false, currency }).catch(() => [])
    if (item.value?.id !== id) return
    const accounts = Array.isArray(answer) ? answer : (answer?.data ?? [])
    cashAccount.value = accounts.find((account) => account.enabled && account.currency === currency) ?? null
  }

  watch(
    () => item.value?.id,
    (id) => {
      cashAccount.value = null
      if (!id || !item.value) return
      void load(id)
      void loadAccount(id, getOriginalCurrency(item.value))
    },
  )

  const text = computed(() => {
    if (mode.value === 'cash') return '现金账户'
    if (mode.value === 'none') return '未关联'
    if (mode.value === 'asset') return linkedName.value || item.value?.linked_asset_name || '未设置（可选）'
    return isAutomatic.value ? '现金账户（自动）' : '未设置（可选）'
  })
  const isHint = computed(() => mode.value === 'inherit')

  /** One choice at a time; after a failure the drawer shows what is really stored. */
  async function change(
    write: (id: string) => Promise<Partial<AssetDrawerItem>>,
    done: string,
  ): Promise<void> {
    const id = item.value?.id
    if (!id || saving.value) return
    saving.value = true
    try {
      apply(id, await write(id))
      showToast({ title: done })
    } catch (error) {
      showToast({ title: serverReason(error) || '更新失败' })
      if (item.value?.id === id) await load(id)
    } finally {
      saving.value = false
    }
  }

  async function writeMode(id: string, wanted: CashLinkMode): Promise<void> {
    const answer = (await updateAssetCashLink(id, wanted)) as Answer<Partial<AssetCashLink>> | null
    const link = answer?.data ?? answer
    if (item.value?.id !== id) return
    mode.value = link?.mode ?? wanted
    linkedName.value = link?.linked_asset_name ?? ''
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
        if (item.value?.id === id) {
          mode.value = 'asset'
          linkedName.value = answer?.linked_asset_name ?? ''
        }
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
