/** A grouping of the user's own, such as a risk level; an object carries at most one value of it. */
export interface TagType {
  id: string
  name: string
  /** Where it applies: "portfolio", "asset", "chart"; empty or missing: everywhere. May come as JSON text. */
  scope?: string[] | string | null
  color?: string | null
  order?: number | null
  is_system?: boolean | null
  /** Only false switches the type off. */
  is_enabled?: boolean | null
  /** "analysis" or empty: the type may group charts and plans. */
  usage?: string | null
  create_time?: string | null
  values: TagValue[]
}

export interface TagValue {
  id: string
  value: string
  color?: string | null
  order?: number | null
}

/** A value as attached to a portfolio, a holding or a chart. */
export interface TagDetail {
  /** The value's id. */
  id: string
  /** The id of the value's type. */
  tag_id: string
  value: string
  color?: string | null
  is_system?: boolean | null
  tag_type_name?: string | null
}

/** One choice in the list that replaces an object's tags; these keys are camel case on the wire. */
export interface TagChoice {
  tagTypeId: string
  tagValueId: string
}
