/** For plain data only, such as forms. */
export const deepCopy = <Form>(form: Form) => JSON.parse(JSON.stringify(form)) as Form

/**
 * Groups of fields that depend on each other, e.g. an amount and its currency: if the user changes one, all are taken
 * from the user's version.
 */
export type LinkedFields<Form> = (keyof Form & string)[][]

/**
 * Merges the user's changes to a record into newer versions of it, which other devices have changed. The form must show
 * the returned version: any difference counts as a change by the user.
 */
export function trackEdits<Form extends object>(stored: Form, together?: LinkedFields<Form>) {
  let before = deepCopy(stored)
  /** The version that was last sent. If the response was lost, it may or may not be stored. */
  let sent = before
  function merge(latest: Form, edited: Form): Form {
    // Apply the sent changes first, then the later ones: the result is the same whether the former are stored or not.
    const withSent = mergeEdits(latest, before, sent, together)
    const merged = mergeEdits(withSent, sent, edited, together)
    before = latest
    sent = withSent
    return deepCopy(merged)
  }
  return {
    merge,
    /** Returns the version to send. Call it before each attempt. */
    mergeForSaving(latest: Form, edited: Form): Form {
      sent = merge(latest, edited)
      return deepCopy(sent)
    },
  }
}

export type TrackedEdits<Form extends object> = ReturnType<typeof trackEdits<Form>>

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
 * Applies all changes by the user to the current record, for a form that doesn't show the changes of other devices.
 * `versions`: the form as opened, then each version that was sent, as it may be stored although its response was lost.
 */
export const applyVersions = <Form extends object>(
  now: Form,
  versions: Form[],
  together?: LinkedFields<Form>,
): Form =>
  versions
    .slice(1)
    .reduce((merged, version, index) => mergeEdits(merged, versions[index]!, version, together), now)

type Fields = Record<string, unknown>
/** An id, or an item with an id. New items have none yet; forms identify them by a key. */
type ListItem = string | { id: string | null; key?: unknown }

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
const idOf = (one: ListItem) => (typeof one === 'string' ? one : one.id)
const areListItems = (list: unknown): list is ListItem[] =>
  Array.isArray(list) && list.every((one) => typeof one === 'string' || 'id' in Object(one))
const keyOf = (one: ListItem) => (typeof one === 'string' ? undefined : one.key)
const isSameItem = (one: ListItem, other: ListItem) =>
  (idOf(one) !== null && idOf(one) === idOf(other)) ||
  (keyOf(one) !== undefined && keyOf(one) === keyOf(other))
const findSame = (list: ListItem[], one: ListItem) => list.find((other) => isSameItem(one, other))
const contentOf = (one: ListItem) => (typeof one === 'string' ? one : { ...one, id: null, key: null })

function merge(now: unknown, before: unknown, edited: unknown): unknown {
  if (isSame(edited, before)) return now
  if (isSame(now, before) || !areListItems(now) || !areListItems(before) || !areListItems(edited))
    return edited
  const since = now.filter((one) => !findSame(before, one))
  const merged = edited.flatMap((one) => {
    const latest = findSame(now, one)
    const former = findSame(before, one)
    if (!former) return [withStoredId(one, since)]
    if (!latest) return []
    return [typeof one === 'string' ? one : mergeEdits(latest as typeof one, former as typeof one, one)]
  })
  const items = [...merged, ...since.filter((one) => !findSame(merged, one))]
  // Keep the order of another device unless the user has rearranged the list, too.
  if (isRearranged(before, edited) || !isRearranged(before, now)) return items
  const stored = now.flatMap((one) => findSame(items, one) ?? [])
  return [...stored, ...items.filter((one) => !findSame(now, one))]
}

/** Whether items that are in both lists have changed their order. */
function isRearranged(before: ListItem[], after: ListItem[]): boolean {
  const remaining = before.filter((one) => findSame(after, one))
  const arranged = after.filter((one) => findSame(before, one))
  return remaining.some((one, index) => findSame(arranged, one) !== arranged[index])
}

/** An earlier attempt without a response may have stored a new item: don't add it twice. */
function withStoredId(one: ListItem, since: ListItem[]): ListItem {
  if (typeof one === 'string' || one.id !== null) return one
  const stored = since.find((other) => isSame(contentOf(other), contentOf(one)))
  return stored ? { ...one, id: idOf(stored) } : one
}
