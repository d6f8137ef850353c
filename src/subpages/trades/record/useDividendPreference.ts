import { computed } from 'vue'
import { setDividendPreference, type DividendPreference as Preference } from '@/api/assets'
import { useMutation } from '@/composables/useMutation'
import { showDialog, showToast } from '@/platform/dialogs'
import { dividendLabel } from '@/services/trades/transactionLabels'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'
import { explain } from '@/utils/toast'
import type { RecordFormState } from './useRecordForm'

/** How a holding's dividends are paid, and whether they are recorded automatically. */
export function useDividendPreference({ asset, dividend, holding }: RecordFormState) {
  const { mutate, isSaving } = useMutation()
  const defaultMode = computed(() => {
    const { dividend_mode: mode } = asset.value
    return mode === 'cash' || mode === 'reinvest' ? mode : null
  })
  const autoRecord = computed(() => Boolean(asset.value.dividend_auto_record))
  const modeText = computed(
    () =>
      (defaultMode.value === dividend.type.value ? '默认分红方式：' : '当前分红方式：') +
      dividendLabel(dividend.type.value),
  )

  async function save(change: Preference): Promise<boolean> {
    const { id } = asset.value
    if (!id) return false
    const result = await mutate({
      name: '分红设置',
      send: (context) => call(setDividendPreference, { id, body: change }, context),
      onSuccess() {
        holding.change((current) => ({ ...current, ...change }))
        analytics.track('dividend_pref_set', {
          asset_id: id,
          mode: defaultMode.value,
          auto_record: autoRecord.value,
          from: 'record_page',
        })
      },
      errorText: '设置失败',
    })
    return Boolean(result)
  }

  async function setDefaultMode() {
    const { value: mode } = dividend.type
    if (mode === defaultMode.value) return
    if (await save({ dividend_mode: mode })) showToast({ title: '已设为默认分红方式' })
  }

  async function toggleAutoRecord(on: boolean) {
    if (!defaultMode.value) {
      await explain(
        '请先设置分红方式',
        '开启「自动记账」前，请先点右侧「设为默认」确定该资产的分红方式，系统才知道按哪种方式自动记账。',
      )
      return
    }
    if (on === autoRecord.value) return
    if (on) {
      const { confirm } = await showDialog({
        title: '开启分红自动记账',
        content:
          '开启后，该资产后续分红将按预设分红方式自动生成交易，无需再手动记录，可随时关闭恢复手动。本次这笔仍需你手动提交。',
        confirmText: '开启',
      })
      if (!confirm) return
    }
    if (await save({ dividend_auto_record: on }))
      showToast({ title: on ? '已开启自动记账' : '已关闭自动记账', icon: 'success' })
  }

  const showHelp = () =>
    explain(
      '分红方式与自动记账',
      '设置默认分红方式后，记录该资产的分红会自动选择该方式。\n\n「设为默认」把当前选择保存为该资产的默认分红方式（与资产详情里的设置是同一个）。\n\n开启「自动记账」后，该资产后续分红将按默认方式自动生成交易，无需再手动记录，可随时关闭。本次这笔仍需你手动提交。',
    )

  return { saving: isSaving, defaultMode, autoRecord, modeText, setDefaultMode, toggleAutoRecord, showHelp }
}

export type DividendPreference = ReturnType<typeof useDividendPreference>
