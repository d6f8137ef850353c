import { computed, reactive, shallowRef } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { useSubmitGuard } from '@/composables/useSubmitGuard'
import { showToast } from '@/platform/dialogs'
import type { PriceAnchor } from '@/records/market'
import type { AssetCardItem } from '@/services/assets/assetCard'
import { getAsset, refreshAssetPrice } from '@/services/assets/holdings'
import {
  anchorDeviation,
  createPriceAnchor,
  deletePriceAnchor,
  getPriceAnchors,
  updatePriceAnchor,
  type AnchorDirection,
} from '@/services/market/priceAnchors'
import { getOriginalCurrency } from '@/utils/currency'
import { toFiniteNumberOrNull } from '@/utils/figures'
import { storage } from '@/utils/storage'
import { showSaveError, showSuccess } from '@/utils/toast'

interface AnchorCard {
  price: string
  remark: string
  notify: boolean
  /** What is stored; none until the direction is saved. */
  anchor?: PriceAnchor
}

const directions: AnchorDirection[] = ['buy', 'sell']

export function getPriceAnchorNotifyDefault(): boolean {
  return storage.get('price_anchor_notify_default') === true
}

const emptyCard = (): AnchorCard => ({ price: '', remark: '', notify: getPriceAnchorNotifyDefault() })

