export interface HelpArticle {
  path: string
  title: string
  summary?: string
  sort?: number
}

/** The articles of the help site's list, in its order; anything else holds none. */
export function readArticles(value: unknown): HelpArticle[] {
  const { articles } = (value ?? {}) as { articles?: unknown }
  if (!Array.isArray(articles)) return []
  return (articles as Partial<HelpArticle>[])
    .filter((one): one is HelpArticle => typeof one?.path === 'string' && typeof one.title === 'string')
    .sort((one, other) => (Number(one.sort) || 0) - (Number(other.sort) || 0))
}
