import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { useUserStore } from '@/stores/user'
import DividendTaxFields from './dividend-tax-fields.vue'
import { useDividendTaxCalc } from './useDividendTaxCalc'

test('hides the tax and the received amount of a stored dividend with the amounts', () => {
  setActivePinia(createPinia())
  useUserStore().setHideAssets(true)
  const tax = useDividendTaxCalc(() => 1770)
  for (const received of ['', '1700']) {
    if (received) tax.setActual(received)
    const fields = mount(DividendTaxFields, { props: { tax, symbol: '¥', stored: true } })
    const inputs = fields.findAll('input').map(({ element }) => element.value)
    expect([fields.text(), ...inputs].join()).not.toMatch(/7/)
    expect(fields.text()).toContain('¥****')
  }
})