/** The buy and the sell price that one listed holding is watched for. */
export function usePriceAnchors() {
  const asset = shallowRef<AssetCardItem>()
  const cards = reactive<Record<AnchorDirection, AnchorCard>>({ buy: emptyCard(), sell: emptyCard() })
  /** Input and saving wait for the stored anchors: else a second one could come to lie beside the first. */
  const state = shallowRef<'loading' | 'ready' | 'failed'>('loading')
  const latestPrice = shallowRef<number | null>(null)
  const priceDate = shallowRef('')
  const isRefreshing = shallowRef(false)
  const { isSubmitting, run } = useSubmitGuard()

  const anchorAnswer = useLatest()
  const priceAnswer = useLatest()

  function open(item: AssetCardItem) {
    asset.value = item
    for (const direction of directions) cards[direction] = emptyCard()
    latestPrice.value = null
    priceDate.value = ''
    isRefreshing.value = false
    void load()
    void refreshPrice()
  }

  async function load(): Promise<void> {
    if (!asset.value) return
    state.value = 'loading'
    try {
      const anchors = await anchorAnswer.ask(getPriceAnchors(asset.value.id))
      if (anchors === stale) return
      for (const direction of directions) cards[direction] = cardOf(anchors, direction)
      takePriceOf(anchors)
      state.value = 'ready'
    } catch (error) {
      console.error('加载价格锚点失败', error)
      showSaveError(error, '加载失败')
      state.value = 'failed'
    }
  }

  function cardOf(anchors: PriceAnchor[], direction: AnchorDirection): AnchorCard {
    const anchor = anchors.find((each) => each.direction === direction)
    if (!anchor) return emptyCard()
    return {
      price: toFiniteNumberOrNull(anchor.anchor_price)?.toFixed(4) ?? '',
      remark: anchor.remark ?? '',
      notify: anchor.notify_enabled !== false,
      anchor,
    }
  }

  /** Until a refresh brings the latest price, the one that came with the anchors stands. */
  function takePriceOf(anchors: PriceAnchor[]) {
    const known = directions
      .map((direction) => anchors.find((each) => each.direction === direction))
      .find((anchor) => anchor?.current_price != null)
    if (latestPrice.value !== null || !known) return
    latestPrice.value = toFiniteNumberOrNull(known.current_price)
    priceDate.value = known.price_date ?? ''
  }

  async function refreshPrice(): Promise<'done' | 'failed' | 'stale'> {
    const id = asset.value?.id
    if (!id) return 'stale'
    isRefreshing.value = true
    try {
      const answer = await priceAnswer.ask(async () => {
        const result = await refreshAssetPrice(id)
        return { isRefused: result?.success === false, quoted: await getAsset(id) }
      })
      if (answer === stale) return 'stale'
      const { isRefused, quoted } = answer
      // The other price is in CNY: no price for a holding whose anchors are in its own currency.
      const price = quoted.original_price ?? (getOriginalCurrency(quoted) === 'CNY' ? quoted.price : null)
      latestPrice.value = toFiniteNumberOrNull(price) ?? latestPrice.value
      priceDate.value = quoted.price_date ?? ''
      isRefreshing.value = false
      return isRefused ? 'failed' : 'done'
    } catch (error) {
      console.warn('刷新价格失败，使用现有价格', error)
      isRefreshing.value = false
      return 'failed'
    }
  }

  /** The user's own refresh also shows the stored anchors again. */
  async function refresh(): Promise<void> {
    if (isRefreshing.value || isSubmitting.value) return
    const outcome = await refreshPrice()
    if (outcome === 'stale') return
    // What is being saved stands in the cards: nothing stored may take its place.
    if (isSubmitting.value) return
    showToast({ title: outcome === 'done' ? '已刷新' : '刷新失败' })
    await load()
  }

  function setNotify(direction: AnchorDirection, notify: boolean) {
    cards[direction].notify = notify
    storage.set('price_anchor_notify_default', notify)
  }

  function clear(direction: AnchorDirection) {
    cards[direction].price = ''
    cards[direction].remark = ''
    showToast({ title: '已清除，保存后生效' })
  }

  async function reset(direction: AnchorDirection): Promise<void> {
    const { anchor } = cards[direction]
    if (!anchor) return
    try {
      await updatePriceAnchor(anchor.id, { status: 'active' })
      if (cards[direction].anchor?.id === anchor.id) {
        cards[direction].anchor = { ...anchor, status: 'active', triggered_at: null }
      }
      showSuccess('已重置监控')
    } catch (error) {
      console.error('重置价格锚点失败', error)
      showToast({ title: '重置失败' })
    }
  }

  /** True once everything is stored. */
  async function save(): Promise<boolean> {
    const id = asset.value?.id
    if (!id || state.value !== 'ready') return false
    const isInvalid = ({ price }: AnchorCard) =>
      price.trim() !== '' && !((toFiniteNumberOrNull(price.trim()) ?? 0) > 0)
    if (directions.some((direction) => isInvalid(cards[direction]))) {
      showToast({ title: '请输入有效的锚点价格' })
      return false
    }
    const saved = await run(async () => {
      try {
        for (const direction of directions) await saveDirection(id, direction)
        showSuccess('已保存')
        return true
      } catch (error) {
        showSaveError(error)
        await recallAnchors(id)
        return false
      }
    })
    return saved === true
  }

  async function saveDirection(assetId: string, direction: AnchorDirection): Promise<void> {
    const { price, remark, notify, anchor } = cards[direction]
    const values = { anchor_price: Number(price.trim()), remark, notify_enabled: notify }
    if (price.trim() === '') {
      if (anchor) await deletePriceAnchor(anchor.id)
    } else if (anchor) await updatePriceAnchor(anchor.id, values)
    else await createPriceAnchor(assetId, { direction, ...values })
  }

  /** After a save that broke off: what is stored now, beside the input as it was typed. */
  async function recallAnchors(assetId: string): Promise<void> {
    try {
      const anchors = await anchorAnswer.ask(getPriceAnchors(assetId))
      if (anchors === stale) return
      for (const direction of directions) {
        cards[direction].anchor = anchors.find((each) => each.direction === direction)
      }
    } catch {
      state.value = 'failed'
    }
  }

  return {
    asset,
    cards,
    state,
    latestPrice,
    priceDate,
    isRefreshing,
    isSubmitting,
    deviations: computed(() => ({
      buy: anchorDeviation('buy', cards.buy.price, latestPrice.value, cards.buy.anchor),
      sell: anchorDeviation('sell', cards.sell.price, latestPrice.value, cards.sell.anchor),
    })),
    open,
    load,
    refresh,
    setNotify,
    clear,
    reset,
    save,
  }
}
