/** How the user wants to see an index. */
export interface StoredIndexView {
  is_hidden: boolean
  force_show: boolean
  /** In the user's own order. */
  place?: number
}
