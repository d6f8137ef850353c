import { useTemplateRef } from 'vue'
import { round } from '@/api/numbers'
import type PromptInput from '@/components/controls/prompt-input/prompt-input.vue'
import { useMutation, type MutationContext } from '@/composables/useMutation'
import { showToast } from '@/platform/dialogs'
import type { FeeRateSuggestion } from '@/services/trades/feeRate'
import { readNumber } from '@/utils/numberInput'
import { showSuccess } from '@/utils/toast'

interface FeeRatePrompt {
  suggestion: FeeRateSuggestion
  save: (rate: number, context: MutationContext) => unknown
  placeholder?: string
  /** Called if the user confirms an empty field. */
  clear?: () => unknown
  /** The toast after saving; empty if the page shows its own. */
  done?: string
}

/**
 * Asks for a fund's default subscription fee rate. `promptName` is the name of the template ref of the page's
 * PromptInput.
 */
export function useFeeRatePrompt(promptName: string) {
  const prompt = useTemplateRef<InstanceType<typeof PromptInput>>(promptName)
  const { mutate, isSaving } = useMutation()
  let current: FeeRatePrompt | undefined

  function openFeeRatePrompt(options: FeeRatePrompt): void {
    if (isSaving.value) return
    current = options
    const { kind, display } = options.suggestion
    prompt.value?.open({
      title: kind === 'update' ? '修改默认申购费率' : '设置默认申购费率',
      placeholder: options.placeholder ?? '如 0.1 表示 0.1%，0 表示免费',
      value: display,
      maxlength: 8,
      autoFocus: true,
    })
  }

  async function onFeeRateConfirm(text: string): Promise<void> {
    if (!current || isSaving.value) return
    if (!text) return void current.clear?.()
    const rate = readNumber(text)
    if (rate === undefined || rate < 0 || rate > 100) return showToast({ title: '请输入 0~100 的费率' })
    if (Math.abs(rate - round(rate, 4)) > 1e-9) return showToast({ title: '最多 4 位小数' })
    const { save, done } = current
    const result = await mutate({
      name: '默认费率',
      send: async (context) => save(rate, context),
      errorText: '保存失败，请重试',
    })
    if (result) showSuccess(done ?? '已设为默认费率')
  }

  return { openFeeRatePrompt, onFeeRateConfirm }
}
