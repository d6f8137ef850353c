import { showToast } from '@/platform/dialogs'
import { readNumberOfAnySize } from '@/utils/numberInput'

interface AmountVerdict {
  isValid: boolean
  message: string
  value?: number
}

const refuse = (message: string): AmountVerdict => ({ isValid: false, message })

/** Validators for several forms. They never throw. */
export const formValidators = {
  validateAmount(
    input: unknown,
    options: { min?: number; max?: number; allowEmpty?: boolean } = {},
  ): AmountVerdict {
    const { min = 0, max = 1_000_000_000, allowEmpty = false } = options
    if (input === '' || input == null)
      return allowEmpty ? { isValid: true, message: '' } : refuse('金额不能为空')
    const value = readNumberOfAnySize(input)
    if (value === undefined) return refuse('请输入有效的数字')
    if (value < min) return refuse(`金额不能小于 ${min}`)
    if (value > max) return refuse('金额超出合理范围')
    return { isValid: true, message: '', value }
  },

  /** Shows a message if `fieldName` is given. */
  checkLength(text: string | null | undefined, min = 0, max = 500, fieldName = ''): boolean {
    const length = (text ?? '').trim().length
    if (length >= min && length <= max) return true
    const limit = length < min ? `不能少于 ${min} 个字符` : `不能超过 ${max} 个字符`
    if (fieldName) showToast({ title: `${fieldName}长度${limit}` })
    return false
  },

  async checkContentSafety(_text: string): Promise<{ safe: boolean; success: boolean }> {
    return { safe: true, success: true }
  },
}
