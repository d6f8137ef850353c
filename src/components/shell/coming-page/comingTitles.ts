/** What pages will say in their own bars, where the route table has no title. */
export const comingTitles: Record<string, string> = {
  'subpages/my/help-feedback/help-feedback': '帮助与反馈',
  'subpages/my/feedback-detail/feedback-detail': '反馈详情',
  'subpages/my/about/about': '关于我们',
}
