import { computed, nextTick, shallowRef, type Ref } from 'vue'
import { createAsset, deleteAsset, getAssets } from '@/api/assets'
import type { FirstBuyPayload, SnapshotPayload } from '@/api/catalogue'
import { showFormatError } from '@/components/trades/record-form/messages'
import { useFieldLock } from '@/composables/useFieldLock'
import { useLeaveLater } from '@/composables/useLeaveLater'
import { useMutation, type MutationContext } from '@/composables/useMutation'
import { showDialog, showToast } from '@/platform/dialogs'
import { statusOf } from '@/platform/http'
import {
  collectFilledFields,
  firstBuyPayload,
  isSameHolding,
  snapshotPayload,
  type NewHoldingForm,
} from '@/services/catalogue/newHolding'
import { findMalformed, findProblem, type Problem } from '@/services/catalogue/newHoldingProblems'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'
import { getTodayString } from '@/utils/format'
import { explain, serverReason, showSuccess } from '@/utils/toast'

/** Validates the form and adds the holding. The form can only be submitted successfully once. */
export function useAddAssetSubmission(
  form: NewHoldingForm,
  options: {
    attemptId: string
    problem: Ref<Problem | undefined>
    report: (event: string, properties: Record<string, unknown>) => void
    findExchangeRate: () => Promise<unknown>
    /** Resolves when the requests that fill in fields have finished: payment account, date and price. */
    lookupsSettled: () => Promise<unknown>
    explainNegativeCost: () => void
  },
) {
  const { report } = options
  const openedAt = Date.now()
  const visit = { submitted: false, succeeded: false, failures: 0 }
  const facts = () => ({
    ...collectFilledFields(form),
    duration_ms: Date.now() - openedAt,
    validate_fail_count: visit.failures,
  })

  const { mutate, isSubmitDisabled } = useMutation({ single: true })
  const lockFields = useFieldLock()
  const isChecking = shallowRef(false)
  const submitting = computed(() => isChecking.value || isSubmitDisabled.value)
  const leaveLater = useLeaveLater(500)

  async function submit() {
    if (!form.asset.id || submitting.value) return
    isChecking.value = true
    const unlock = lockFields()
    const draft = await check().finally(() => {
      isChecking.value = false
      unlock()
    })
    if (draft && (await add(draft))) leaveLater()
  }

  /** Returns a copy of the valid form. If it is invalid, shows the error and returns undefined. */
  async function check(): Promise<NewHoldingForm | undefined> {
    await options.lookupsSettled()
    const draft = JSON.parse(JSON.stringify(form)) as NewHoldingForm
    // Reset the error first, so that the same field is scrolled into view again.
    options.problem.value = undefined
    await nextTick()
    let problem = findMalformed(draft)
    if (!problem) {
      if (!(await confirmNamelessGold(draft))) return undefined
      problem = findProblem(draft, getTodayString())
    }
    if (problem?.kind === 'rate') {
      await options.findExchangeRate()
      draft.exchangeRate = form.exchangeRate
      problem = findProblem(draft, getTodayString())
    }
    if (!problem) return draft
    await showProblem(problem)
    return undefined
  }

  async function confirmNamelessGold({ asset, alias }: NewHoldingForm): Promise<boolean> {
    if (asset.type !== 'gold' || !asset.isAdded || alias.trim()) return true
    const { confirm } = await showDialog({
      title: '建议填写名称',
      content: '你已添加过黄金。填写「名称」（如“工行积存金”）可区分不同渠道的持仓。仍要直接保存吗？',
      cancelText: '去填写',
      confirmText: '仍要保存',
    })
    return confirm
  }

  async function showProblem(problem: Problem) {
    const { field, message, kind } = problem
    if (field) {
      visit.failures += 1
      report('add_asset_validate_fail', { field })
    }
    if (kind === 'format') await showFormatError(message)
    options.problem.value = problem
    // Wait until the field is in view, because a sheet may cover the page next.
    await nextTick()
    if (kind === 'negative-cost') options.explainNegativeCost()
    else if (kind === 'rate') {
      const wrong = form.mode === 'transaction' ? '成本' : '金额'
      await explain(
        '汇率获取失败',
        `没能获取 ${message} 兑人民币的汇率，此刻保存会把${wrong}记错。请检查网络后重试。`,
      )
    } else if (!kind) showToast({ title: message, duration: 2000 })
  }

  /**
   * The ids of the portfolio's holdings before the first request. After a lost response, only a holding with another
   * id can be the one that was added.
   */
  let before: Set<string> | undefined

  async function findStoredHolding(sent: FirstBuyPayload | SnapshotPayload, today: string) {
    const params = { portfolio_id: sent.portfolio_id }
    const holdings = await call(getAssets, params, { errorDisplay: 'silent' })
    const earlierIds = (before ??= new Set(holdings.map(({ id }) => id)))
    return holdings.find((holding) => !earlierIds.has(holding.id) && isSameHolding(holding, sent, today))
  }

  async function confirmAnother(): Promise<boolean> {
    const { confirm } = await showDialog({
      title: '这项资产可能已经添加',
      content: '组合里刚刚多了一项同样的资产，份额和日期都对得上。\n\n确认还要再添加一项吗？',
      cancelText: '返回检查',
      confirmText: '仍然添加',
    })
    return confirm
  }

  async function add(draft: NewHoldingForm): Promise<boolean> {
    const today = getTodayString()
    const body = draft.mode === 'transaction' ? firstBuyPayload(draft) : snapshotPayload(draft, today)
    async function send(context: MutationContext) {
      before ??= new Set()
      try {
        return await call(createAsset, { body }, context)
      } catch (failure) {
        reportFailure(failure, draft)
        throw failure
      }
    }

    visit.submitted = true
    report('add_asset_submit', { ...facts(), submit_mode: draft.mode })
    const result = await mutate({
      name: '这项资产',
      draft: body,
      send,
      findDuplicate: () => findStoredHolding(body, today),
      allowDuplicate: confirmAnother,
      undo: ({ id }, context) => call(deleteAsset, { id }, context),
      onSuccess: () => reportSuccess(draft),
      errorText: '添加失败',
    })
    if (result) showSuccess('添加成功')
    return Boolean(result)
  }

  function reportSuccess({ asset, mode }: NewHoldingForm) {
    visit.succeeded = true
    analytics.track('asset_add', {
      asset_type: asset.type,
      asset_name: asset.name,
      source: 'add_asset_page',
      channel: 'manual',
      attempt_id: options.attemptId,
      is_exchange_traded: asset.is_exchange_traded,
      add_mode: mode,
    })
    useUserStore()
      .fetchUserInfo()
      .catch(() => {})
  }

  function reportFailure(failure: unknown, { mode }: NewHoldingForm) {
    const { errMsg = '' } = failure as { errMsg?: string }
    report('add_asset_submit_fail', {
      http_status: statusOf(failure) ?? 0,
      reason: (serverReason(failure) || errMsg).slice(0, 80),
      submit_mode: mode,
      duration_ms: Date.now() - openedAt,
    })
  }

  /** Called when the page closes: reports to the usage statistics if no holding was added. */
  function reportAbandoned() {
    if (!visit.succeeded) report('add_asset_abandon', { ...facts(), submitted: visit.submitted })
  }

  return { submitting, submit, reportAbandoned }
}
