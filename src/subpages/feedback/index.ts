import type { Component } from 'vue'
import FeedbackDetail from './feedback-detail/feedback-detail.vue'
import FeedbackList from './feedback-list/feedback-list.vue'
import Feedback from './feedback.vue'
import HelpFeedback from './help-feedback/help-feedback.vue'

export default {
  'subpages/my/feedback': Feedback,
  'subpages/my/help-feedback/help-feedback': HelpFeedback,
  'subpages/my/feedback-list/feedback-list': FeedbackList,
  'subpages/my/feedback-detail/feedback-detail': FeedbackDetail,
} satisfies Record<string, Component>
