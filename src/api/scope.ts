/** The portfolios that a chart or a plan includes. The API uses camel case for these keys. */
export interface AssetScope {
  mode: 'all' | 'include' | 'exclude' | 'portfolio_tag'
  /** The included portfolios; with "exclude", the excluded ones. */
  portfolioIds?: string[]
  /** With "portfolio_tag": exactly one filter. */
  filters?: ScopeTagFilter[]
}

/** Portfolios with any of these tags. */
export interface ScopeTagFilter {
  tagTypeId: string
  tagValueIds: string[]
  match: 'any'
}
