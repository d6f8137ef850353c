import { getFeedbackUpload, type UploadTicket } from '@/api/feedback'
import { getVisionUpload } from '@/api/messages'
import { deleteFile, readFile, readFileAsBase64 } from '@/platform/files'
import { phoneHost, type PickedFile } from '@/platform/host'
import { uploadFile } from '@/platform/http'
import { encodeJpeg, pictureInfo } from '@/platform/pictures'
import { call } from './call'

/** Sizes in bytes, sides in pixels. */
const imageLimits = {
  /** The largest original that users can choose. */
  MAX_ORIGINAL_SIZE: 5_242_880,
  TARGET_COMPRESSED_SIZE: 409_600,
  MAX_COMPRESSED_SIZE: 512_000,
  /** Pictures aren't scaled down below this, so that their text stays legible. */
  MIN_SHORT_SIDE: 600,
  RESIZE_STEP: 0.85,
  COMPRESS_QUALITY: 70,
  VISION_TARGET_BYTES: 2_097_152,
  VISION_MAX_BYTES: 5_242_880,
} as const

const visionImageBudget = {
  budget: imageLimits.VISION_TARGET_BYTES,
  hardLimit: imageLimits.VISION_MAX_BYTES,
}

export interface CompressedImage {
  compressedPath: string
  /** 0 when unknown. */
  size: number
}

const acceptedTypes = ['png', 'jpg', 'jpeg', 'bmp']
const maxSteps = 12
const infoTimeout = 3000
const tooLargeAfterAll = '图片压缩后仍然过大，请选择内容更少的截图'

/** The message of an error, or of the platform's `errMsg` record. */
function reasonOf(failure: unknown, fallback: string): string {
  const { message, errMsg } = (failure ?? {}) as { message?: unknown; errMsg?: unknown }
  return [message, errMsg].find((text): text is string => typeof text === 'string' && text !== '') ?? fallback
}

/** Whether the device supports text recognition in screenshots: all except Android before version 13. */
export function supportsScreenshotOcr(): boolean {
  try {
    const { platform, system } = phoneHost().systemInfo()
    return platform !== 'android' || Number(/\d+/.exec(system)?.[0]) >= 13
  } catch {
    return true
  }
}

/** The file type in a path or data URL, in lower case; "" if there is none. */
export function getImageExtension(path: string): string {
  if (path.startsWith('data:')) return /^data:image\/([a-z\d]+)/i.exec(path)?.[1]?.toLowerCase() ?? ''
  if (path.startsWith('blob:')) return ''
  return /[^/]\.([a-z]{2,5})$/i.exec(path)?.[1]?.toLowerCase() ?? ''
}

/** In bytes; 0 if unknown. */
async function getPickedFileSize(file: PickedFile): Promise<number> {
  const content = await readFile(file.path)
  return content?.size || Math.max(0, file.size || 0)
}

interface ChosenImages {
  tempFilePaths: string[]
  sizes: number[]
  /** How many pictures were left out because too many were chosen. */
  left: number
}

interface ChoiceOptions {
  /** Also lets the user take a photo. */
  camera?: boolean
  onChosen?: () => void
}

/** Lets the user choose pictures from the album. If one is unsuitable, the whole choice is rejected. */
export async function chooseAlbumImages(count = 1, options: ChoiceOptions = {}): Promise<ChosenImages> {
  const chosen = await phoneHost().choosePictures({ count, ...options })
  const files = chosen.slice(0, count)
  const rest = chosen.slice(count)
  for (const { path } of rest) deleteFile(path)
  const sizes = await Promise.all(files.map(getPickedFileSize))
  const types = files.map((file) => getImageExtension(file.name || file.path))
  if (types.some((type) => type !== '' && !acceptedTypes.includes(type)))
    throw new Error('不支持的图片格式，请选择 PNG、JPG、JPEG 或 BMP 格式')
  if (sizes.some((size) => size > imageLimits.MAX_ORIGINAL_SIZE)) throw new Error('图片不能超过 5MB')
  return { tempFilePaths: files.map((file) => file.path), sizes, left: rest.length }
}

