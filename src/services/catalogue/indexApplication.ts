import { request } from '@/utils/request'

export interface IndexApplication {
  index_name?: string
  index_code?: string
  device_info?: unknown
}

/** Asks the operators to add an index; it travels as feedback. */
export function submitIndexApplication(application: IndexApplication): Promise<unknown> {
  const content = [
    '【指数申请】',
    `指数名称：${application.index_name ?? ''}`,
    `指数代码：${application.index_code || '未填写'}`,
  ].join('\n')
  return request({
    url: '/feedback/',
    method: 'POST',
    data: { type: 'index_apply', content, device_info: application.device_info },
  })
}
