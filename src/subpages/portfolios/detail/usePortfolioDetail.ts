import { computed, watch } from 'vue'
import { getPortfolio, getPortfolios, type Portfolio } from '@/api/portfolios'
import { usePortfolioDisplay } from '@/components/assets/usePortfolioDisplay'
import { usePortfolioHoldings } from '@/components/assets/usePortfolioHoldings'
import { useTotalsPolling } from '@/components/assets/useTotalsPolling'
import { useQuery } from '@/composables/useQuery'
import { showToast } from '@/platform/dialogs'
import { usePage } from '@/platform/pageLifecycle'
import { devicePersister } from '@/utils/devicePersister'

const copy = devicePersister<{ id: string }, Portfolio>('portfolio', { maxCopies: 5 })
/** Finds the portfolio in the stored list, from which most users open it. */
const findInList = (id: string) =>
  devicePersister<object, Portfolio[]>('portfolios')
    .read({}, getPortfolios.path)
    ?.find((each) => each.id === id)

/** A portfolio with its holdings and display settings. Shows the stored copies until the responses arrive. */
export function usePortfolioDetail(id: string) {
  const holdings = usePortfolioHoldings(() => id)
  const totals = useTotalsPolling<Portfolio>()
  const portfolio = useQuery(getPortfolio, () => (id ? { id } : undefined), {
    persister: { ...copy, read: (params, path) => copy.read(params, path) ?? findInList(id) },
    pollWhile: totals.areBehind,
  })
  totals.watchTotals(holdings, portfolio)
  const display = usePortfolioDisplay(() => id)

  const figures = [portfolio, holdings]
  /** A refetch failed, so the figures may be outdated. Holdings that were never loaded show their own error. */
  const hasFailed = computed(
    () => Boolean(portfolio.data.value) && figures.some(({ data, problem }) => data.value && problem.value),
  )
  const page = usePage()
  watch(hasFailed, (failed) => {
    if (failed && page.visible.value) showToast({ title: '刷新失败，可下拉重试' })
  })

  return {
    portfolio,
    holdings,
    hasFailed,
    isFetching: computed(() => figures.some((query) => query.isFetching.value)),
    reload: () => Promise.all([...figures, display.stored].map((query) => query.reload())),
  }
}
