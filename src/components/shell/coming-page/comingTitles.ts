/** What pages will say in their own bars, where the route table has no title. */
export const comingTitles: Record<string, string> = {
  'subpages/my/about/about': '关于我们',
}
