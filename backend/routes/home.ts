import { getActiveSurvey, getHomeStats, getHomeTrend } from '../../src/records/home'
import { homeStats } from '../books/home/homeStats'
import { homeTrend } from '../books/home/homeTrend'
import { serve, serveAnyone } from '../serve'

export const home = [
  serve(getHomeStats, ({ account }) => homeStats(account)),
  serve(getHomeTrend, ({ account, time_range = '1m' }) => homeTrend(account, time_range)),
  serveAnyone(getActiveSurvey, () => ({ survey: null })),
]
