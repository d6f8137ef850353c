import { invalidates } from './queryCache'
import { storage } from './storage'

/** Records when this device last changed data behind the analysis pages. */

const writeMethods = ['POST', 'PUT', 'PATCH', 'DELETE']
export const isWrite = (method = 'GET') => writeMethods.includes(method.toUpperCase())

export function invalidatesAnalysisData(
  method: string | undefined,
  address: string,
  body?: unknown,
): boolean {
  const path = address.replace(/^https?:\/\/[^/]*/, '').replace(/^\/?(api\/v\d+\/)?/, '/')
  return isWrite(method) && !/\/preview\b/.test(path) && invalidates(path, body, '/analysis/')
}

export const markAnalysisDataChanged = () => storage.keep('analysis_data_dirty_at', Date.now())

/** In milliseconds since the epoch; 0 if nothing has changed yet. */
export const readAnalysisDirtyAt = () => Number(storage.get('analysis_data_dirty_at')) || 0
