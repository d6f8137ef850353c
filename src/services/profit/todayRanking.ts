import type { TodayProfitRanking } from '@/api/profitRanks'

/** E.g. "5月3日收益详情", with the date of the figures. */
export function todayTitle(ranking?: Partial<TodayProfitRanking>): string {
  const [, month, day, ...more] = (ranking?.effective_date || ranking?.date || '').split('-').map(Number)
  return month && day && !more.length ? `${month}月${day}日收益详情` : '收益详情'
}

/** How many holdings have today's profit. Those added today won't get one. */
export function todayProgress(ranking: TodayProfitRanking) {
  const { pnl_mode, updated_count: updated = 0, total_count: total = 0 } = ranking
  const isUpdating = pnl_mode === 'live' && updated + (ranking.pending_no_baseline_count ?? 0) < total
  return {
    isUpdating,
    label: isUpdating ? '持续更新中' : '更新已完成',
    count: total > 0 ? `已更新 ${updated}/${total}` : '',
    /** Links to a page that explains why some profits are missing. */
    explains: pnl_mode === 'settled' && updated < total,
  }
}
