/**
 * One call of the backend, as both sides know it: the app makes it with `call`, the local backend answers it with
 * `serve`. What is sent and answered are types alone; at run time there is one mark by which an answer is recognised.
 */
export interface Endpoint<Path extends string = string, Sent = unknown, Query = unknown, Answer = unknown> {
  readonly method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** Below the API's base; ":id" stands for what `call` puts there. */
  readonly path: Path
  readonly response: ResponseShape<Answer>
  /** A POST that only asks: it may be repeated and makes no answer old. */
  readonly isReadOnly?: boolean
  /** Never there. */
  readonly types?: { sent: Sent; query: Query }
}

/** How an answer is told from a web page, an error or somebody else's words. */
export interface ResponseShape<Answer = unknown> {
  /** Nobody reads the answer when it is missing. */
  readonly kind?: 'record' | 'list'
  readonly member?: string
  /** The answer may say that there is nothing. */
  readonly optional?: boolean
  /** Only an envelope whose code is 0 holds an answer. */
  readonly enveloped?: boolean
  readonly type?: Answer
}

/** An answer that is a record, recognised by a member that it never leaves out where there is one. */
export const record = <Answer extends object>(member?: keyof Answer & string): ResponseShape<Answer> => ({
  kind: 'record',
  member,
})
/** An answer that is a list; some lists lie under a member. */
export const list = <Item>(member?: string): ResponseShape<Item[]> => ({ kind: 'list', member })
/** The same, or null when there is none. */
export const nullable = <Answer>(mark: ResponseShape<Answer>): ResponseShape<Answer | null> => ({
  ...mark,
  optional: true,
})
/** Of calls that say by the code of their envelope whether they worked, and always come in one. */
export const enveloped = <Answer>(mark: ResponseShape<Answer>): ResponseShape<Answer> => ({
  ...mark,
  enveloped: true,
})
/** Of a write that adds an entry, of which nobody reads more than where it stands. */
export const createdId = record<{ id: string }>()
/** Of a write whose answer nobody reads. */
export const noContent: ResponseShape<void> = {}

/** What travels with a call besides the ids in its path: a query, a JSON body, or both. */
export interface RequestTypes<Sent, Query> {
  readonly types?: { sent: Sent; query: Query }
}
export const queryParams = <Query extends object>(): RequestTypes<never, Query> => ({})
export const jsonBody = <Sent extends object, Query extends object = object>(): RequestTypes<
  Sent,
  Query
> => ({})

const define =
  (method: Endpoint['method'], isReadOnly?: boolean) =>
  <Path extends string, Answer, Sent = never, Query = object>(
    path: Path,
    response: ResponseShape<Answer>,
    _sends?: RequestTypes<Sent, Query>,
  ): Endpoint<Path, Sent, Query, Answer> => ({ method, path, response, ...(isReadOnly && { isReadOnly }) })

export const get = define('GET')
export const post = define('POST')
export const put = define('PUT')
export const patch = define('PATCH')
export const remove = define('DELETE')
/** A question too long for an address. */
export const postQuery = define('POST', true)

export type PathParams<Path extends string> = Path extends `${string}/:${infer Id}/${infer Rest}`
  ? Id | PathParams<`/${Rest}`>
  : Path extends `${string}/:${infer Id}`
    ? Id
    : never

type Flat<T> = { [Key in keyof T]: T[Key] }

/** What a caller gives: ids and query side by side, and the body. */
export type RequestOf<E> =
  E extends Endpoint<infer Path, infer Sent, infer Query, unknown>
    ? Flat<{ [Id in PathParams<Path>]: string } & Query & ([Sent] extends [never] ? object : { body: Sent })>
    : never

export type ResponseOf<E> = E extends { readonly response: ResponseShape<infer Answer> } ? Answer : never
