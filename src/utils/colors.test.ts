import { expect, it } from 'vitest'
import { readColor, withRecentColor } from './colors'

it('reads colours and remembers the last ten', () => {
  expect([' #abCDef ', '#abc', 'red', '#12345g'].map(readColor)).toEqual([
    '#abCDef',
    undefined,
    undefined,
    undefined,
  ])
  const ten = Array.from({ length: 10 }, (_, index) => `#00000${index}`)
  expect(withRecentColor(ten, '#000003').slice(0, 2)).toEqual(['#000003', '#000000'])
  expect(withRecentColor(ten, '#ffffff')).toHaveLength(10)
})
