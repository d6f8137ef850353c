import { computed } from 'vue'
import {
  setDividendPreference,
  setSubscriptionFeeRate,
  updateAsset,
  type Asset,
  type AssetChange,
  type DividendMode,
  type DividendPreference,
} from '@/api/assets'
import type { MutationContext } from '@/composables/useMutation'
import { assetClasses, assetClassLabel } from '@/services/assets/assetAttributes'
import { hkConnectQuestion } from '@/services/assets/hkConnect'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'
import { explain } from '@/utils/toast'
import type { ShownHolding } from './useShownHolding'

export type Attribute = 'asset_category' | 'invest_market' | 'risk_level'

const attributeLabels: Record<Attribute, string> = {
  asset_category: '资产大类',
  invest_market: '投资市场',
  risk_level: '风险等级',
}

export function useDrawerEdits({ item, save, confirmForHolding }: ShownHolding) {
  const isCatalogue = computed(() => Boolean(item.value?.system_asset_id) && !item.value?.is_custom)

  const putAsset = (body: AssetChange) => (id: string, context: MutationContext) =>
    call(updateAsset, { id, body }, context)
  const putPreference = (body: DividendPreference) => (id: string, context: MutationContext) =>
    call(setDividendPreference, { id, body }, context)

  async function saveAlias(text: string): Promise<boolean> {
    const alias = text.trim()
    if (alias === (item.value?.alias ?? '')) return true
    return save({ change: { alias }, send: putAsset({ alias }), done: '别名已更新' })
  }

  async function setHkConnect(on: boolean): Promise<void> {
    const change = { is_hk_connect: on }
    if (await confirmForHolding(hkConnectQuestion(on, item.value)))
      await save({ change, send: putAsset(change), done: '已更新' })
  }

  /** The stored value of an attribute. The asset class may be stored under an older name. */
  function currentAttribute(attribute: Attribute): string {
    const value = item.value?.[`custom_${attribute}`] ?? ''
    return attribute === 'asset_category' ? assetClassLabel(value) : value
  }

  async function changeAttribute(attribute: Attribute, value: string): Promise<void> {
    if (value === currentAttribute(attribute)) return
    const label = attributeLabels[attribute]
    if (isCatalogue.value) {
      const confirmed = await confirmForHolding({
        title: `修改${label}`,
        content:
          '该修改会影响「配置分析」中的分布图（资产大类/投资市场/风险等级），不影响权益穿透等计算结果，你可以随时重置系统默认。',
        confirmText: '确认修改',
      })
      if (!confirmed) return
      analytics.track('asset_attr_override_confirm', { attr_type: attribute })
    }
    // A custom asset's new class also sets the usual risk level of that class.
    const risk =
      attribute === 'asset_category' && item.value?.is_custom ? assetClasses[value]?.risk : undefined
    const data = { [`custom_${attribute}`]: value, ...(risk && { custom_risk_level: risk }) }
    const isOverride = isCatalogue.value
    // Without a choice by the user, the catalogue's value applies again.
    const system = item.value?.[`system_${attribute}`] ?? null
    const override = {
      [`custom_${attribute}`]: value || system,
      [`${attribute}_override`]: value || null,
      [`${attribute}_can_reset`]: false,
    }
    await save({
      change: { ...data, ...(isOverride && override) },
      send: putAsset(data),
      done: '已更新',
      onSuccess: () =>
        isOverride && analytics.track('asset_attr_override_edit', { attr_type: attribute, value }),
    })
  }

  async function resetAttribute(attribute: Attribute): Promise<void> {
    const current = item.value
    const system = current?.[`system_${attribute}`] ?? null
    const confirmed = await confirmForHolding({
      title: `重置${attributeLabels[attribute]}`,
      content: current?.[`${attribute}_can_reset`]
        ? `系统默认值已更新为「${system ?? ''}」，确认恢复为系统默认？`
        : `将清除你的个性化设置，恢复为系统默认值「${system ?? ''}」。`,
      confirmText: '重置',
    })
    if (!confirmed) return
    const change: Partial<Asset> = {
      [`custom_${attribute}`]: system,
      [`${attribute}_override`]: null,
      [`${attribute}_can_reset`]: false,
    }
    await save({
      change,
      send: putAsset({ [`custom_${attribute}`]: '' }),
      done: '已恢复系统默认',
      errorText: '操作失败',
      onSuccess: () => analytics.track('asset_attr_override_reset', { attr_type: attribute }),
    })
  }

  async function changeDividendMode(mode: DividendMode | null): Promise<void> {
    const current = item.value
    if (mode === (current?.dividend_mode ?? null)) return
    const change = { dividend_mode: mode, ...(!mode && { dividend_auto_record: false }) }
    const sent = current?.dividend_auto_record ? change : { dividend_mode: mode }
    await save({ change, send: putPreference(sent), done: mode ? '已更新' : '已清除分红方式' })
  }

  async function setAutoRecord(on: boolean): Promise<void> {
    if (!item.value?.dividend_mode) {
      await explain(
        '请先设置分红方式',
        '开启「分红自动记账」前，请先在「分红方式」中选择现金分红或红利再投，系统才知道按哪种方式自动记账，后续如果有调整，请及时更新，避免记账错误。',
      )
      return
    }
    if (on === Boolean(item.value.dividend_auto_record)) return
    if (on) {
      const confirmed = await confirmForHolding({
        title: '开启分红自动记账',
        content:
          '开启后，该资产后续分红将按预设分红方式自动生成交易，无需再手动记录，可随时关闭恢复手动。确定开启吗？',
        confirmText: '开启',
      })
      if (!confirmed) return
    }
    const change = { dividend_auto_record: on }
    const done = on ? '已开启分红自动记账' : '已关闭分红自动记账'
    await save({ change, send: putPreference(change), done, icon: 'none' })
  }

  async function saveFeeRate(rate: number | null): Promise<void> {
    const action = rate === null ? 'clear' : rate === 0 ? 'set_zero' : 'set_positive'
    const asset_id = item.value?.id
    await save({
      change: { subscription_fee_rate: rate },
      send: (id, context) => call(setSubscriptionFeeRate, { id, body: { rate } }, context),
      done: rate === null ? '已清除费率' : '已更新',
      onSuccess: () => analytics.track('asset_fee_rate_set', { asset_id, source: 'drawer', action }),
    })
  }

  async function changeForm(form: string): Promise<void> {
    const change = { custom_asset_form: form }
    if (form !== item.value?.custom_asset_form) await save({ change, send: putAsset(change), done: '已更新' })
  }

  return {
    isCatalogue,
    currentAttribute,
    saveAlias,
    setHkConnect,
    changeAttribute,
    resetAttribute,
    changeDividendMode,
    setAutoRecord,
    saveFeeRate,
    changeForm,
  }
}

export type DrawerEdits = ReturnType<typeof useDrawerEdits>
