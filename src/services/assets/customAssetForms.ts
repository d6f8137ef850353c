/** The types of custom assets, in display order. */
export const customAssetForms = [
  { value: 'deposit', label: '存款' },
  { value: 'wealth', label: '理财' },
  { value: 'cash', label: '现金' },
  { value: 'fund', label: '基金' },
  { value: 'bond', label: '债券' },
  { value: 'equity', label: '股票股权' },
  { value: 'precious_metal', label: '贵金属' },
  { value: 'receivable', label: '应收款' },
  { value: 'provident_fund', label: '公积金' },
  { value: 'pension', label: '社保年金' },
  { value: 'business', label: '经营资产' },
  { value: 'other', label: '其他' },
] as const

export function getCustomAssetFormLabel(value: string | null | undefined): string {
  return customAssetForms.find((form) => form.value === value)?.label ?? ''
}
