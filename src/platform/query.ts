export type Query = Record<string, string>
export type QueryInput = Record<string, string | number | boolean | null | undefined>

/** Decodes "+" as a space. Malformed text stays unchanged. */
function decode(text: string): string {
  const spaced = text.replace(/\+/g, ' ')
  try {
    return decodeURIComponent(spaced)
  } catch {
    return text
  }
}

function parseQuery(text: string): Query {
  const query: Query = {}
  for (const pair of text.split('&')) {
    if (!pair) continue
    const [name = '', ...value] = pair.split('=')
    query[decode(name)] = decode(value.join('='))
  }
  return query
}

export function formatQuery(query: Query): string {
  return Object.entries(query)
    .map(([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(value)}`)
    .join('&')
}

/** The path without its leading slash, and the URL's query with `extra` added. */
export function readTarget(url: string, extra: QueryInput = {}): { path: string; query: Query } {
  const [path = '', ...rest] = url.split('?')
  const query = parseQuery(rest.join('?'))
  for (const [name, value] of Object.entries(extra)) {
    if (value !== undefined && value !== null) query[name] = String(value)
  }
  return { path: path.replace(/^\/+/, ''), query }
}
