import { API_BASE_URL } from '@/config'
import { deleteFile } from '@/platform/files'
import { phoneHost } from '@/platform/host'
import { downloadFile } from '@/platform/http'
import { getToken } from '@/utils/credentials'
import { isWebAddress } from '@/utils/webAddress'

export const authHeaders = (): Record<string, string> => {
  const token = getToken()
  return token ? { Authorization: `Bearer ${token}` } : {}
}

interface ServedFile {
  /** Relative to the API's URL; only the file's owner can read it. */
  path: string
  name: string
  /** Requests a temporary URL that also works outside of the app. */
  askAddress(): Promise<{ url?: string }>
}

/** How long to wait for a phone to report that it can't open a URL, in milliseconds. */
const openingPatience = 800

/**
 * Downloads a file in the browser, or opens it in the phone's viewer. Rejects with a message for users, which never
 * contains the URL.
 */
export async function openServedFile({ path, name, askAddress }: ServedFile): Promise<void> {
  if (phoneHost().systemInfo().platform === 'web')
    return openDownloaded(API_BASE_URL + path, authHeaders(), name)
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
