export interface HelpArticle {
  path: string
  title: string
  summary?: string
  sort?: number
}

/** The articles of the help site's list, in its order; anything else is no list, not even an empty one. */
export function readArticles(value: unknown): HelpArticle[] | undefined {
  const { articles } = (value ?? {}) as { articles?: unknown }
  if (!Array.isArray(articles)) return undefined
  return (articles as Partial<HelpArticle>[])
    .filter((one): one is HelpArticle => typeof one?.path === 'string' && typeof one.title === 'string')
    .sort((one, other) => (Number(one.sort) || 0) - (Number(other.sort) || 0))
}
