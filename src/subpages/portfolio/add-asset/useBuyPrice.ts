import { computed, ref, watch } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { showToast } from '@/platform/dialogs'
import type { RecentNavDates, SnapshotPrice } from '@/records/catalogue'
import { isFarOff, type NewHoldingForm } from '@/services/catalogue/newHolding'
import { navDateChips } from '@/services/trades/recordDates'
import { getCurrencySymbol } from '@/utils/currency'
import { getTodayString } from '@/utils/format'
import { readNumber } from '@/utils/numberInput'
import { request } from '@/utils/request'

/** The day of a first buy, and the price of that day. */
export function useBuyPrice(
  form: NewHoldingForm,
  instrument: () => Record<string, unknown>,
  recalculate: () => void,
) {
  const recentDates = ref<string[]>([])
  let defaultDate = ''
  const dateChips = computed(() =>
    recentDates.value.length ? navDateChips(recentDates.value, getTodayString()) : [],
  )

  async function loadRecentDates() {
    try {
      const answer = await request<RecentNavDates>({
        url: '/assets/system-asset/recent-net-value-dates',
        params: { ...instrument(), count: 6 },
        hideErrorToast: true,
      })
      recentDates.value = answer?.dates ?? []
      defaultDate = answer?.default_date ?? ''
      if (form.mode === 'transaction') fillDate()
    } catch (error) {
      console.warn('[AddAsset] no recent dates:', error)
    }
  }

  const fillDate = () => void (form.buyDate ||= defaultDate)

  const loading = ref(false)
  const missing = ref(false)
  /** Of the chosen day; 0 while it isn't known. */
  const dayPrice = ref(0)
  let isFilledIn = false
  const newest = useLatest()

  function take(price: string) {
    form.buyPrice = price
    isFilledIn = price !== ''
    recalculate()
  }

  async function look() {
    const { buyDate, buyPrice: before } = form
    if (!buyDate || !form.asset.code) return
    loading.value = true
    try {
      const answer = await newest.ask(() =>
        request<SnapshotPrice>({
          url: '/assets/system-asset/snapshot-price',
          params: { ...instrument(), price_date: buyDate },
          hideErrorToast: true,
        }),
      )
      if (answer === stale) return
      const price = Number((answer?.has_price && answer.original_price) || 0)
      dayPrice.value = price
      missing.value = price <= 0
      // What was typed while the price was on its way stays.
      if (price > 0 && form.buyPrice === before) take(String(price))
    } catch (error) {
      missing.value = true
      console.warn('[AddAsset] no price for', buyDate, error)
    }
    loading.value = false
  }

  watch(
    () => form.buyDate,
    () => {
      // The price of another day goes at once; a typed one stays.
      if (isFilledIn) take('')
      dayPrice.value = 0
      void look()
    },
  )

  async function refresh() {
    if (loading.value) return
    await look()
    if (missing.value) showToast({ title: '暂无该日净值' })
  }

  const doubtful = computed(() => isFarOff(readNumber(form.buyPrice), dayPrice.value))
  const hint = computed(() => {
    if (loading.value) return '获取中...'
    if (doubtful.value) {
      return `当日价格 ${getCurrencySymbol(form.quoteCurrency)}${dayPrice.value}，请核对`
    }
    return missing.value && !form.buyPrice ? '该日未取到净值，请手动输入' : undefined
  })

  function onInput() {
    isFilledIn = false
    recalculate()
  }

  return { dateChips, loadRecentDates, fillDate, loading, hint, doubtful, refresh, onInput }
}
