import { ref, useTemplateRef } from 'vue'
import type PromptInput from '@/components/prompt-input/prompt-input.vue'
import { showToast } from '@/platform/dialogs'
import type { FeeRateSuggestion } from '@/services/feeRate'
import { updateAssetSubscriptionFeeRate } from '@/services/holdings'
import { analytics } from '@/utils/analytics'
import { readNumber } from '@/utils/number-input'
import { showSaveError, showSuccess } from '@/utils/toast'

interface Request {
  assetId: string
  /** Where the offer stood, for telemetry. */
  source: string
  suggestion: FeeRateSuggestion
  onSaved: (rate: number) => void
}

/** Asks for a fund's default subscription fee rate and keeps it; `promptName` is the ref of the page's prompt. */
export function useFeeRatePrompt(promptName: string) {
  const prompt = useTemplateRef<InstanceType<typeof PromptInput>>(promptName)
  const saving = ref(false)
  let asked: Request | undefined

  function openFeeRatePrompt(request: Request): void {
    if (saving.value || !request.assetId) return
    asked = request
    const { kind, display } = request.suggestion
    prompt.value?.open({
      title: kind === 'update' ? '修改默认申购费率' : '设置默认申购费率',
      placeholder: '如 0.1 表示 0.1%，0 表示免费',
      value: display,
      maxlength: 8,
    })
  }

  async function onFeeRateConfirm(text: string): Promise<void> {
    if (!text || !asked || saving.value) return
    const { assetId, source, onSaved } = asked
    const rate = readNumber(text)
    if (rate === undefined || rate < 0 || rate > 100) return showToast({ title: '请输入 0~100 的费率' })
    if (Math.abs(rate - Number(rate.toFixed(4))) > 1e-9) return showToast({ title: '最多 4 位小数' })
    saving.value = true
    try {
      await updateAssetSubscriptionFeeRate(assetId, rate)
      analytics.track('asset_fee_rate_set', {
        asset_id: assetId,
        source,
        action: rate === 0 ? 'set_zero' : 'set_positive',
      })
      onSaved(rate)
      showSuccess('已设为默认费率')
    } catch (error) {
      showSaveError(error)
    } finally {
      saving.value = false
    }
  }

  return { openFeeRatePrompt, onFeeRateConfirm }
}
