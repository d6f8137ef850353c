/**
 * One call of the backend, as both sides know it: the app makes it with `call`, the local backend answers it with
 * `serve`. What is sent and answered are types alone; at run time there is one mark by which an answer is recognised.
 */
export interface Endpoint<Path extends string = string, Sent = unknown, Query = unknown, Answer = unknown> {
  readonly method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** Below the API's base; ":id" stands for what `call` puts there. */
  readonly path: Path
  readonly mark: Mark<Answer>
  /** A POST that only asks: it may be repeated and makes no answer old. */
  readonly asksOnly?: boolean
  /** Never there. */
  readonly types?: { sent: Sent; query: Query }
}

/** How an answer is told from a web page, an error or somebody else's words. */
export interface Mark<Answer = unknown> {
  /** Nobody reads the answer when it is missing. */
  readonly kind?: 'record' | 'list'
  readonly member?: string
  /** The answer may say that there is nothing. */
  readonly optional?: boolean
  /** Only an envelope whose code is 0 holds an answer. */
  readonly sealed?: boolean
  readonly type?: Answer
}

/** An answer that is a record, recognised by a member that it never leaves out where there is one. */
export const record = <Answer extends object>(member?: keyof Answer & string): Mark<Answer> => ({
  kind: 'record',
  member,
})
/** An answer that is a list; some lists lie under a member. */
export const list = <Item>(member?: string): Mark<Item[]> => ({ kind: 'list', member })
/** The same, or null when there is none. */
export const orNone = <Answer>(mark: Mark<Answer>): Mark<Answer | null> => ({ ...mark, optional: true })
/** Of calls that say by the code of their envelope whether they worked, and always come in one. */
export const sealed = <Answer>(mark: Mark<Answer>): Mark<Answer> => ({ ...mark, sealed: true })
/** Of a write that adds an entry, of which nobody reads more than where it stands. */
export const added = record<{ id: string }>()
/** Of a write whose answer nobody reads. */
export const done: Mark<void> = {}

/** What travels with a call besides the ids in its path: a query, a JSON body, or both. */
export interface Sends<Sent, Query> {
  readonly types?: { sent: Sent; query: Query }
}
export const asks = <Query extends object>(): Sends<never, Query> => ({})
export const sends = <Sent extends object, Query extends object = object>(): Sends<Sent, Query> => ({})

const define =
  (method: Endpoint['method'], asksOnly?: boolean) =>
  <Path extends string, Answer, Sent = never, Query = object>(
    path: Path,
    mark: Mark<Answer>,
    _sends?: Sends<Sent, Query>,
  ): Endpoint<Path, Sent, Query, Answer> => ({ method, path, mark, ...(asksOnly && { asksOnly }) })

export const get = define('GET')
export const post = define('POST')
export const put = define('PUT')
export const patch = define('PATCH')
export const remove = define('DELETE')
/** A question too long for an address. */
export const postQuestion = define('POST', true)

export type Ids<Path extends string> = Path extends `${string}/:${infer Id}/${infer Rest}`
  ? Id | Ids<`/${Rest}`>
  : Path extends `${string}/:${infer Id}`
    ? Id
    : never

type Flat<T> = { [Key in keyof T]: T[Key] }

/** What a caller gives: ids and query side by side, and the body. */
export type GivenTo<E> =
  E extends Endpoint<infer Path, infer Sent, infer Query, unknown>
    ? Flat<{ [Id in Ids<Path>]: string } & Query & ([Sent] extends [never] ? object : { body: Sent })>
    : never

export type AnswerOf<E> = E extends { readonly mark: Mark<infer Answer> } ? Answer : never
