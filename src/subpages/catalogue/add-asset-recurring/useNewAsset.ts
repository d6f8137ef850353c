import { computed, shallowRef } from 'vue'
import { createAsset, deleteAsset, refreshAssetPrice, type Asset } from '@/api/assets'
import type { SnapshotPayload } from '@/api/catalogue'
import type { AssetType } from '@/api/market'
import { createPortfolio, deletePortfolio, getPortfolios } from '@/api/portfolios'
import { useDesensitize } from '@/composables/useDesensitize'
import { useMutation } from '@/composables/useMutation'
import { useQuery } from '@/composables/useQuery'
import { showToast } from '@/platform/dialogs'
import { call } from '@/utils/call'

/** A catalogue asset that is only added when its plan is saved. */
export function useNewAsset(query: Record<string, string | undefined>) {
  const isNew = query.mode !== 'existing'
  const portfolios = useQuery(getPortfolios, () => (isNew ? {} : undefined))
  const portfolioId = shallowRef(query.portfolioId ?? '')
  const portfolio = computed(() => {
    const { value: loaded = [] } = portfolios.data
    return loaded.find(({ id }) => id === portfolioId.value) ?? loaded[0]
  })
  const { maskName } = useDesensitize()
  const choices = computed(() => [
    ...(portfolios.data.value ?? []).map(({ id, name }) => ({ value: id, label: maskName(name) })),
    { value: '', label: '新建组合' },
  ])

  /** The added holding. It remains if its plan couldn't be saved, so that a retry doesn't add another one. */
  const made = shallowRef<Asset>()
  /** Whether the holding was added. Its portfolio then can't be changed any more. */
  const isMade = computed(() => made.value !== undefined)
  const asset = computed<Partial<Asset>>(() => ({
    id: '',
    name: query.name ?? '',
    display_name: query.displayName,
    code: query.code ?? '',
    system_asset_id: query.systemAssetId,
    type: (query.type ?? '') as AssetType,
    original_currency: query.currency || 'CNY',
    portfolio_id: portfolio.value?.id,
  }))

  const { mutate: writePortfolio } = useMutation()
  async function addPortfolio(name: string): Promise<boolean> {
    if (!name) {
      showToast({ title: '组合名称不能为空' })
      return true
    }
    const stored = await writePortfolio({
      name: '组合',
      draft: name,
      send: (context) => call(createPortfolio, { body: { name } }, context),
      undo: ({ id }, context) => call(deletePortfolio, { id }, context),
    })
    if (!stored) return false
    const { response: created } = stored
    if (created) {
      portfolios.change((current) =>
        current.some(({ id }) => id === created.id) ? current : [...current, created],
      )
      portfolioId.value = created.id
    }
    showToast({ title: '组合已创建，可到组合编辑修改' })
    return true
  }

  const { mutate: writeAsset } = useMutation({ single: true })
  async function ensure(): Promise<Asset | undefined> {
    if (isMade.value) return made.value
    await portfolios.settled()
    const { id: portfolio_id } = portfolio.value ?? {}
    if (!portfolio_id) {
      showToast({ title: '请先选择或创建所属组合' })
      return undefined
    }
    const body: SnapshotPayload = {
      portfolio_id,
      system_asset_id: query.systemAssetId ?? '',
      name: query.name ?? '',
      code: query.code ?? '',
      type: (query.type ?? '') as AssetType,
      is_custom: false,
      is_exchange_traded: query.isExchangeTraded === 'true',
      enable_cost_pnl: true,
      enable_cumulative_pnl: true,
      xirr_enabled: true,
    }
    await writeAsset({
      name: '这项资产',
      draft: body,
      send: (context) => call(createAsset, { body }, context),
      undo: ({ id }, context) => call(deleteAsset, { id }, context),
      // Also runs after the page was left: the plan must still be saved.
      onSuccess: (added) => (made.value = added),
      errorText: '创建资产失败，请重试',
    })
    if (!made.value) return undefined
    // Ignore a failure: a scheduled job fetches the price later.
    call(refreshAssetPrice, { id: made.value.id }, { errorDisplay: 'silent' }).catch((failure: unknown) =>
      console.warn('[add-asset-recurring] 刷新初始价格失败，等待定时任务兜底', failure),
    )
    return made.value
  }

  return {
    asset,
    portfolio,
    portfolioId,
    choices,
    addPortfolio,
    ensure,
    isMade,
  }
}
