import { computed, shallowRef } from 'vue'
import { refreshAssetPrice, type Asset } from '@/api/assets'
import {
  createPriceAnchor,
  deletePriceAnchor,
  getPriceAnchors,
  updatePriceAnchor,
  type PriceAnchor,
  type PriceAnchorPayload,
} from '@/api/market'
import { readFigure } from '@/api/numbers'
import { useAsset } from '@/components/assets/useAsset'
import { useFormSheet } from '@/composables/useFormSheet'
import { useMutation, type MutationContext } from '@/composables/useMutation'
import { useQuery } from '@/composables/useQuery'
import { showToast } from '@/platform/dialogs'
import { getOriginalCurrency } from '@/services/assets/holdingMoney'
import {
  anchorDeviation,
  getPriceAnchorNotifyDefault,
  type AnchorDirection,
} from '@/services/market/priceAnchors'
import { call } from '@/utils/call'
import { numberOrZero, readNumber } from '@/utils/numberInput'
import { storage } from '@/utils/storage'
import { showSuccess } from '@/utils/toast'

interface AnchorFields {
  price: string
  remark: string
  notify: boolean
}

const silent = { errorDisplay: 'silent' } as const

const storedFields = (anchor: PriceAnchor): AnchorFields => ({
  price: readFigure(anchor.anchor_price)?.toFixed(4) ?? '',
  remark: anchor.remark ?? '',
  notify: anchor.notify_enabled !== false,
})

const directions = ['buy', 'sell'] as const
const isWrong = (price = '') => price.trim() !== '' && numberOrZero(price) <= 0

const anchorOf = (anchors: PriceAnchor[] | undefined, direction: AnchorDirection) =>
  anchors?.find((anchor) => anchor.direction === direction)

type Typed = Record<AnchorDirection, Partial<AnchorFields>>

