import { httpRequest } from '@/platform/http'

/** Reads a public file from another server, e.g. a list of the help site, without credentials. */
export async function readPublicFile(url: string): Promise<unknown> {
  const { statusCode, data } = await httpRequest({ url, timeout: 10_000 })
  if (statusCode !== 200) throw new Error(`${url} answered ${statusCode}`)
  return data
}
