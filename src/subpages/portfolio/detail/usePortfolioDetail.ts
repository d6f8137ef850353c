import { computed, watch } from 'vue'
import { usePortfolioDisplay } from '@/components/assets/usePortfolioDisplay'
import { usePortfolioHoldings } from '@/components/assets/usePortfolioHoldings'
import { useTotalsInStep } from '@/components/assets/useTotalsInStep'
import { useAnswer, type AnswerCopy } from '@/composables/useAnswer'
import { showToast } from '@/platform/dialogs'
import { usePage } from '@/platform/pageLife'
import { whenIdle } from '@/platform/window'
import { getPortfolio, type Portfolio } from '@/records/portfolios'
import { portfolioListCopy } from '@/services/portfolios/portfolioListCopy'
import { useUserStore } from '@/stores/user'
import { readSnapshot, writeSnapshot, type PortfolioDetailSnapshot } from './detailSnapshots'

/** As the list showed it, from which most people come. */
function listedPortfolio(id: string) {
  const data = portfolioListCopy.read()?.data.find((each) => each.id === id)
  return data && { data, timestamp: 0 }
}

/** One portfolio with its holdings and their display: shown from the last visit at once, then kept fresh. */
export function usePortfolioDetail(id: string) {
  const user = useUserStore()
  const snapshot = computed(() => readSnapshot(id))
  /** Three questions share one copy: each finds its part there, and the last one answered writes it. */
  const partOf = <Answer>(part: (known: PortfolioDetailSnapshot) => Answer): AnswerCopy<object, Answer> => ({
    read: () => snapshot.value && { data: part(snapshot.value), timestamp: 0 },
    keep,
  })

  const fromSnapshot = partOf((known) => known.portfolio)

  const holdings = usePortfolioHoldings(() => id, { copy: partOf(({ assets }) => assets) })
  const totals = useTotalsInStep<Portfolio>()
  const portfolio = useAnswer('portfolio', () => (id ? { id } : undefined), getPortfolio, {
    copy: { read: ({ id }) => fromSnapshot.read({}) ?? listedPortfolio(id), keep },
    pollWhile: totals.areBehind,
  })
  totals.follow(holdings, portfolio)

  const display = usePortfolioDisplay(() => id, {
    copy: partOf(({ assetCardView, sortType }) => ({
      asset_card_view: assetCardView,
      asset_sort: sortType,
    })),
  })

  function keep() {
    const [record, assets] = [portfolio.data.value, holdings.data.value]
    const isWhole = answers.every((answer) => !answer.isAsking.value && !answer.problem.value)
    if (!isWhole || !record || !assets) return
    const { density, sort } = display
    const snapshot = { portfolio: record, assets, assetCardView: density.value, sortType: sort.value }
    const owner = user.ledgerOwner
    // Writing down hundreds of holdings takes a while: first they are drawn.
    whenIdle(() => owner === user.ledgerOwner && writeSnapshot(snapshot))
  }

  const answers = [portfolio, holdings, display.stored]
  const figures = [portfolio, holdings]
  /** What is on screen may be old. */
  const hasFailed = computed(
    () => Boolean(portfolio.data.value) && figures.some((answer) => answer.problem.value),
  )
  const page = usePage()
  watch(hasFailed, (failed) => {
    if (failed && page.visible.value) showToast({ title: '刷新失败，可下拉重试' })
  })

  return {
    portfolio,
    holdings,
    hasFailed,
    isAsking: computed(() => figures.some((answer) => answer.isAsking.value)),
    reload: () => Promise.all(answers.map((answer) => answer.reload())),
  }
}
