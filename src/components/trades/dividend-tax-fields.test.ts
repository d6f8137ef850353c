import { flushPromises, mount } from '@vue/test-utils'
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

test('lets the user type at once after a tap on the calculated amount', async () => {
  setActivePinia(createPinia())
  const tax = useDividendTaxCalc(() => 500)
  tax.taxInput.value = '50.25'
  const fields = mount(DividendTaxFields, { props: { tax, symbol: '¥' }, attachTo: document.body })
  for (const amount of ['¥449.75', '¥50.25']) {
    await fields
      .findAll('button')
      .find((button) => button.text() === amount)!
      .trigger('click')
    await flushPromises()
    const field = document.activeElement as HTMLInputElement
    expect(field.value.slice(field.selectionStart!, field.selectionEnd!)).toBe(amount.slice(1))
  }
  fields.unmount()
})
