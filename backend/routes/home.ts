import { daysBetween } from '../../src/api/days'
import {
  answerSurvey,
  dismissSurvey,
  getActiveSurvey,
  getConfigurationSummary,
  getHomeStats,
  getHomeTrend,
  type Survey,
  type SurveyResponse,
} from '../../src/api/home'
import { userOf } from '../accounts/users'
import { configurationSummary } from '../books/allocation/allocation'
import { homeStats } from '../books/home/homeStats'
import { homeTrend } from '../books/home/homeTrend'
import { serve } from '../http/serve'
import { fail } from '../input/apiError'
import { readRecords } from '../input/body'

/** Shown once to each user. */
const survey: Survey = {
  id: 'survey_first_weeks',
  title: '用得顺手吗？',
  description: '三个小问题，帮我们把记账做得更省心。',
  show_feedback_link: true,
  questions: [
    {
      id: 'where',
      title: '您的资产主要分布在哪里？',
      question_type: 'multi_choice',
      required: true,
      max_select: 2,
      options: [
        { id: 'funds', content: '基金平台' },
        { id: 'brokers', content: '证券账户' },
        { id: 'banks', content: '银行' },
        { id: 'else', content: '其他', allow_custom: true },
      ],
    },
    {
      id: 'often',
      title: '您多久记一次账？',
      question_type: 'single_choice',
      required: true,
      options: [
        { id: 'day', content: '每天' },
        { id: 'week', content: '每周' },
        { id: 'month', content: '每月或更久' },
      ],
    },
    { id: 'wish', title: '还希望有什么功能？', question_type: 'text' },
  ],
}
const requireSurvey = (id: string) => (id === survey.id ? id : fail(404, '问卷已失效'))

export const home = [
  serve(getHomeStats, ({ account }) => homeStats(account)),
  serve(getHomeTrend, ({ account, time_range = '1m' }) => homeTrend(account, time_range)),
  serve(getActiveSurvey, ({ account }) => {
    const isDue = daysBetween(userOf(account).since, account.today) >= 7
    return { survey: isDue && !account.get('survey_answers', survey.id) ? survey : null }
  }),
  serve(dismissSurvey, ({ account, id }) =>
    account.put('survey_answers', requireSurvey(id), { dismissed: true }),
  ),
  serve(answerSurvey, ({ account, id, body }) => {
    const answers = readRecords(body.answers, '回答') as unknown as SurveyResponse['answers']
    account.put('survey_answers', requireSurvey(id), { answers, device_info: null })
  }),
  serve(getConfigurationSummary, ({ account }) => configurationSummary(account)),
]
