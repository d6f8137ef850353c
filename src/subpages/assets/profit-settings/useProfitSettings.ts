import { computed, onScopeDispose, shallowReactive } from 'vue'
import {
  getProfitConfig,
  getXirrConfig,
  recalculateProfit,
  setProfitDisplay,
  setXirr,
} from '@/api/assetHistory'
import { getAsset } from '@/api/assets'
import { readFigure } from '@/api/numbers'
import { useAsset } from '@/components/assets/useAsset'
import { useMutation, type MutationContext } from '@/composables/useMutation'
import { useQuery } from '@/composables/useQuery'
import { showDialog, showToast } from '@/platform/dialogs'
import { navigateTo } from '@/platform/pages'
import { calibrationPage } from '@/services/assets/alignment'
import { isComputed, profitGapMessage, profitNames, type ProfitKind } from '@/services/assets/profitSettings'
import { call } from '@/utils/call'
import { useComputing } from './useComputing'

type Switch = ProfitKind | 'xirr'
const silent = { errorDisplay: 'silent' } as const

/** The three profit figures of an asset: which are shown, and whether they are calculated. */
export function useProfitSettings(id: string) {
  const getParams = () => (id ? { id } : undefined)
  const query = useAsset(getParams)
  const config = useQuery(getProfitConfig, getParams)
  const xirr = useQuery(getXirrConfig, getParams)
  const profits = useMutation()
  const annual = useMutation()

  /** The user's choices, until they are saved. */
  const chosen = shallowReactive<Partial<Record<Switch, boolean>>>({})
  const stored = computed<Record<Switch, boolean>>(() => ({
    cost: query.data.value?.enable_cost_pnl === true,
    cumulative: query.data.value?.enable_cumulative_pnl === true,
    xirr: (xirr.data.value ?? query.data.value)?.xirr_enabled === true,
  }))
  const isOn = (which: Switch) => chosen[which] ?? stored.value[which]

  /** The number of changes by the user, to recognise responses that still contain the old settings. */
  let changes = 0
  /** Shows a response and returns whether its figure is calculated. Ignores it if the user has changed a switch since. */
  async function poll<Data>(
    shown: { change(edit: () => Data): void },
    request: Promise<Data>,
    hasFigure: (fresh: Data) => boolean,
  ): Promise<boolean> {
    const before = changes
    const fresh = await request
    if (changes !== before) return false
    shown.change(() => fresh)
    return hasFigure(fresh)
  }
  const fetchProfit = (kind: ProfitKind) =>
    poll(query, call(getAsset, { id }, silent), (asset) => isComputed(kind, asset))
  const fetchXirr = () =>
    poll(xirr, call(getXirrConfig, { id }, silent), (fresh) => readFigure(fresh.xirr) !== undefined)
  const isChanging = () => profits.isSaving.value || annual.isSaving.value
  const computing = {
    cost: useComputing(() => fetchProfit('cost'), isChanging),
    cumulative: useComputing(() => fetchProfit('cumulative'), isChanging),
    xirr: useComputing(fetchXirr, isChanging),
  }

  async function mayTurnOff(name: string): Promise<boolean> {
    const content = `关闭后资产将不再展示${name}。已计算的数据不会丢失，可随时重新开启。`
    return (await showDialog({ title: `关闭${name}`, content, confirmText: '关闭', cancelText: '取消' }))
      .confirm
  }

  async function explainGap(kind: ProfitKind) {
    const { confirm } = await showDialog({
      title: `暂无法开启${profitNames[kind].name}`,
      content: profitGapMessage(kind, config.data.value ?? {}),
      confirmText: '去校准',
      cancelText: '知道了',
    })
    if (confirm) void navigateTo(...calibrationPage(query.data.value!))
  }

  async function changeProfit(kind: ProfitKind, on: boolean) {
    const { name } = profitNames[kind]
    if (profits.isSaving.value || (!on && !(await mayTurnOff(name)))) return
    const { cost_recalcable, cum_recalcable } = config.data.value ?? {}
    if (on && (kind === 'cost' ? cost_recalcable : cum_recalcable) === false) return explainGap(kind)
    chosen[kind] = on
    changes += 1
    computing[kind].stop()
    const body = kind === 'cost' ? { enable_cost_pnl: on } : { enable_cumulative_pnl: on }
    const result = await profits.mutate({
      name: `${name}设置`,
      draft: [id, body],
      errorText: '设置失败',
      send: (context: MutationContext) => call(setProfitDisplay, { id, body }, context),
    })
    const isRefused = result?.response?.success === false
    if (result && !isRefused) {
      showToast({ title: `${name}已${on ? '开启' : '关闭'}` })
      if (on) void computing[kind].start()
      query.change((current) => ({ ...current, ...body }))
    }
    delete chosen[kind]
    if (isRefused) await explainGap(kind)
  }

  async function changeXirr(on: boolean) {
    if (annual.isSaving.value || (!on && !(await mayTurnOff('年化收益率')))) return
    chosen.xirr = on
    changes += 1
    computing.xirr.stop()
    const result = await annual.mutate({
      name: '年化收益率设置',
      draft: [id, on],
      errorText: '设置失败',
      send: (context) => call(setXirr, { id, body: { enabled: on } }, context),
    })
    if (result) {
      showToast({ title: on ? '年化已开启' : '年化已关闭' })
      if (on) void computing.xirr.start()
      xirr.change((current) => ({ ...current, xirr_enabled: on }))
      // Shown while `xirr` hasn't loaded.
      query.change((current) => ({ ...current, xirr_enabled: on }))
    }
    delete chosen.xirr
  }

  const recalculation = useMutation()
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))
  async function recalculate() {
    const result = await recalculation.mutate({
      name: '重算',
      errorText: '重算提交失败',
      send: (context) => call(recalculateProfit, { id }, context),
    })
    if (!result) return
    showToast({ title: '已提交重算，正在刷新' })
    // The response arrives before the new figures are calculated.
    timer = setTimeout(() => [query, config, xirr].forEach(({ reload }) => void reload()), 600)
  }

  return {
    query,
    config,
    xirr,
    isOn,
    changeProfit,
    changeXirr,
    recalculate,
    isComputing: (which: Switch) => computing[which].isComputing.value,
    isSavingXirr: annual.isSaving,
    isRecalculating: recalculation.isSaving,
  }
}
