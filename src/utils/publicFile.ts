import { httpRequest } from '@/platform/http'

/** What a public file outside of the service holds, such as a list of the help site; nothing travels along. */
export async function readPublicFile(url: string): Promise<unknown> {
  const { statusCode, data } = await httpRequest({ url, timeout: 10_000 })
  if (statusCode !== 200) throw new Error(`${url} answered ${statusCode}`)
  return data
}
