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
  'subpages/admin/index': Home,
  'subpages/admin/daily-quote/index': DailyQuote,
  'subpages/admin/dashboard/dashboard': Dashboard,
  'subpages/admin/feedback-detail/feedback-detail': FeedbackDetail,
  'subpages/admin/feedback-list/feedback-list': FeedbackList,
  'subpages/admin/task-list/task-list': TaskList,
  'subpages/admin/task-status/task-status': TaskStatus,
  'subpages/admin/version-form/version-form': VersionForm,
  'subpages/admin/version-list/version-list': VersionList,
} satisfies Record<string, Component>
