import { expect, test } from 'vitest'
import { buildFeeItemList, noFeeItemPrefs, readFeeItemPrefs, toFeeItemPrefs } from './feeItems'

const items = [
  { key: 'commission', label: '佣金', optional: false },
  { key: 'stamp', label: '印花税', optional: false },
  { key: 'other', label: '其他费', optional: true },
]

test('reads valid preferences from any stored value', () => {
  expect(readFeeItemPrefs(undefined, 'hk_connect')).toEqual(noFeeItemPrefs)
  const setting = { hk_connect: { hidden: ['a', 3, null], enabled: 'x', labels: { a: '甲', b: 1 } } }
  expect(readFeeItemPrefs(setting, 'hk_connect')).toEqual({
    hidden: ['a'],
    enabled: [],
    order: [],
    labels: { a: '甲' },
  })
})

test("reads back the user's arrangement unchanged", () => {
  const rows = buildFeeItemList(items, noFeeItemPrefs)
  expect(rows.map((row) => row.visible)).toEqual([true, true, false])
  const [commission, stamp, other] = rows as [(typeof rows)[0], (typeof rows)[0], (typeof rows)[0]]
  const arranged = [
    { ...other, visible: true, label: ' 平台费 ' },
    { ...stamp, visible: false },
    { ...commission, label: '佣金' },
  ]
  const prefs = toFeeItemPrefs(arranged)
  expect(prefs).toEqual({
    order: ['other', 'stamp', 'commission'],
    labels: { other: '平台费' },
    enabled: ['other'],
    hidden: ['stamp'],
  })
  expect(buildFeeItemList(items, prefs).map(({ label, visible }) => [label, visible])).toEqual([
    ['平台费', true],
    ['印花税', false],
    ['佣金', true],
  ])
})
