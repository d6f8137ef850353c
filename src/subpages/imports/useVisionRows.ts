import { computed, shallowRef } from 'vue'
import { getAssets } from '@/api/assets'
import { searchInstruments, type SystemAsset } from '@/api/catalogue'
import { getVisionAssetPrice } from '@/api/imports'
import { getExchangeRate } from '@/api/market'
import { useDesensitize } from '@/composables/useDesensitize'
import { useQuery } from '@/composables/useQuery'
import { showDialog } from '@/platform/dialogs'
import { onEvent } from '@/platform/events'
import { navigateTo } from '@/platform/pages'
import {
  applyPickedAsset,
  currencyOf,
  fillByPrice,
  getImportRowStatus,
  isImportRowReady,
  markDuplicateRows,
  missingFigure,
  recomputeVisionRow,
  type VisionImportItem,
} from '@/services/imports/visionRows'
import { call } from '@/utils/call'
import { showInfo } from '@/utils/toast'

/**
 * Holdings that were read from pictures, to be matched with catalogue assets and completed. `changed` is called after
 * each change.
 */
export function useVisionRows(portfolioId: () => string, changed: () => void) {
  const rows = shallowRef<VisionImportItem[]>([])
  const selected = computed(() => rows.value.filter((row) => row.selected))
  const { maskName } = useDesensitize()
  const held = useQuery(getAssets, () => (portfolioId() ? { portfolio_id: portfolioId() } : undefined))

  const find = (index: number) => rows.value.find(({ row_index }) => row_index === index)

  function replace(row: VisionImportItem): VisionImportItem {
    rows.value = rows.value.map((other) => (other.row_index === row.row_index ? row : other))
    changed()
    return row
  }

  const markDuplicates = () => (rows.value = markDuplicateRows(rows.value, portfolioId()))

  /**
   * Calculates the missing quantity or value with the current price, unless the user has changed the row meanwhile.
   */
  async function complete(index: number): Promise<void> {
    const before = find(index)
    if (!before?.system_asset_id || !missingFigure(before)) return
    const params = { system_asset_id: before.system_asset_id }
    const response = await call(getVisionAssetPrice, params, { errorDisplay: 'silent' }).catch(
      () => undefined,
    )
    const row = find(index)
    const isSame =
      row?.system_asset_id === before.system_asset_id &&
      row.quantity === before.quantity &&
      row.market_value === before.market_value
    if (isSame && response) replace(fillByPrice(row, Number(response.price), response.price_date))
  }

  async function save(row: VisionImportItem) {
    replace(row)
    await complete(row.row_index)
    const done = find(row.row_index)
    if (!done) return
    const { row_state } = replace(recomputeVisionRow(done))
    if (row_state === 'need_amount') showInfo('请补充市值')
    if (row_state === 'need_quantity') showInfo('请补充份额')
  }

  /** Completes the rows without a value. Rows without a quantity stay incomplete. */
  const completeAll = () =>
    Promise.all(
      rows.value
        .filter((row) => missingFigure(row) === 'market_value')
        .map(async ({ row_index }) => {
          await complete(row_index)
          const row = find(row_index)
          if (row) replace(recomputeVisionRow(row))
        }),
    )

  /** The latest choice for each row, so that a slower response to an earlier choice is ignored. */
  const choices = new Map<number, object>()
  function startChoice(index: number) {
    const choice = {}
    choices.set(index, choice)
    return () => choices.get(index) === choice
  }

  /**
   * Assigns a catalogue asset to a row. Resolves to false if the row's figures can't be converted to the asset's
   * currency.
   */
  async function match(index: number, entry: SystemAsset, isLatest = startChoice(index)): Promise<boolean> {
    const before = find(index)
    if (!before) return false
    const from = before.currency
    const to = currencyOf(entry, before)
    const quote = from === to ? { rate: 1 } : await call(getExchangeRate, { from, to }).catch(() => undefined)
    if (!isLatest()) return true
    const rate = Number(quote?.rate)
    const row = find(index)
    if (!row || !(rate > 0)) return false
    const isHeld = held.data.value?.some(({ system_asset_id: id }) => id === entry.id)
    replace(applyPickedAsset(row, entry, rate, isHeld ? portfolioId() : null))
    await complete(index)
    return true
  }

  /** The row for which the catalogue page is open. */
  let picking: number | undefined

  /** Opens the catalogue to choose another asset. `row` contains the unsaved input of the editor. */
  function openImportAssetPicker(row: VisionImportItem) {
    const { row_index, code, name, reason } = replace(row)
    picking = row_index
    const keyword = code || (reason === 'name_ambiguous' && name) || undefined
    void navigateTo('/subpages/my/data-import/asset-picker', { keyword })
  }

  async function handlePickedAsset(entry: SystemAsset) {
    const index = picking
    picking = undefined
    if (index === undefined) return
    if (!(await match(index, entry))) return showInfo('暂时取不到汇率，请稍后再选')
    const row = find(index)
    if (!row) return
    const judged = { ...row, row_state: getImportRowStatus(row) }
    const isChosen = row.selected || isImportRowReady(judged)
    replace(recomputeVisionRow({ ...judged, selected: isChosen }))
  }
  onEvent('vision:asset-picked', (entry) => void handlePickedAsset(entry as SystemAsset))

  /** Switches between the exchange-traded version of a fund and the other one. */
  async function switchFundForm(row: VisionImportItem, isTraded: boolean) {
    const code = row.system_asset_code || row.code
    if (!code || Boolean(row.is_exchange_traded) === isTraded) return
    replace(row)
    const isLatest = startChoice(row.row_index)
    const params = { keyword: code, limit: 20 }
    const instruments = await call(searchInstruments, params, { errorDisplay: 'silent' }).catch(
      () => undefined,
    )
    if (!isLatest()) return
    if (!instruments) return showInfo('切换失败，请重试')
    const other = instruments.find(
      (entry) => entry.code === code && Boolean(entry.is_exchange_traded) === isTraded,
    )
    if (!other) return showInfo('该形态暂不可用')
    if (!(await match(row.row_index, other, isLatest))) return showInfo('切换失败，请重试')
    const matched = find(row.row_index)
    if (matched) replace(recomputeVisionRow(matched))
  }

  async function toggle(row: VisionImportItem) {
    if (row.selected) return replace({ ...row, selected: false })
    if (row.row_state !== 'ready') {
      return showInfo(row.row_state === 'need_asset' ? '请先选择资产' : '请先补全份额')
    }
    if (!row.blocked) return replace({ ...row, selected: true })
    const name = row.name || row.system_asset_code
    const { confirm } = await showDialog({
      title: '组合里已有该资产',
      content: `${name ? maskName(name) : '该资产'} 已经在当前组合里。继续勾选会新增一份，不会覆盖已有持仓。`,
      confirmText: '仍然添加',
    })
    const now = find(row.row_index)
    if (confirm && now) replace({ ...now, selected: true, blockedConfirmed: true })
  }

  const allSelected = computed(() => rows.value.length > 0 && rows.value.every((row) => row.selected))
  function toggleAll() {
    const isOn = !allSelected.value
    rows.value = rows.value.map((row) => ({ ...row, selected: isOn && isImportRowReady(row) }))
    changed()
  }

  return {
    rows,
    selected,
    allSelected,
    toggle,
    toggleAll,
    markDuplicates,
    completeAll,
    save,
    openImportAssetPicker,
    switchFundForm,
  }
}
