/** Of plain data, as forms are. */
export const deepCopy = <Form>(form: Form) => JSON.parse(JSON.stringify(form)) as Form

/** Fields that say one thing together, such as an amount and its currency: who changes one has confirmed the others. */
export type LinkedFields<Form> = (keyof Form & string)[][]

/**
 * What was changed from `before` to `mine`, done to what is there now. Each field counts by itself; of a list of things
 * with ids it is what was added, taken out and changed.
 */
export function mergeEdits<Form extends object>(
  now: Form,
  before: Form,
  mine: Form,
  together: LinkedFields<Form> = [],
): Form {
  const [latest, former, wanted] = [now, before, mine] as [Fields, Fields, Fields]
  const isMine = (field: string) => !isSame(wanted[field], former[field])
  const settled = Object.keys({ ...latest, ...wanted }).map((field) => {
    const group = together.find((fields) => fields.some((one) => one === field))
    const value = group?.some(isMine) ? wanted[field] : settle(latest[field], former[field], wanted[field])
    return [field, value]
  })
  return Object.fromEntries(settled.filter(([, value]) => value !== undefined)) as Form
}

type Fields = Record<string, unknown>
/** An id alone, or what has one. What is new has none yet. */
type Known = string | { id: string | null; key?: unknown }

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
const idOf = (one: Known) => (typeof one === 'string' ? one : one.id)
const areKnown = (list: unknown): list is Known[] =>
  Array.isArray(list) && list.every((one) => typeof one === 'string' || 'id' in Object(one))
const findIn = (list: Known[], one: Known) => list.find((other) => idOf(other) === idOf(one))
const contentOf = (one: Known) => (typeof one === 'string' ? one : { ...one, id: null, key: null })

function settle(now: unknown, before: unknown, mine: unknown): unknown {
  if (isSame(mine, before)) return now
  if (isSame(now, before) || !areKnown(now) || !areKnown(before) || !areKnown(mine)) return mine
  const since = now.filter((one) => !findIn(before, one))
  const own = mine.flatMap((one) => {
    // An earlier try may have stored it, though its answer was lost.
    if (idOf(one) === null) return [since.find((other) => isSame(contentOf(other), contentOf(one))) ?? one]
    const latest = findIn(now, one)
    const former = findIn(before, one)
    if (!former) return [one]
    if (!latest) return []
    return [typeof one === 'string' ? one : mergeEdits(latest as typeof one, former as typeof one, one)]
  })
  return [...own, ...since.filter((one) => !findIn(own, one))]
}
