import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { storeFile } from '@/platform/files'
import { installPhoneHost, phoneHost, type PickedFile, type SystemInfo } from '@/platform/host'
import { setTransport } from '@/platform/http'
import { encodeJpeg, pictureInfo } from '@/platform/pictures'
import { expectConsole } from '../../tests/expectConsole'
import {
  chooseAlbumImages,
  compressImageByPlatform,
  compressImageToBudget,
  getImageExtension,
  pickAndUploadVisionImages,
  readImageAsBase64,
  supportsScreenshotOcr,
  uploadFeedbackImage,
  uploadVisionImage,
} from './image'

vi.mock('@/platform/pictures')

const host = phoneHost()
const picture = (size = 10, type = 'image/png') => storeFile(new Blob(['x'.repeat(size)], { type }))
const picked = (name: string, size = 10): PickedFile => ({ path: picture(1), name, size })
const offer = (...files: PickedFile[]) =>
  installPhoneHost({
    ...host,
    choosePictures: async () => files.map((file) => ({ ...file, path: picture(file.size) })),
  })

/** Simulates pictures whose copies have one byte per `pixelsPerByte` pixels. */
function drawPictures(width: number, height: number, pixelsPerByte = 1) {
  vi.mocked(pictureInfo).mockResolvedValue({ width, height, size: 1, type: 'png' })
  vi.mocked(encodeJpeg).mockImplementation(async (_path, copy) => ({
    path: storeFile(new Blob(['x'], { type: 'image/jpeg' })),
    size: Math.round((copy.width * copy.height) / pixelsPerByte),
  }))
}

