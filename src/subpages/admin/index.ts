import type { Component } from 'vue'
import DailyQuote from './daily-quote/daily-quote.vue'
import Dashboard from './dashboard/dashboard.vue'
import FeedbackDetail from './feedback-detail/feedback-detail.vue'
import FeedbackList from './feedback-list/feedback-list.vue'
import Home from './index.vue'
import TaskList from './task-list/task-list.vue'
import TaskStatus from './task-status/task-status.vue'
import VersionForm from './version-form/version-form.vue'
import VersionList from './version-list/version-list.vue'

export default {
  index: Home,
  'daily-quote/index': DailyQuote,
  'dashboard/dashboard': Dashboard,
  'feedback-detail/feedback-detail': FeedbackDetail,
  'feedback-list/feedback-list': FeedbackList,
  'task-list/task-list': TaskList,
  'task-status/task-status': TaskStatus,
  'version-form/version-form': VersionForm,
  'version-list/version-list': VersionList,
} satisfies Record<string, Component>
