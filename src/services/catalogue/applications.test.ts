import { expect, test } from 'vitest'
import { applicationProblem, assetApplication, indexApplication } from './applications'

const form = { assetCode: '0700', market: '港股', assetType: '股票', assetName: '', remark: '' }

test('sends what the user has filled in', () => {
  expect(assetApplication(form, null)).toEqual({
    type: 'asset_apply',
    content: '【资产申请】\n资产代码：0700\n市场：港股\n资产类型：股票\n资产名称：未填写\n备注：无',
    device_info: null,
  })
  expect(indexApplication('红利低波', '', null)).toMatchObject({
    type: 'index_apply',
    content: '【指数申请】\n指数名称：红利低波\n指数代码：未填写',
  })
})

test.each([
  [{}, ''],
  [{ assetCode: ' ', market: '' }, '请输入资产代码'],
  [{ market: '', assetType: '' }, '请选择市场'],
  [{ assetType: '' }, '请选择资产类型'],
])('validates an application with %j', (change, problem) =>
  expect(applicationProblem({ ...form, ...change })).toBe(problem),
)
