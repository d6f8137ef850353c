/**
 * An endpoint of the API, used by the app (`call`) and by the local backend (`serve`). The types of its data exist
 * only at compile time; at run time, `ResponseShape` describes the response.
 */
export interface Endpoint<Path extends string = string, Sent = unknown, Query = unknown, Data = unknown> {
  readonly method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** Relative to the API's URL. `call` replaces ":id". */
  readonly path: Path
  readonly response: ResponseShape<Data>
  /** A POST that only reads data: it can be repeated, and invalidates no queries. */
  readonly isReadOnly?: boolean
  /** Exists only at compile time. */
  readonly types?: { sent: Sent; query: Query }
}

/** Describes the expected response, to detect any other, e.g. an error or the sign-in page of a Wi-Fi network. */
export interface ResponseShape<Data = unknown> {
  /** Undefined if the response has no content. */
  readonly kind?: 'record' | 'list'
  readonly member?: string
  /** The response may be empty. */
  readonly optional?: boolean
  /** The response has an envelope with a code; 0 means success. */
  readonly enveloped?: boolean
  readonly defaults?: Defaults<Data>
  readonly type?: Data
}

/**
 * The values of fields that the backend may omit. A list in it stands for an empty list, and may contain the defaults
 * of each item: with `{ items: [{ tags: [] }] }`, there is always a list of items, each with a list of tags.
 */
export type Defaults<Data> = Data extends readonly (infer Item)[]
  ? readonly [Defaults<Item>?]
  : Data extends object
    ? { readonly [Name in keyof Data]?: Defaults<Data[Name]> }
    : Data

/** A response that is an object. `member` names a field that it contains; only one with a default may be missing. */
export const record = <Data extends object>(
  member?: keyof Data & string,
  defaults?: Defaults<Data>,
): ResponseShape<Data> => ({ kind: 'record', member, defaults })
/** A response that is an array, possibly in the field `member`. An empty array may be missing. */
export const list = <Item>(member?: string, defaults: Defaults<Item[]> = []): ResponseShape<Item[]> => ({
  kind: 'list',
  member,
  defaults,
})
/** For endpoints whose response is null if there is no data. */
export const nullable = <Data>(mark: ResponseShape<Data>): ResponseShape<Data | null> => ({
  ...mark,
  optional: true,
})
/** For endpoints whose responses always have an envelope with a status code. */
export const enveloped = <Data>(mark: ResponseShape<Data>): ResponseShape<Data> => ({
  ...mark,
  enveloped: true,
})
/** The response of a write that creates an entry. */
export const createdId = record<{ id: string }>('id')
export const noContent: ResponseShape<void> = {}

/** The types of a request's query and JSON body. */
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
  <Path extends string, Data, Sent = never, Query = object>(
    path: Path,
    response: ResponseShape<Data>,
    _sends?: RequestTypes<Sent, Query>,
  ): Endpoint<Path, Sent, Query, Data> => ({ method, path, response, ...(isReadOnly && { isReadOnly }) })

export const get = define('GET')
export const post = define('POST')
export const put = define('PUT')
export const patch = define('PATCH')
export const remove = define('DELETE')
/** A read request by POST, as its parameters are too long for a URL. */
export const postQuery = define('POST', true)

export type PathParams<Path extends string> = Path extends `${string}/:${infer Id}/${infer Rest}`
  ? Id | PathParams<`/${Rest}`>
  : Path extends `${string}/:${infer Id}`
    ? Id
    : never

type Flat<T> = { [Key in keyof T]: T[Key] }

/** The parameters of `call`: the path's ids and the query on one level, and the body. */
export type RequestOf<E> =
  E extends Endpoint<infer Path, infer Sent, infer Query, unknown>
    ? Flat<{ [Id in PathParams<Path>]: string } & Query & ([Sent] extends [never] ? object : { body: Sent })>
    : never

export type ResponseOf<E> = E extends { readonly response: ResponseShape<infer Data> } ? Data : never
