/** For plain data only, such as forms. */
export const deepCopy = <Form>(form: Form) => JSON.parse(JSON.stringify(form)) as Form

/**
 * Groups of fields that depend on each other, e.g. an amount and its currency: if the user changes one, all are taken
 * from the user's version.
 */
export type LinkedFields<Form> = (keyof Form & string)[][]

/**
 * Merges the user's changes to a record into newer versions of it, which other devices have changed. The form must show
 * the merged version, as the next one is compared with that.
 */
export function trackEdits<Form extends object>(stored: Form, together?: LinkedFields<Form>) {
  /** The stored version with which the form is compared, to find the user's changes. */
  let before = deepCopy(stored)
  /** The version that was sent. If the response was lost, it may be stored. */
  let sent = before
  function merge(latest: Form, edited: Form): Form {
    const merged = mergeEdits(latest, before, edited, together, sent)
    sent = mergeEdits(latest, before, sent, together)
    before = latest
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
 * of items with ids by added, removed and changed items. What differs in `sent` may be stored, so it is always taken
 * from `edited`, even if the user has changed it back.
 */
export function mergeEdits<Form extends object>(
  now: Form,
  before: Form,
  edited: Form,
  together: LinkedFields<Form> = [],
  sent = before,
): Form {
  const [latest, former, changed, tried] = [now, before, edited, sent] as [Fields, Fields, Fields, Fields]
  const isEdited = (field: string) => [changed, tried].some((form) => !isSame(form[field], former[field]))
  const mergedFields = Object.keys({ ...latest, ...changed }).map((field) => {
    const group = together.find((fields) => fields.some((one) => one === field))
    const value = group?.some(isEdited)
      ? changed[field]
      : merge(latest[field], former[field], changed[field], tried[field])
    return [field, value]
  })
  return Object.fromEntries(mergedFields.filter(([, value]) => value !== undefined)) as Form
}

type Fields = Record<string, unknown>
/** An id, or an item with an id. New items have none yet, but a key. */
type ListItem = string | { id: string | null; key?: unknown }

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
const idOf = (one: ListItem) => (typeof one === 'string' ? one : one.id)
const areListItems = (list: unknown): list is ListItem[] =>
  Array.isArray(list) && list.every((one) => typeof one === 'string' || 'id' in Object(one))
const findSame = (list: ListItem[], one: ListItem) => list.find((other) => idOf(other) === idOf(one))
const contentOf = (one: ListItem) => (typeof one === 'string' ? one : { ...one, id: null, key: null })

function merge(now: unknown, before: unknown, edited: unknown, sent: unknown): unknown {
  if (isSame(edited, before) && isSame(sent, before)) return now
  const areLists = areListItems(now) && areListItems(before) && areListItems(edited) && areListItems(sent)
  return areLists ? mergeLists(now, before, edited, sent) : edited
}

function mergeLists(now: ListItem[], before: ListItem[], edited: ListItem[], sent: ListItem[]): ListItem[] {
  const since = now.filter((one) => !findSame(before, one))
  /** An earlier attempt without a response may have stored a new item: don't add it twice. */
  const withStoredId = (one: ListItem): ListItem => {
    if (typeof one === 'string' || one.id !== null) return one
    const attempts = [one, ...sent.filter((other) => typeof other !== 'string' && other.key === one.key)]
    const stored = since.find((other) =>
      attempts.some((attempt) => isSame(contentOf(attempt), contentOf(other))),
    )
    return stored ? { ...one, id: idOf(stored) } : one
  }
  const tried = sent.map(withStoredId)
  const merged = edited.map(withStoredId).flatMap((one) => {
    const [latest, former, attempt] = [now, before, tried].map((list) => findSame(list, one))
    // The user has added the item, or has restored it after removing it.
    if (idOf(one) === null || !former || !attempt) return [one]
    // Another device has removed it.
    if (!latest) return []
    if (typeof one === 'string') return [one]
    return [mergeEdits(latest as typeof one, former as typeof one, one, [], attempt as typeof one)]
  })
  return [...merged, ...since.filter((one) => !findSame([...merged, ...tried], one))]
}
