import {
  attachmentLimits,
  getPolicyAttachmentDownload,
  getPolicyAttachments,
  type PolicyAttachment,
} from '@/api/insurance'
import { API_BASE_URL } from '@/config'
import { phoneHost, type PickedFile } from '@/platform/host'
import { uploadFile, type HttpFailure } from '@/platform/http'
import { call } from '@/utils/call'
import { invalidateQueries } from '@/utils/queryCache'
import { authHeaders, openServedFile } from '@/utils/servedFile'
import { messageOf } from '@/utils/toast'

/** Choosing, uploading and opening the attachments of a policy. */

export const attachmentHint = '支持 PDF 与图片，单个 ≤20MB，最多 10 个'

/** Lets the user choose a file; undefined if cancelled. Throws with a message for the user if it is unsuitable. */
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

function getFileNameFromUrl(path: string): string {
  const name = path.split('?')[0]!.replace(/^.*(\/|%2F)/i, '')
  try {
    return decodeURIComponent(name) || 'attachment'
  } catch {
    return name
  }
}

const uploadPath = '/insurance/policies/:id/attachments'

const filesOf = (id: string) =>
  call(getPolicyAttachments, { id }, { errorDisplay: 'silent' }).catch(() => undefined)

/** Uploads a file. Rejects with a message for the user. */
export async function uploadPolicyAttachment(
  id: string,
  filePath: string,
  onProgress?: (percent: number) => void,
): Promise<PolicyAttachment> {
  const before = await filesOf(id)
  try {
    const { statusCode, data } = await uploadFile({
      url: API_BASE_URL + uploadPath.replace(':id', encodeURIComponent(id)),
      headers: authHeaders(),
      filePath,
      name: 'file',
      timeout: 5 * 60_000,
      onProgress,
    })
    if (statusCode >= 200 && statusCode < 300) return storedIn(data)
    // After a server error, the file may have been stored: checked below.
    if (statusCode >= 500) throw { errMsg: `uploadFile:fail ${statusCode}` } satisfies HttpFailure
    throw new Error(typeof data === 'string' ? '上传失败' : messageOf(data) || '上传失败')
  } catch (failure) {
    if (failure instanceof Error) throw failure
    // Check whether the file was stored and only the response was lost.
    const arrived = before && (await filesOf(id))?.find((file) => before.every((one) => one.id !== file.id))
    if (arrived) return arrived
    throw new Error('上传失败，请检查网络后重试', { cause: failure })
  } finally {
    // Refetch in any case, as the file may have been stored without a response.
    invalidateQueries(uploadPath)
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

/** Uploads the files that were chosen before the policy was saved, one at a time. Returns those that failed. */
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

/** Rejects with a message for the user. */
export const openAttachment = ({ id, file_name }: PolicyAttachment): Promise<void> =>
  openServedFile({
    path: `/insurance/attachments/${encodeURIComponent(id)}/file`,
    name: file_name || '附件',
    askAddress: () => call(getPolicyAttachmentDownload, { id }, { errorDisplay: 'silent' }),
  })

const kilobyte = 1024
const megabyte = 1024 * kilobyte

export function fileSizeText(size: number | null | undefined): string {
  if (!size) return '—'
  if (size < kilobyte) return `${size} B`
  return size < megabyte ? `${(size / kilobyte).toFixed(1)} KB` : `${(size / megabyte).toFixed(1)} MB`
}

/** For telemetry. */
export function getFileSizeBucket(size: unknown): 'lt_1m' | '1m_5m' | 'gte_5m' {
  const bytes = Number(size) || 0
  if (bytes < megabyte) return 'lt_1m'
  return bytes < 5 * megabyte ? '1m_5m' : 'gte_5m'
}
