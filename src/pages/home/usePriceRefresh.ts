import { shallowRef } from 'vue'
import { refreshAllPrices } from '@/api/portfolios'
import { showToast } from '@/platform/dialogs'
import { statusOf } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'
import { serverReason } from '@/utils/toast'

const pause = 60_000

/**
 * Makes the backend fetch the latest prices of all holdings, at most once a minute. The figures are then refetched
 * automatically.
 */
export function usePriceRefresh() {
  const user = useUserStore()
  const isRunning = shallowRef(false)
  let endedAt = 0

  async function refresh(): Promise<void> {
    if (isRunning.value) return
    if (!user.isLoggedIn) return showToast({ title: '演示模式无需刷新' })
    const remaining = pause - (Date.now() - endedAt)
    if (remaining > 0) return showToast({ title: `刷新太频繁，请${Math.ceil(remaining / 1000)}秒后再试` })
    isRunning.value = true
    const message = await fetchPrices()
    if (message) showToast({ title: message, duration: 2000 })
    isRunning.value = false
    endedAt = Date.now()
  }

  return { isRunning, refresh }
}

/** Resolves to the toast's text; undefined if the session has expired, as the sign-in page then opens. */
async function fetchPrices(): Promise<string | undefined> {
  try {
    // Retries are safe, as they only fetch the prices again.
    const response = await call(refreshAllPrices, { body: {} }, { retryCount: 3, errorDisplay: 'silent' })
    if (!response.success) return '刷新失败'
    const count = response.total_updated ?? response.updated_portfolios ?? 0
    analytics.track('global_refresh', { updated_count: count })
    return `更新成功: ${count}个资产`
  } catch (error) {
    console.error('全局刷新失败', error)
    const statusCode = statusOf(error)
    if (statusCode === 401) return undefined
    return statusCode === 403 ? serverReason(error) || '权限不足' : '刷新失败'
  }
}
