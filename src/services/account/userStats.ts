import type { UserStats } from '@/records/account'
import { request } from '@/utils/request'

export function getUserStats(): Promise<UserStats | null> {
  return request<UserStats | null>({ url: '/auth/me/stats' })
}
