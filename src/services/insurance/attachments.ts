import { API_BASE_URL } from '@/config'
import { dropFile } from '@/platform/files'
import { phoneHost, type PickedFile } from '@/platform/host'
import { downloadFile, uploadFile } from '@/platform/http'
import { attachmentLimits, getPolicyAttachmentDownload, type PolicyAttachment } from '@/records/insurance'
import { announceWrite } from '@/utils/answers'
import { call } from '@/utils/call'
import { getToken } from '@/utils/credentials'
import { messageOf } from '@/utils/toast'
import { isWebAddress } from '@/utils/webAddress'

/** The files of a policy: chosen, sent, and opened again. */

export const attachmentHint = '支持 PDF 与图片，单个 ≤20MB，最多 10 个'

const bearer = (): Record<string, string> => {
  const token = getToken()
  return token ? { Authorization: `Bearer ${token}` } : {}
}

/** A file that may be attached; nothing when the user chose none. What is wrong with it is thrown in words. */
export async function chooseAttachmentFile(): Promise<PickedFile | undefined> {
  const { extensions, size } = attachmentLimits
  const picked = await phoneHost()
    .chooseFile({ title: '选择附件', extensions })
    .catch((failure: unknown) => {
      if (isUserCancelError(failure)) return undefined
      throw new Error('选择文件失败', { cause: failure })
    })
  if (!picked) return undefined
  const name = picked.name || getFileNameFromUrl(picked.path)
  if (!extensions.includes(extensionOf(name))) throw new Error('仅支持 PDF 或图片')
  if (picked.size > size) throw new Error('单个附件不能超过 20MB')
  return { ...picked, name }
}

const extensionOf = (name: string) => /\.([^.?]+)(\?|$)/.exec(name)?.[1]?.toLowerCase() ?? ''
export const isPdf = (name: string) => extensionOf(name) === 'pdf'

function isUserCancelError(failure: unknown): boolean {
  const { errMsg, message } = (failure ?? {}) as { errMsg?: string; message?: string }
  return /cancel/i.test(errMsg ?? message ?? String(failure))
}

/** The last part of a path or address, readable again. */
function getFileNameFromUrl(path: string): string {
  const name = path.split('?')[0]!.replace(/^.*(\/|%2F)/i, '')
  try {
    return decodeURIComponent(name) || 'attachment'
  } catch {
    return name
  }
}

const uploadPath = '/insurance/policies/:id/attachments'

/** Sends one file. Rejects with the reason in words. */
export async function uploadPolicyAttachment(
  id: string,
  filePath: string,
  onProgress?: (percent: number) => void,
): Promise<PolicyAttachment> {
  try {
    const { statusCode, data } = await uploadFile({
      url: API_BASE_URL + uploadPath.replace(':id', encodeURIComponent(id)),
      headers: bearer(),
      ...{ filePath, name: 'file', timeout: 5 * 60_000, onProgress },
    })
    if (statusCode >= 200 && statusCode < 300) return storedIn(data)
    throw new Error(typeof data === 'string' ? '上传失败' : messageOf(data) || '上传失败')
  } catch (failure) {
    if (failure instanceof Error) throw failure
    throw new Error('上传失败，请检查网络后重试', { cause: failure })
  } finally {
    // Also without an answer it may be there.
    announceWrite(uploadPath)
  }
}

function storedIn(body: unknown): PolicyAttachment {
  const { data = body } = Object(body) as { data?: unknown }
  if (!data || typeof data !== 'object') throw new Error('上传失败')
  return data as PolicyAttachment
}

export interface QueuedFile {
  path: string
  name: string
}

/** Sends the files that were chosen before their policy was stored, one after the other; hands back what failed. */
export async function uploadPendingAttachments<File extends QueuedFile>(
  id: string,
  queue: File[],
): Promise<File[]> {
  const failed: File[] = []
  for (const file of queue) {
    try {
      await uploadPolicyAttachment(id, file.path)
    } catch (failure) {
      console.warn('[insurance] 附件上传失败:', failure)
      failed.push(file)
    }
  }
  return failed
}

/** So long a phone is given to say that it can't open an address, in milliseconds. */
const openingPatience = 800

/** Hands a file to the browser or to the phone's own viewer. Rejects with the reason in words, never with an address. */
export async function openAttachment({ id, file_name }: PolicyAttachment): Promise<void> {
  if (phoneHost().systemInfo().platform === 'web') {
    const url = `${API_BASE_URL}/insurance/attachments/${encodeURIComponent(id)}/file`
    return openDownloaded(url, bearer(), file_name)
  }
  const { url } = await call(getPolicyAttachmentDownload, { id }, { errorDisplay: 'silent' })
  if (!url || !isWebAddress(url)) throw new Error('没有拿到下载链接')
  if (!(await opensBySystem(url))) await openDownloaded(url, {}, file_name)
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
      .openFile(path, name || '附件')
      .catch((failure: unknown) => {
        throw new Error('文件已下载，但无法打开：格式不支持', { cause: failure })
      })
  } finally {
    dropFile(path)
  }
}

const kilobyte = 1024
const megabyte = 1024 * kilobyte

export function fileSizeText(size: number | null | undefined): string {
  if (!size) return '—'
  if (size < kilobyte) return `${size} B`
  return size < megabyte ? `${(size / kilobyte).toFixed(1)} KB` : `${(size / megabyte).toFixed(1)} MB`
}

/** For statistics. */
export function getFileSizeBucket(size: unknown): 'lt_1m' | '1m_5m' | 'gte_5m' {
  const bytes = Number(size) || 0
  if (bytes < megabyte) return 'lt_1m'
  return bytes < 5 * megabyte ? '1m_5m' : 'gte_5m'
}