beforeEach(() => setActivePinia(createPinia()))
afterEach(() => {
  installPhoneHost(host)
  setTransport()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it.each([
  ['photos/Holdings.JPG', 'jpg'],
  ['photos/.png', ''],
  ['clip.mp4', ''],
  ['photos.old/holdings', ''],
  ['data:image/png;base64,AA', 'png'],
  ['data:text/plain,png', ''],
  ['blob:http://localhost/a.png', ''],
])('the type of %s is "%s"', (path, type) => expect(getImageExtension(path)).toBe(type))

it.each([
  [{ platform: 'android', system: 'Android 12' }, false],
  [{ platform: 'android', system: 'Android 13' }, true],
  [{ platform: 'android', system: 'Android' }, false],
  [{ platform: 'ios', system: 'iOS 9' }, true],
  [undefined, true],
])('whether %j can read screenshots: %s', (info, expected) => {
  const systemInfo = () => {
    if (!info) throw new Error('no information')
    return info as SystemInfo
  }
  installPhoneHost({ ...host, systemInfo })
  expect(supportsScreenshotOcr()).toBe(expected)
})

describe('# choosing pictures', () => {
  it('refuses all if one has a wrong type or is too large', async () => {
    offer(picked('a.png'), picked('b.gif'))
    await expect(chooseAlbumImages(2)).rejects.toThrow('不支持的图片格式，请选择 PNG、JPG、JPEG 或 BMP 格式')
    offer(picked('a.png'), picked('b.png', 6_000_000))
    await expect(chooseAlbumImages(2)).rejects.toThrow('图片不能超过 5MB')
    offer(picked('screenshot'), picked('b.bmp', 5_242_880))
    expect((await chooseAlbumImages(2)).sizes).toEqual([10, 5_242_880])
    // Files beyond the limit aren't checked.
    offer(picked('a.png'), picked('b.png', 20), picked('c.gif'), picked('d.png', 6_000_000))
    expect(await chooseAlbumImages(2)).toMatchObject({ sizes: [10, 20], left: 2 })
  })
})

describe('# shrinking pictures', () => {
  it.each([
    {
      name: 'a picture that fits keeps its sides',
      sides: [1000, 1000],
      budget: 1_000_000,
      last: [1000, 1000],
    },
    { name: 'a large one shrinks step by step', sides: [2000, 1000], budget: 1_500_000, last: [1700, 850] },
    { name: 'a photo is drawn twice', sides: [4000, 3000], budget: 2_500_000, last: [1775, 1331], drawn: 2 },
    { name: 'a short side is never made illegible', sides: [700, 900], budget: 10, last: [700, 900] },
  ])('$name', async ({ sides: [width = 0, height = 0], budget, last, drawn }) => {
    vi.mocked(encodeJpeg).mockClear()
    drawPictures(width, height)
    await compressImageToBudget('file', { budget, hardLimit: 5_000_000 })
    expect(vi.mocked(encodeJpeg).mock.lastCall?.[1]).toMatchObject({ width: last[0], height: last[1] })
    if (drawn) expect(encodeJpeg).toHaveBeenCalledTimes(drawn)
  })

  it('compresses without resizing, up to a size limit', async () => {
    drawPictures(700, 900)
    expect(await compressImageByPlatform('file', 630_000)).toMatchObject({ size: 630_000 })
    await expect(compressImageByPlatform('file')).rejects.toThrow('图片压缩后仍然过大')
    vi.mocked(encodeJpeg).mockRejectedValue({ errMsg: 'encodeJpeg:fail' })
    expect(await compressImageByPlatform('file')).toEqual({ compressedPath: 'file', size: 0 })
  })

  it("gives up above the limit, and sends the original if the picture can't be drawn", async () => {
    drawPictures(700, 900)
    await expect(compressImageToBudget('file')).rejects.toThrow('图片压缩后仍然过大，请选择内容更少的截图')
    expectConsole('[image]')
    vi.mocked(encodeJpeg).mockRejectedValue({ errMsg: 'encodeJpeg:fail' })
    expect(await compressImageToBudget('file')).toEqual({ compressedPath: 'file', size: 0 })
    vi.useFakeTimers()
    vi.mocked(pictureInfo).mockReturnValue(new Promise(() => {}))
    const waiting = compressImageToBudget('file')
    await vi.advanceTimersByTimeAsync(3000)
    expect(await waiting).toEqual({ compressedPath: 'file', size: 0 })
  })
})

describe('# uploading pictures', () => {
  const ticket = { key: 'k/1', upload_url: 'https://storage.example.com/put', form_data: { policy: 'p' } }
  let calls: Request[]
  let data: Record<string, unknown>
  let storageResponses: Response[]

  beforeEach(() => {
    calls = []
    data = { ...ticket }
    storageResponses = []
    drawPictures(800, 800)
    setTransport(async (request) => {
      calls.push(request.clone())
      if (!request.url.startsWith(ticket.upload_url)) return Response.json({ data })
      return storageResponses.shift() ?? new Response(null, { status: 204 })
    })
  })

  it('requests an upload URL, and sends only the file and the given fields there', async () => {
    expect(await uploadFeedbackImage(picture(10, 'image/bmp'))).toEqual({ key: 'k/1' })
    const [asking, sending] = calls as [Request, Request]
    expect(new URL(asking.url).pathname).toMatch(/\/feedback\/cos-upload-token$/)
    expect([asking.method, new URL(asking.url).search, await asking.text()]).toEqual([
      'POST',
      '?file_ext=bmp',
      '',
    ])
    expect([...sending.headers.keys()].join().toLowerCase()).toBe('content-type')
    const form = await sending.formData()
    expect([...form.keys()]).toEqual(['policy', 'file'])

    await uploadVisionImage(picture(), { scene: 'insurance_policy' })
    expect(new URL(calls[2]!.url).search).toBe('?scene=insurance_policy&file_ext=jpg')
  })

  it("refuses an incomplete upload URL, and reports the storage's response", async () => {
    storageResponses = [new Response('denied ', { status: 403 })]
    await expect(uploadFeedbackImage(picture())).rejects.toThrow(/^上传失败: HTTP 403 denied$/)
    delete data.form_data
    calls = []
    await expect(uploadFeedbackImage(picture())).rejects.toThrow('上传凭证无效')
    expect(calls).toHaveLength(1)
  })

  it('continues after a picture that fails', async () => {
    storageResponses = [new Response(), new Response('full', { status: 507 }), new Response()]
    offer(picked('a.png'), picked('b.png'), picked('c.png'))
    const result = await pickAndUploadVisionImages()
    expect(result.images.map((image) => image.key)).toEqual(['k/1', 'k/1'])
    expect([result.skipped, result.reasons]).toEqual([1, ['上传失败: HTTP 507 full']])
  })
})

it('reads files and data URLs as base64', async () => {
  expect(await readImageAsBase64(storeFile(new Blob(['abc'])))).toBe('YWJj')
  expect(await readImageAsBase64('data:image/png;base64,QQ==')).toBe('QQ==')
  await expect(readImageAsBase64('data:image/png')).rejects.toThrow('图片数据格式不正确')
  await expect(readImageAsBase64('gone')).rejects.toThrow('访问文件失败')
})