async function resizeImageToJpeg(
  path: string,
  width: number,
  height: number,
): Promise<{ path: string; size: number }> {
  try {
    return await encodeJpeg(path, { width, height, quality: imageLimits.COMPRESS_QUALITY / 100 })
  } catch (failure) {
    const reason = reasonOf(failure, '')
    if (reason.includes('not a picture')) throw new Error('图片读取失败', { cause: failure })
    if (reason.includes('no canvas')) throw new Error('canvas 不可用', { cause: failure })
    throw new Error('图片缩放失败', { cause: failure })
  }
}

/**
 * Estimates how many scaling steps are still needed, so that the sizes in between needn't be encoded. Never
 * overestimates, as a smaller copy takes more bytes per pixel.
 */
const stepsTo = (budget: number, size: number) =>
  Math.max(1, Math.ceil(Math.log(budget / size) / Math.log(imageLimits.RESIZE_STEP ** 2)))

/** Scales a picture down until it fits the budget, as long as its text stays legible. */
export async function compressImageToBudget(
  path: string,
  options: { budget?: number; hardLimit?: number } = {},
): Promise<CompressedImage> {
  const { budget = imageLimits.TARGET_COMPRESSED_SIZE, hardLimit = imageLimits.MAX_COMPRESSED_SIZE } = options
  const info = await readSides(path)
  if (!info) return uncompressed(path)

  const shorter = Math.min(info.width, info.height)
  let copy: { path: string; size: number } | undefined
  for (let step = 0; step < maxSteps; step += stepsTo(budget, copy.size)) {
    if (copy) deleteFile(copy.path)
    // Go back to the last scale at which the text is legible.
    while (step && shorter * imageLimits.RESIZE_STEP ** step < imageLimits.MIN_SHORT_SIDE) step--
    const scale = imageLimits.RESIZE_STEP ** step
    const [width, height] = [info.width, info.height].map((side) => Math.max(1, Math.round(side * scale)))
    try {
      copy = await resizeImageToJpeg(path, width!, height!)
    } catch (error) {
      console.warn('[image] 缩放失败，退回平台压缩', error)
      return uncompressed(path)
    }
    const isSmallest = shorter * imageLimits.RESIZE_STEP ** (step + 1) < imageLimits.MIN_SHORT_SIDE
    if (copy.size <= budget || isSmallest) break
  }
  if (!copy || copy.size > hardLimit) throw new Error(tooLargeAfterAll)
  return { compressedPath: copy.path, size: copy.size }
}

/** A picture's width and height; undefined if they can't be read in time. */
async function readSides(path: string): Promise<{ width: number; height: number } | undefined> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const patience = new Promise<undefined>((resolve) => {
    timer = setTimeout(resolve, infoTimeout, undefined)
  })
  const info = await Promise.race([pictureInfo(path).catch(() => undefined), patience])
  clearTimeout(timer)
  return info && info.width > 0 && info.height > 0 ? info : undefined
}

/** A picture that can't be drawn is used unchanged. */
const uncompressed = (path: string): CompressedImage => ({ compressedPath: path, size: 0 })

/** Compresses a picture without scaling it. */
export async function compressImageByPlatform(
  path: string,
  hardLimit: number = imageLimits.MAX_COMPRESSED_SIZE,
): Promise<CompressedImage> {
  const sides = await readSides(path)
  const copy = sides && (await resizeImageToJpeg(path, sides.width, sides.height).catch(() => undefined))
  if (!copy) return uncompressed(path)
  if (copy.size > hardLimit) throw new Error(tooLargeAfterAll)
  return { compressedPath: copy.path, size: copy.size }
}

