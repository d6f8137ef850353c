import { nextTick, ref, type Ref } from 'vue'
import { tell, tellFormatProblem } from '@/components/trades/record-form/messages'
import { useLeaveLater } from '@/composables/useLeaveLater'
import { showDialog, showToast } from '@/platform/dialogs'
import {
  collectFilledFields,
  firstBuyPayload,
  snapshotPayload,
  type NewHoldingForm,
} from '@/services/catalogue/newHolding'
import { findMalformed, findProblem, type Problem } from '@/services/catalogue/newHoldingProblems'
import { useChartCacheStore } from '@/stores/chartCache'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { getTodayString } from '@/utils/format'
import { request } from '@/utils/request'
import { isTimeout, serverReason, showSuccess } from '@/utils/toast'

/** Checks the form and adds the holding: one press, one holding. */
export function useAddAssetSubmission(
  form: NewHoldingForm,
  options: {
    attemptId: string
    problem: Ref<Problem | undefined>
    report: (event: string, properties: Record<string, unknown>) => void
    loadExchangeRate: () => Promise<void>
    explainNegativeCost: () => void
  },
) {
  const { report } = options
  /** Taken from the press until the page is gone, or until the holding couldn't be added. */
  const submitting = ref(false)
  const openedAt = Date.now()
  const visit = { submitted: false, succeeded: false, failures: 0 }
  const leaveLater = useLeaveLater(500)
  const facts = () => ({
    ...collectFilledFields(form),
    duration_ms: Date.now() - openedAt,
    validate_fail_count: visit.failures,
  })

  async function submit() {
    if (!form.asset.id || submitting.value) return
    submitting.value = true
    const added = (await isReady()) && (await add())
    if (added) leaveLater()
    else submitting.value = false
  }

  async function isReady(): Promise<boolean> {
    // A field that is still wrong is pointed out anew.
    options.problem.value = undefined
    await nextTick()
    let problem = findMalformed(form)
    if (!problem) {
      if (!(await confirmNamelessGold())) return false
      problem = findProblem(form, getTodayString())
    }
    if (problem?.kind === 'rate') {
      await options.loadExchangeRate()
      problem = findProblem(form, getTodayString())
    }
    if (problem) await tellProblem(problem)
    return !problem
  }

  async function confirmNamelessGold(): Promise<boolean> {
    if (form.asset.type !== 'gold' || !form.asset.isAdded || form.alias.trim()) return true
    const { confirm } = await showDialog({
      title: '建议填写名称',
      content: '你已添加过黄金。填写「名称」（如“工行积存金”）可区分不同渠道的持仓。仍要直接保存吗？',
      cancelText: '去填写',
      confirmText: '仍要保存',
    })
    return confirm
  }

  async function tellProblem(problem: Problem) {
    const { field, message, kind } = problem
    if (field) {
      visit.failures += 1
      report('add_asset_validate_fail', { field })
    }
    if (kind === 'format') await tellFormatProblem(message)
    options.problem.value = problem
    // The field comes into sight before a sheet lies over it.
    await nextTick()
    if (kind === 'negative-cost') options.explainNegativeCost()
    else if (kind === 'rate') {
      const wrong = form.mode === 'transaction' ? '成本' : '金额'
      await tell(
        '汇率获取失败',
        `没能获取 ${message} 兑人民币的汇率，此刻保存会把${wrong}记错。请检查网络后重试。`,
      )
    } else if (!kind) showToast({ title: message, duration: 2000 })
  }

  async function add(): Promise<boolean> {
    visit.submitted = true
    report('add_asset_submit', { ...facts(), submit_mode: form.mode })
    const data = form.mode === 'transaction' ? firstBuyPayload(form) : snapshotPayload(form, getTodayString())
    try {
      await request({ url: '/assets/', method: 'POST', data, errorDisplay: 'silent' })
    } catch (error) {
      tellFailure(error)
      return false
    }
    visit.succeeded = true
    showSuccess('添加成功')
    analytics.track('asset_add', {
      asset_type: form.asset.type,
      asset_name: form.asset.name,
      source: 'add_asset_page',
      channel: 'manual',
      attempt_id: options.attemptId,
      is_exchange_traded: form.asset.is_exchange_traded,
      add_mode: form.mode,
    })
    useUserStore()
      .fetchUserInfo()
      .catch(() => {})
    useChartCacheStore().clearAllCache()
    return true
  }

  function tellFailure(error: unknown) {
    console.error('添加资产失败', error)
    const reason = serverReason(error)
    const { statusCode = 0, errMsg = '' } = error as { statusCode?: number; errMsg?: string }
    report('add_asset_submit_fail', {
      http_status: statusCode,
      reason: (reason || errMsg).slice(0, 80),
      submit_mode: form.mode,
      duration_ms: Date.now() - openedAt,
    })
    if (isTimeout(error)) {
      void tell(
        '添加超时',
        '网络有点慢，没有等到结果，资产可能已经添加。请先回组合里看一眼，再决定要不要重试。',
      )
    } else showToast({ title: reason || '添加失败', duration: 2500 })
  }

  /** The visit ends without a new holding. */
  function reportAbandoned() {
    if (!visit.succeeded) report('add_asset_abandon', { ...facts(), submitted: visit.submitted })
  }

  return { submitting, submit, reportAbandoned }
}
