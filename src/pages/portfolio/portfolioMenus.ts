export type PortfolioAction = 'edit' | 'tags' | 'delete'

export const cardEntries: { key: PortfolioAction; text: string; danger?: boolean }[] = [
  { key: 'edit', text: '编辑组合' },
  { key: 'tags', text: '设置标签' },
  { key: 'delete', text: '删除组合', danger: true },
]

/** The pages with settings for all portfolios. */
export const settingsPages: { key: string; text: string; path: string; query?: Record<string, string> }[] = [
  { key: 'display', text: '显示设置', path: 'subpages/portfolio/display-settings/display-settings' },
  { key: 'order', text: '调整组合顺序', path: 'subpages/portfolio/portfolio-sort/portfolio-sort' },
  { key: 'transactions', text: '账户交易记录', path: 'subpages/transaction/account-records' },
  {
    key: 'plans',
    text: '账户定投记录',
    path: 'subpages/transaction/recurring-center/recurring-center',
    query: { tab: 'records' },
  },
  { key: 'tag-manager', text: '标签库管理', path: 'subpages/portfolio/tag-manager/tag-manager' },
  { key: 'batch-tag', text: '批量打标签', path: 'subpages/portfolio/batch-tag/batch-tag' },
  { key: 'dividends', text: '分红方式设置', path: 'subpages/portfolio/dividend-preference/index' },
]

export const settingsEntries = settingsPages.map(({ key, text }) => ({ key, text }))
