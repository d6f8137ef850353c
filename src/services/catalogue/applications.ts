import type { FeedbackSubmission } from '@/api/feedback'

/** Requests to add an asset to the catalogue. They are sent as feedback. */

export const applyMarkets = ['A股', '港股', '美股', '其它']
export const applyTypes = ['股票', '基金', '可转债', '黄金', '其它']

export interface AssetApplication {
  assetCode: string
  market: string
  assetType: string
  assetName: string
  remark: string
}

export function applicationProblem(form: AssetApplication): string {
  if (!form.assetCode.trim()) return '请输入资产代码'
  if (!form.market) return '请选择市场'
  return form.assetType ? '' : '请选择资产类型'
}

export function assetApplication(form: AssetApplication, device: object | null): FeedbackSubmission {
  const content = [
    '【资产申请】',
    `资产代码：${form.assetCode}`,
    `市场：${form.market}`,
    `资产类型：${form.assetType}`,
    `资产名称：${form.assetName || '未填写'}`,
    `备注：${form.remark || '无'}`,
  ].join('\n')
  return { type: 'asset_apply', content, device_info: device }
}

/** A request for an index that isn't supported yet. */
export const indexApplication = (name: string, code: string, device: object | null): FeedbackSubmission => ({
  type: 'index_apply',
  content: ['【指数申请】', `指数名称：${name}`, `指数代码：${code || '未填写'}`].join('\n'),
  device_info: device,
})
