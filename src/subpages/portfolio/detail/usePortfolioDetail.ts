import { computed, shallowRef, type ShallowRef } from 'vue'
import { useHoldings } from '@/components/assets/useHoldings'
import { stale, useLatest } from '@/composables/useLatest'
import { onEvent } from '@/platform/events'
import type { AssetCardView, AssetSort, Portfolio } from '@/records/portfolios'
import { getPortfolioDisplaySettings } from '@/services/assets/holdings'
import { getPortfolio, readCardView, readSort } from '@/services/portfolios/portfolios'
import { readSnapshot, writeSnapshot } from './detailSnapshots'
import { useBackgroundRefresh } from './useBackgroundRefresh'

/**
 * - "first": the page opens; never dropped.
 * - "again": the page shows, polls or was pulled; dropped while another load runs.
 * - "changed": something was written, so what is on its way may be old: this load takes its place.
 */
export type LoadReason = 'first' | 'again' | 'changed'

/** One portfolio with its holdings: shown from the last visit at once, then kept fresh. */
export function usePortfolioDetail() {
  const portfolio = shallowRef<Portfolio>({ id: '', name: '' })
  const assetCardView = shallowRef<AssetCardView>('standard')
  const sortType = shallowRef<AssetSort>('custom')

  const isLoading = shallowRef(false)
  /** Something true is on screen: a copy or a whole load. */
  const dataShown = shallowRef(false)
  const holdingsState = shallowRef<'idle' | 'ready' | 'failed'>('idle')
  const refresh = useBackgroundRefresh()

  const list = useHoldings({
    portfolioId: () => portfolio.value.id,
    sort: () => sortType.value,
    reload: () => loadDetail('again'),
  })

  function open(id: string) {
    portfolio.value = { id, name: '' }
    const snapshot = readSnapshot(id)
    if (snapshot) {
      portfolio.value = snapshot.portfolio
      list.holdings.value = snapshot.assets
      assetCardView.value = snapshot.assetCardView
      sortType.value = snapshot.sortType
      holdingsState.value = 'ready'
      dataShown.value = true
    }
    return loadDetail('first')
  }

  const portfolioAnswer = useLatest()
  let newestFetch: Promise<boolean> | undefined
  /** True once a fresh portfolio is shown; a call that was overtaken ends as the newer one does. */
  function fetchPortfolio(): Promise<boolean> {
    const mine: Promise<boolean> = askForPortfolio().then((outcome) =>
      outcome === stale && newestFetch && newestFetch !== mine ? newestFetch : outcome === true,
    )
    newestFetch = mine
    return mine
  }

  async function askForPortfolio(): Promise<boolean | typeof stale> {
    try {
      const answer = await portfolioAnswer.ask(getPortfolio(portfolio.value.id))
      if (answer === stale) return stale
      portfolio.value = answer
      return true
    } catch (error) {
      console.error('获取组合详情失败', error)
      return false
    }
  }

  const settingsAnswer = useLatest()
  async function fetchSettings(): Promise<void> {
    try {
      const answer = await settingsAnswer.ask(getPortfolioDisplaySettings(portfolio.value.id))
      if (answer === stale) return
      assetCardView.value = readCardView(answer)
      sortType.value = readSort(answer)
    } catch (error) {
      // What the user chose before still holds.
      console.error('获取组合显示设置失败', error)
    }
  }

  /** What the user chooses stands: settings that are on their way are older. */
  const chosenByUser = <T>(setting: ShallowRef<T>) =>
    computed({
      get: () => setting.value,
      set(value) {
        settingsAnswer.forget()
        setting.value = value
      },
    })

  async function fetchHoldings(): Promise<boolean> {
    const outcome = await list.load()
    if (outcome === 'done') holdingsState.value = 'ready'
    if (outcome === 'failed' && !dataShown.value) holdingsState.value = 'failed'
    return outcome === 'done'
  }

  let newest = 0
  let inFlight = false
  async function loadDetail(reason: LoadReason): Promise<void> {
    if (!portfolio.value.id || (reason === 'again' && inFlight)) return
    const mine = ++newest
    const isRefresh = dataShown.value
    inFlight = true
    isLoading.value = !isRefresh
    if (isRefresh) refresh.begin()
    const [hasPortfolio, hasHoldings] = await Promise.all([
      fetchPortfolio(),
      fetchHoldings(),
      fetchSettings(),
    ])
    if (mine !== newest) return
    inFlight = false
    isLoading.value = false
    const succeeded = hasPortfolio && hasHoldings
    if (isRefresh) refresh.end(succeeded)
    if (!succeeded) return
    dataShown.value = true
    keepSnapshot()
  }

  /** Nothing of a former user stays, and no load of theirs reports back. */
  function clear() {
    newest += 1
    inFlight = false
    isLoading.value = false
    refresh.rearm()
    portfolio.value = { id: portfolio.value.id, name: '' }
    dataShown.value = false
    holdingsState.value = 'idle'
  }
  onEvent('auth:logout', clear)
  onEvent('auth:user-switch', clear)

  function keepSnapshot() {
    writeSnapshot({
      portfolio: portfolio.value,
      assets: list.holdings.value,
      assetCardView: assetCardView.value,
      sortType: sortType.value,
    })
  }

  function retry() {
    if (inFlight) return
    refresh.rearm()
    void loadDetail('again')
  }

  return {
    ...list,
    portfolio,
    assetCardView: chosenByUser(assetCardView),
    sortType: chosenByUser(sortType),
    isLoading,
    isSlow: refresh.isSlow,
    hasFailed: refresh.hasFailed,
    /** What stands in place of an empty list. */
    listState: computed(() =>
      holdingsState.value === 'idle' || (isLoading.value && holdingsState.value === 'failed')
        ? ('loading' as const)
        : holdingsState.value,
    ),
    holdingsLoaded: computed(() => holdingsState.value === 'ready'),
    open,
    loadDetail,
    fetchPortfolio,
    keepSnapshot,
    retry,
  }
}