export async function readImageAsBase64(path: string): Promise<string> {
  if (path.startsWith('data:')) {
    const comma = path.indexOf(',')
    if (comma < 0) throw new Error('图片数据格式不正确')
    return path.slice(comma + 1)
  }
  if (!(await readFile(path))) throw new Error('访问文件失败')
  try {
    return await readFileAsBase64(path)
  } catch (cause) {
    throw new Error('读取文件失败', { cause })
  }
}

/** The file type for the upload ticket, from the path or from the file itself. */
async function typeOf(path: string, allowed: string[], fallback: string): Promise<string> {
  const named = getImageExtension(path.replace(/[?#].*$/, ''))
  if (allowed.includes(named)) return named
  const ownType = (await readFile(path))?.type.replace(/^image\/(x-ms-)?/, '').toLowerCase() ?? ''
  return allowed.includes(ownType) ? ownType : fallback
}

function checkedTicket(ticket: Partial<UploadTicket> | undefined): UploadTicket {
  const { key, upload_url, form_data } = ticket ?? {}
  if (!key || !upload_url || !form_data) throw new Error('上传凭证无效')
  return { key, upload_url, form_data }
}

/** The file storage isn't the app's backend: send it nothing but the file and the ticket's fields. */
async function upload(path: string, ticket: UploadTicket): Promise<void> {
  const response = await uploadFile({
    url: ticket.upload_url,
    filePath: path,
    name: 'file',
    formData: ticket.form_data,
  }).catch((failure) => {
    throw new Error(reasonOf(failure, '上传失败'), { cause: failure })
  })
  if (response.statusCode >= 200 && response.statusCode < 300) return
  const body = typeof response.data === 'string' ? response.data : JSON.stringify(response.data)
  throw new Error(`上传失败: HTTP ${response.statusCode} ${body}`.trim())
}

/** Uploads a picture unchanged. */
export async function uploadFeedbackImage(path: string): Promise<{ key: string }> {
  const file_ext = await typeOf(path, acceptedTypes, 'png')
  const ticket = checkedTicket(await call(getFeedbackUpload, { file_ext }))
  await upload(path, ticket)
  return { key: ticket.key }
}

export interface VisionOptions {
  scene?: 'stock_import' | 'insurance_policy'
}

/** Uploads a picture for text recognition, scaled down as far as its text stays legible. */
export async function uploadVisionImage(
  path: string,
  { scene = 'stock_import' }: VisionOptions = {},
): Promise<{ key: string; path: string; size: number }> {
  const { compressedPath, size } = await compressImageToBudget(path, visionImageBudget)
  try {
    const type = await typeOf(compressedPath, ['jpg', 'jpeg', 'png', 'webp'], 'jpg')
    const file_ext = type === 'jpeg' ? 'jpg' : type
    const ticket = checkedTicket(await call(getVisionUpload, { scene, file_ext }))
    await upload(compressedPath, ticket)
    return { key: ticket.key, path: compressedPath, size }
  } catch (failure) {
    if (compressedPath !== path) deleteFile(compressedPath)
    throw failure
  }
}

/**
 * Uploads the chosen pictures one after the other, and skips those that fail. Keeps only the uploaded copies in memory;
 * the caller deletes them.
 */
export async function pickAndUploadVisionImages(
  count = 3,
  { scene, ...options }: VisionOptions & ChoiceOptions = {},
) {
  const { tempFilePaths, left } = await chooseAlbumImages(count, options)
  const images: { path: string; key: string }[] = []
  const reasons: string[] = []
  for (const picked of tempFilePaths) {
    try {
      const { path, key } = await uploadVisionImage(picked, { scene })
      images.push({ path, key })
    } catch (failure) {
      reasons.push(reasonOf(failure, '图片处理失败'))
    }
    if (images.at(-1)?.path !== picked) deleteFile(picked)
  }
  return { images, skipped: reasons.length, reasons, left }
}
