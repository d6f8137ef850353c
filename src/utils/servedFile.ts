import { API_BASE_URL } from '@/config'
import { deleteFile } from '@/platform/files'
import { phoneHost } from '@/platform/host'
import { downloadFile } from '@/platform/http'
import { getToken } from '@/utils/credentials'
import { isWebAddress } from '@/utils/webAddress'

/** What tells the service who asks, where a file travels beside the calls. */
export const bearer = (): Record<string, string> => {
  const token = getToken()
  return token ? { Authorization: `Bearer ${token}` } : {}
}

interface ServedFile {
  /** Below the API's base, for its owner. */
  path: string
  name: string
  /** An address that opens outside of the app, for a while. */
  askAddress(): Promise<{ url?: string }>
}

/** So long a phone is given to say that it can't open an address, in milliseconds. */
const openingPatience = 800

/** Hands a file to the browser or to the phone's own viewer. Rejects with the reason in words, never with an address. */
export async function openServedFile({ path, name, askAddress }: ServedFile): Promise<void> {
  if (phoneHost().systemInfo().platform === 'web') return openDownloaded(API_BASE_URL + path, bearer(), name)
  const { url } = await askAddress()
  if (!url || !isWebAddress(url)) throw new Error('没有拿到下载链接')
  if (!(await opensBySystem(url))) await openDownloaded(url, {}, name)
}

async function opensBySystem(url: string): Promise<boolean> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const silence = new Promise<boolean>((resolve) => {
    timer = setTimeout(resolve, openingPatience, true)
  })
  const refusal = phoneHost()
    .openAddress(url)
    .then(
      () => silence,
      () => false,
    )
  const opened = await Promise.race([refusal, silence])
  clearTimeout(timer)
  return opened
}

async function openDownloaded(url: string, headers: Record<string, string>, name: string): Promise<void> {
  const { statusCode, path } = await downloadFile({ url, headers }).catch((failure: unknown) => {
    throw new Error('下载失败，请检查网络后重试', { cause: failure })
  })
  try {
    if (statusCode < 200 || statusCode >= 300) throw new Error(`下载失败（HTTP ${statusCode}）`)
    await phoneHost()
      .openFile(path, name)
      .catch((failure: unknown) => {
        throw new Error('文件已下载，但无法打开：格式不支持', { cause: failure })
      })
  } finally {
    deleteFile(path)
  }
}