/** The form for a holding's target prices: one to buy at and one to sell at. */
export function usePriceAnchors() {
  /** The holding that the sheet shows. */
  const opened = shallowRef<Asset>()
  const asset = useAsset(() => opened.value)
  const anchors = useQuery(getPriceAnchors, () => opened.value && { id: opened.value.id })

  /**
   * Whether notifications are on for new target prices. Only read when the sheet opens, as each use of a switch changes
   * the default, but must not move the switch of the other direction.
   */
  const notifiesNew = shallowRef(true)
  const fieldsOf = (anchor: PriceAnchor | undefined): AnchorFields =>
    anchor ? storedFields(anchor) : { price: '', remark: '', notify: notifiesNew.value }

  const sheet = useFormSheet({
    /** The form only contains the fields that the user has changed. All others show the stored values. */
    fill: (_: Asset): Typed => ({ buy: {}, sell: {} }),
    problem(typed) {
      const field = directions.find((direction) => isWrong(typed[direction].price))
      if (field) return { field, text: '请输入有效的锚点价格' }
      const unpriced = directions.find((direction) => {
        const stored = fieldsOf(anchorOf(anchors.data.value, direction))
        const { price = stored.price, remark } = typed[direction]
        return remark?.trim() && !price.trim()
      })
      return unpriced && { field: unpriced, text: '请输入锚点价格' }
    },
    mutation(typed, { id }) {
      if (!anchors.data.value) return undefined
      return {
        name: '价格锚点',
        draft: { id, ...typed },
        async send(context) {
          // Refetch first: an earlier attempt or another device may already have stored one of the prices.
          const stored = await call(getPriceAnchors, { id }, silent)
          for (const direction of directions) {
            const anchor = anchorOf(stored, direction)
            await saveAnchor(id, direction, { ...fieldsOf(anchor), ...typed[direction] }, anchor, context)
          }
        },
      }
    },
    onSaved: () => showSuccess('已保存'),
  })

  const cardOf = (direction: AnchorDirection) => {
    const anchor = anchorOf(anchors.data.value, direction)
    return { ...fieldsOf(anchor), ...(opened.value && sheet.form[direction]), anchor }
  }
  const cards = computed(() => ({ buy: cardOf('buy'), sell: cardOf('sell') }))
  const type = (direction: AnchorDirection, change: Partial<AnchorFields>) =>
    void Object.assign(sheet.form[direction], change)

  const quote = computed(() => {
    const { original_price, price, price_date } = asset.data.value ?? {}
    // `price` is in CNY, but target prices are in the holding's own currency.
    const own = original_price ?? (getOriginalCurrency(asset.data.value) === 'CNY' ? price : null)
    const anchor = anchors.data.value?.find(({ current_price: current }) => current != null)
    return own == null
      ? { price: readFigure(anchor?.current_price), date: anchor?.price_date ?? '' }
      : { price: readFigure(own), date: price_date ?? '' }
  })

  function open(item: Asset) {
    notifiesNew.value = getPriceAnchorNotifyDefault()
    sheet.open(item)
    opened.value = item
    void refreshPrice(item)
  }

  /** The holding whose price is being refetched. */
  const refreshing = shallowRef<Asset>()
  const isRefreshing = computed(() => refreshing.value !== undefined && refreshing.value === opened.value)

  async function refreshPrice(item: Asset): Promise<boolean> {
    refreshing.value = item
    const isDone = await call(refreshAssetPrice, { id: item.id }, silent).then(
      ({ success }) => success,
      (failure: unknown) => {
        console.warn('刷新价格失败，使用现有价格', failure)
        return false
      },
    )
    await asset.settled()
    if (refreshing.value === item) refreshing.value = undefined
    return isDone
  }

  async function refresh(): Promise<void> {
    const item = opened.value
    if (!item || isRefreshing.value) return
    const isDone = await refreshPrice(item)
    if (opened.value === item) showToast({ title: isDone ? '已刷新' : '刷新失败' })
  }

  function setNotify(direction: AnchorDirection, notify: boolean) {
    type(direction, { notify })
    storage.keep('price_anchor_notify_default', notify)
  }

  function clear(direction: AnchorDirection) {
    type(direction, { price: '', remark: '' })
    showToast({ title: '已清除，保存后生效' })
  }

  const { mutate: resetTrigger } = useMutation()
  async function reset({ id, triggered_at }: PriceAnchor): Promise<void> {
    const result = await resetTrigger({
      name: '这次重置',
      draft: [id, triggered_at],
      send: (context) => call(updatePriceAnchor, { id, body: { status: 'active' } }, context),
      errorText: '重置失败',
    })
    if (result) showSuccess('已重置监控')
  }

  return {
    sheet,
    cards,
    type,
    anchors,
    quote,
    isRefreshing,
    deviations: computed(() => {
      const deviationOf = (direction: AnchorDirection) => {
        const { price, anchor } = cards.value[direction]
        return anchorDeviation(direction, price, quote.value.price, anchor)
      }
      return { buy: deviationOf('buy'), sell: deviationOf('sell') }
    }),
    open,
    refresh,
    setNotify,
    clear,
    reset,
    /** Ends the queries after the closing animation. */
    onHidden: () => sheet.isOpen || (opened.value = undefined),
  }
}

async function saveAnchor(
  assetId: string,
  direction: AnchorDirection,
  { price, remark, notify }: AnchorFields,
  stored: PriceAnchor | undefined,
  context: MutationContext,
): Promise<void> {
  const entered = { anchor_price: readNumber(price), remark, notify_enabled: notify }
  if (!stored) {
    if (!price.trim()) return
    // Both directions use the same URL, so each needs an idempotency key of its own.
    const key = `${context.key}-${direction}`
    await call(createPriceAnchor, { id: assetId, body: { direction, ...entered } }, { ...context, key })
    return
  }
  if (!price.trim()) return void (await call(deletePriceAnchor, { id: stored.id }, context))
  // The field rounds to four decimals. Only send a price that the user has changed, because the backend treats a
  // different price as a new target.
  const shown = storedFields(stored)
  const body: PriceAnchorPayload = {
    ...(entered.anchor_price !== readNumber(shown.price) && { anchor_price: entered.anchor_price }),
    ...(remark !== shown.remark && { remark }),
    ...(notify !== shown.notify && { notify_enabled: notify }),
  }
  if (Object.keys(body).length) await call(updatePriceAnchor, { id: stored.id, body }, context)
}
