import { getChartData } from '@/api/charts'
import type { RequestOf } from '@/api/endpoint'
import { call, type CallOptions } from '@/utils/call'

/** Rejects if the service couldn't calculate the chart, so that pages keep the data on screen or offer a retry. */
export async function fetchChartData(params: RequestOf<typeof getChartData>, options: CallOptions) {
  const response = await call(getChartData, params, options)
  if (!response.success) throw new Error('the chart could not be calculated')
  return response
}
