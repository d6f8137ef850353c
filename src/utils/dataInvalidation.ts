import { storage } from './storage'

/** When the figures behind the analysis views last changed, so that these know to load anew. */

const writeMethods = ['POST', 'PUT', 'PATCH', 'DELETE']
const changingSegments = [
  'transactions',
  'simple-transactions',
  'assets',
  'portfolios',
  'recurring-plans',
  'pending-transactions',
  'imports',
  'tags',
  'liabilities',
  'liability-transactions',
  'liability-repayment-plans',
  'settings',
]

export const isWrite = (method = 'GET') => writeMethods.includes(method.toUpperCase())

export function invalidatesAnalysisData(method: string | undefined, address: unknown): boolean {
  if (!isWrite(method)) return false
  const path = String(address ?? '')
    .trim()
    .replace(/^.*?:\/\/[^/]*/, '')
    .replace(/[?#].*$/, '')
    .replace(/^\/+|\/+$/g, '')
    .replace(/^api\/v\d+\/?/i, '')
    .toLowerCase()
  const segments = path.split('/')
  const [first = '', second] = segments
  // Another account's books may have come along.
  if (first === 'auth') return second === 'bind'
  if (first !== 'analysis') return changingSegments.includes(first)
  return second !== 'preview' && !(second === 'charts' && segments.at(-1) === 'preview')
}

export function markAnalysisDataChanged(): void {
  try {
    storage.set('analysis_data_dirty_at', Date.now())
  } catch (error) {
    console.warn('[dataInvalidation] 写入分析失效标记失败:', error)
  }
}

/** In milliseconds since the epoch; 0 when nothing changed yet. */
export function readAnalysisDirtyAt(): number {
  const stored = Number(storage.get('analysis_data_dirty_at'))
  return Number.isFinite(stored) && stored > 0 ? stored : 0
}
