import { expect, test } from 'vitest'
import { useDividendTaxCalc } from './useDividendTaxCalc'

test('calculates tax or received amount from the one that was typed last', () => {
  let gross = 100
  const calc = useDividendTaxCalc(() => gross)
  expect([calc.autoActual.value, calc.effectiveActual.value]).toEqual(['100.00', '100.00'])
  calc.taxInput.value = '20'
  expect(calc.effectiveActual.value).toBe('80.00')
  calc.onActualInput()
  expect([calc.actualInput.value, calc.autoTax.value]).toEqual(['80.00', '20.00'])
  calc.actualInput.value = '85'
  expect([calc.autoTax.value, calc.effectiveActual.value]).toEqual(['15.00', '85'])
  calc.onTaxInput()
  expect([calc.taxInput.value, calc.effectiveActual.value]).toEqual(['20', '80.00'])

  calc.taxInput.value = '150'
  expect(calc.autoActual.value).toBe('0.00')
  calc.setActual('90')
  expect(calc.autoTax.value).toBe('10.00')
  calc.setActual()
  expect([calc.autoTax.value, calc.effectiveActual.value]).toEqual(['', ''])
  gross = 0
  calc.setActual('95')
  expect([calc.autoTax.value, calc.effectiveActual.value]).toEqual(['', '95'])
  calc.resetTaxCalc()
  expect([calc.activeField.value, calc.autoActual.value]).toEqual(['tax', ''])
})
