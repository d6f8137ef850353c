/** For plain data only, such as forms. */
export const deepCopy = <Form>(form: Form) => JSON.parse(JSON.stringify(form)) as Form

/**
 * Groups of fields that depend on each other, e.g. an amount and its currency: if the user changes one, all are taken
 * from the user's version.
 */
export type LinkedFields<Form> = (keyof Form & string)[][]

/**
 * Applies the user's changes (from `before` to `edited`) to the current record. Fields are merged one by one, and lists
 * of items with ids by added, removed and changed items.
 */
export function mergeEdits<Form extends object>(
  now: Form,
  before: Form,
  edited: Form,
  together: LinkedFields<Form> = [],
): Form {
  const [latest, former, changed] = [now, before, edited] as [Fields, Fields, Fields]
  const isEdited = (field: string) => !isSame(changed[field], former[field])
  const mergedFields = Object.keys({ ...latest, ...changed }).map((field) => {
    const group = together.find((fields) => fields.some((one) => one === field))
    const value = group?.some(isEdited) ? changed[field] : merge(latest[field], former[field], changed[field])
    return [field, value]
  })
  return Object.fromEntries(mergedFields.filter(([, value]) => value !== undefined)) as Form
}

/**
 * The `before` for the next `mergeEdits`, after `sent` was sent based on `latest`. Omits the changed fields: if the
 * response was lost, they may be stored, so the user's next version of them always applies, even the former one. Lists
 * are kept, as they are merged by ids.
 */
export function baseAfterSending<Form extends object>(latest: Form, sent: Form): Form {
  const isKept = ([field, value]: [string, unknown]) =>
    Array.isArray(value) || isSame(value, (sent as Fields)[field])
  return Object.fromEntries(Object.entries(latest).filter(isKept)) as Form
}

type Fields = Record<string, unknown>
/** An id, or an item with an id. New items have none yet. */
type ListItem = string | { id: string | null; key?: unknown }

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
const idOf = (one: ListItem) => (typeof one === 'string' ? one : one.id)
const areListItems = (list: unknown): list is ListItem[] =>
  Array.isArray(list) && list.every((one) => typeof one === 'string' || 'id' in Object(one))
const findSame = (list: ListItem[], one: ListItem) => list.find((other) => idOf(other) === idOf(one))
const contentOf = (one: ListItem) => (typeof one === 'string' ? one : { ...one, id: null, key: null })

function merge(now: unknown, before: unknown, edited: unknown): unknown {
  if (isSame(edited, before)) return now
  if (isSame(now, before) || !areListItems(now) || !areListItems(before) || !areListItems(edited))
    return edited
  const since = now.filter((one) => !findSame(before, one))
  const merged = edited.flatMap((one) => {
    // An earlier attempt without a response may have stored the new item: don't add it twice.
    if (idOf(one) === null) return [since.find((other) => isSame(contentOf(other), contentOf(one))) ?? one]
    const latest = findSame(now, one)
    const former = findSame(before, one)
    if (!former) return [one]
    if (!latest) return []
    return [typeof one === 'string' ? one : mergeEdits(latest as typeof one, former as typeof one, one)]
  })
  return [...merged, ...since.filter((one) => !findSame(merged, one))]
}
