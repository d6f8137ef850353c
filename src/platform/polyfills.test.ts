import { expect, test } from 'vitest'
import { installPolyfills } from './polyfills'

test('replacements for missing methods return the same results', () => {
  const responses = () => [
    [[1, 2, 3].at(-1), [1, 2, 3].at(0), [1].at(3), 'ab'.at(-2)],
    [[1, 2, 3, 4].findLast((item) => item % 2 === 1), [1].findLast((item) => item > 1)],
    [[3, 1, 2].toSorted((one, other) => one - other), ['b', 'a'].toSorted(), [1, 2].toReversed()],
    [[1, 2, 3].toSpliced(1, 1, 8, 9), [1, 2, 3].toSpliced(-1, 1)],
    [Object.hasOwn({ a: 1 }, 'a'), Object.hasOwn({}, 'toString')],
  ]
  const own = responses()
  const newer: [object, string[]][] = [
    [Array.prototype, ['at', 'findLast', 'toReversed', 'toSorted', 'toSpliced']],
    [String.prototype, ['at']],
    [Object, ['hasOwn']],
  ]
  const kept = newer.flatMap(([target, names]) =>
    names.map((name) => [target, name, Reflect.getOwnPropertyDescriptor(target, name)!] as const),
  )
  for (const [target, name] of kept) Reflect.deleteProperty(target, name)
  installPolyfills()
  const added = responses()
  const isAdded = kept.every(
    ([target, name, method]) => Reflect.getOwnPropertyDescriptor(target, name)?.value !== method.value,
  )
  for (const [target, name, method] of kept) Reflect.defineProperty(target, name, method)

  expect(isAdded).toBe(true)
  expect(added).toEqual(own)
})
