/*
 * Lets the user change a holding's default dividend mode and switch automatic recording on or off.
 * Both actions go through save, which sends the change and then merges it into form.asset; the
 * computed values read that object and follow by themselves. Automatic recording can be switched
 * only once a default mode is set.
 */
import { computed, ref } from 'vue'
import { showDialog, showToast } from '@/platform/dialogs'
import type { RecordForm } from '@/services/trades/recordForm'
import { updateDividendPreference } from '@/services/trades/trades'
import { analytics } from '@/utils/analytics'
import { serverReason } from '@/utils/toast'

/** The way in which a holding pays its dividends, and whether they are recorded by themselves. */
export function useDividendPreference(form: RecordForm) {
  const saving = ref(false)
  // Anything but the two known modes counts as having no default.
  const defaultMode = computed(() => {
    const mode = form.asset.dividend_mode
    return mode === 'cash' || mode === 'reinvest' ? mode : null
  })
  const autoRecord = computed(() => Boolean(form.asset.dividend_auto_record))
  const modeText = computed(
    () =>
      (defaultMode.value === form.dividendType ? '默认分红方式：' : '当前分红方式：') +
      (form.dividendType === 'reinvest' ? '红利再投' : '现金分红'),
  )

  /** The holding on the page changes only after the service took the change. */
  async function save(change: Parameters<typeof updateDividendPreference>[1], done: () => void) {
    // Taken before the wait, so the change lands on the holding it was sent for even if form.asset
    // is replaced meanwhile.
    const { asset } = form
    if (saving.value || !asset.id) return
    saving.value = true
    try {
      await updateDividendPreference(asset.id, change)
      // Comes before done and the tracking, which reports the mode and the switch as they stand
      // after the change.
      Object.assign(asset, change)
      done()
      analytics.track('dividend_pref_set', {
        asset_id: asset.id,
        mode: defaultMode.value,
        auto_record: autoRecord.value,
        from: 'record_page',
      })
    } catch (error) {
      showToast({ title: serverReason(error) || '设置失败' })
    } finally {
      saving.value = false
    }
  }

  function setDefaultMode() {
    if (form.dividendType === defaultMode.value) return
    void save({ dividend_mode: form.dividendType }, () => showToast({ title: '已设为默认分红方式' }))
  }

  async function toggleAutoRecord(wanted: boolean) {
    if (!defaultMode.value) {
      await showDialog({
        title: '请先设置分红方式',
        content:
          '开启「自动记账」前，请先点右侧「设为默认」确定该资产的分红方式，系统才知道按哪种方式自动记账。',
        confirmText: '知道了',
        showCancel: false,
      })
      return
    }
    if (wanted === autoRecord.value) return
    // Only switching on asks for consent; switching off is saved at once.
    if (wanted) {
      const { confirm } = await showDialog({
        title: '开启分红自动记账',
        content:
          '开启后，该资产后续分红将按预设分红方式自动生成交易，无需再手动记录，可随时关闭恢复手动。本次这笔仍需你手动提交。',
        confirmText: '开启',
      })
      if (!confirm) return
    }
    await save({ dividend_auto_record: wanted }, () =>
      showToast({ title: wanted ? '已开启自动记账' : '已关闭自动记账', icon: 'success' }),
    )
  }

  const showHelp = () =>
    showDialog({
      title: '分红方式与自动记账',
      content:
        '设置默认分红方式后，记录该资产的分红会自动选择该方式。\n\n「设为默认」把当前选择保存为该资产的默认分红方式（与资产详情里的设置是同一个）。\n\n开启「自动记账」后，该资产后续分红将按默认方式自动生成交易，无需再手动记录，可随时关闭。本次这笔仍需你手动提交。',
      confirmText: '知道了',
      showCancel: false,
    })

  return { saving, defaultMode, autoRecord, modeText, setDefaultMode, toggleAutoRecord, showHelp }
}

export type DividendPreference = ReturnType<typeof useDividendPreference>
