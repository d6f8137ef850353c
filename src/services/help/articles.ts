export interface HelpArticle {
  path: string
  title: string
  summary?: string
  sort?: number
}

/** Reads the help site's list of articles; undefined if the response is something else. */
export function readArticles(value: unknown): HelpArticle[] | undefined {
  const { articles } = (value ?? {}) as { articles?: unknown }
  if (!Array.isArray(articles)) return undefined
  return (articles as Partial<HelpArticle>[])
    .filter((one): one is HelpArticle => typeof one?.path === 'string' && typeof one.title === 'string')
    .sort((one, other) => (Number(one.sort) || 0) - (Number(other.sort) || 0))
}

/** The help articles in the app itself. */
export const ownArticles: HelpArticle[] = [
  { path: '/docs/guide/quick-start', title: '快速上手', summary: '把分散的资产记到一本账里' },
  {
    path: '/docs/guide/profit/profit-introduction',
    title: '持仓收益与累计收益',
    summary: '两个数字各看什么',
  },
  {
    path: '/docs/guide/transaction/recurring-plan',
    title: '定投',
    summary: '设好金额和日子，按计划自动记录',
  },
]
