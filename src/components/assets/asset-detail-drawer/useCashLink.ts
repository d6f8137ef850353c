import { computed, shallowRef } from 'vue'
import { setDividendPreference, type Asset } from '@/api/assets'
import { getCashLink, setCashLink, type AssetCashLink } from '@/api/cash'
import { useCashAccount } from '@/components/trades/money-source/useCashAccount'
import { useDesensitize } from '@/composables/useDesensitize'
import type { MutationContext } from '@/composables/useMutation'
import { useQuery } from '@/composables/useQuery'
import { getAssetDisplayCurrency } from '@/services/assets/holdingMoney'
import { getAssetAliasOrName } from '@/services/assets/holdingNames'
import { storedSource, type MoneySource } from '@/services/trades/moneySource'
import { call } from '@/utils/call'
import type { ShownHolding } from './useShownHolding'

const silent = { errorDisplay: 'silent' } as const

type Link = Pick<AssetCashLink, 'mode' | 'linked_asset_name'>

/** Which cash account or asset pays for the holding's purchases and receives its proceeds. */
export function useCashLink({ item, save }: ShownHolding) {
  const listed = computed(() => (item.value?.system_asset_id ? item.value : undefined))
  const query = useQuery(getCashLink, () => listed.value && { id: listed.value.id })
  const { cashAccount } = useCashAccount(() => listed.value && getAssetDisplayCurrency(listed.value))

  /** The user's choice until the backend has stored it. */
  const chosen = shallowRef<Link & { id: string }>()
  const link = computed<(Link & Partial<AssetCashLink>) | undefined>(() => {
    const ownChoice = chosen.value?.id === item.value?.id ? chosen.value : undefined
    const { linked_asset_id: id, linked_asset_name: name } = item.value ?? {}
    return (
      ownChoice ?? query.data.value ?? (id ? { mode: 'asset', linked_asset_name: name ?? '' } : undefined)
    )
  })
  const isUnread = computed(() => !link.value && query.problem.value !== '')

  const { maskName } = useDesensitize()
  const text = computed(() => {
    if (isUnread.value) return '未能读取，点击重试'
    if (!link.value) return '--'
    const { mode, linked_asset_name: linked, global_active: isOn, global_link_mode: global } = link.value
    if (mode === 'cash') return '现金账户'
    if (mode === 'none') return '未关联'
    if (mode === 'asset' && linked) return maskName(linked)
    return mode === 'inherit' && isOn && global === 'auto' ? '现金账户（自动）' : '未设置（可选）'
  })
  const isHint = computed(() => !link.value || link.value.mode === 'inherit')

  async function change(
    wanted: Link & Pick<Asset, 'linked_asset_id'>,
    send: (id: string, context: MutationContext) => Promise<unknown>,
    done: string,
  ): Promise<void> {
    const id = item.value?.id
    if (!id) return
    const { linked_asset_id, ...own } = wanted
    const choice = { ...own, id }
    chosen.value = choice
    await save({
      change: { linked_asset_id, linked_asset_name: own.linked_asset_name || null },
      send,
      done,
      icon: 'none',
      onSuccess: () => item.value?.id === id && query.change((current) => ({ ...current, ...own })),
    })
    if (chosen.value === choice) chosen.value = undefined
  }

  const modes = { asset: 'none', none: 'none', cash: 'cash', unset: 'inherit' } as const
  const doneTexts = { cash: '已关联现金账户', none: '已设为未关联', inherit: '已跟随全局设置' }
  const setMode = (mode: keyof typeof doneTexts) =>
    change(
      { mode, linked_asset_name: '', linked_asset_id: null },
      (id, context) => call(setCashLink, { id, body: { mode } }, context),
      doneTexts[mode],
    )

  function linkAsset(linked: Asset) {
    const former = link.value?.mode
    return change(
      { mode: 'asset', linked_asset_name: getAssetAliasOrName(linked), linked_asset_id: linked.id },
      async (id, context) => {
        // First reset the holding's cash mode, also in a retry: the reset removes any linked asset. If linking fails,
        // restore the mode.
        const formerMode = former === 'none' || former === 'cash' ? former : undefined
        if (formerMode) await call(setCashLink, { id, body: { mode: 'inherit' } }, silent)
        try {
          await call(setDividendPreference, { id, body: { linked_asset_id: linked.id } }, context)
        } catch (failure) {
          if (formerMode) await call(setCashLink, { id, body: { mode: formerMode } }, silent).catch(() => {})
          throw failure
        }
      },
      '已设置关联货币资产',
    )
  }

  return {
    text,
    isHint,
    isUnread,
    source: computed<MoneySource>(() =>
      link.value?.mode === 'cash'
        ? { kind: 'cash', id: cashAccount.value?.id ?? '' }
        : storedSource(item.value ?? {}),
    ),
    cashAccount,
    /**
     * Whether to offer the global setting: only if the holding has a setting of its own, and the global setting links
     * cash accounts.
     */
    canFollow: computed(() => {
      const { mode = 'inherit', global_active, global_link_mode } = link.value ?? {}
      return mode !== 'inherit' && global_active === true && global_link_mode === 'auto'
    }),
    choose: (source: MoneySource, linked?: Asset) =>
      linked ? linkAsset(linked) : setMode(modes[source.kind]),
    reload: query.reload,
  }
}

export type CashLink = ReturnType<typeof useCashLink>
