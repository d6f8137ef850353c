/** How the user displays an index. */
export interface StoredIndexView {
  is_hidden: boolean
  force_show: boolean
  /** The position in the user's own order. */
  place?: number
}
