/** The portfolios whose holdings a chart or a plan counts. These keys are camel case on the wire. */
export interface AssetScope {
  mode: 'all' | 'include' | 'exclude' | 'portfolio_tag'
  /** Those that count, or with "exclude" those that don't. */
  portfolioIds?: string[]
  /** With "portfolio_tag", exactly one. */
  filters?: ScopeTagFilter[]
}

/** Portfolios that carry any of these values. */
export interface ScopeTagFilter {
  tagTypeId: string
  tagValueIds: string[]
  match: 'any'
}
