// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PolicyAttachment } from '@/api/insurance'
import { storeFile } from '@/platform/files'
import { installPhoneHost, phoneHost, type PhoneHost } from '@/platform/host'
import { setTransport } from '@/platform/http'
import {
  chooseAttachmentFile,
  fileSizeText,
  getFileSizeBucket,
  openAttachment,
  uploadPolicyAttachment,
} from './attachments'

const browser = phoneHost()
const on = (more: Partial<PhoneHost>) => installPhoneHost({ ...browser, ...more })

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  installPhoneHost(browser)
  setTransport()
  vi.useRealTimers()
})

const most = 20 * 1024 * 1024
test.each([
  ['保单.PDF', 'file:1', most, '保单.PDF'],
  ['', 'content://files%2Fscan.pdf?id=1', 0, 'scan.pdf'],
  ['保单.pdf', 'file:1', most + 1, '单个附件不能超过 20MB'],
  ['照片.heic', 'file:1', 1, '仅支持 PDF 或图片'],
  ['policy', 'file:1', 1, '仅支持 PDF 或图片'],
])('"%s" at %s with %i bytes: %s', async (name, path, size, expected) => {
  on({ chooseFile: async () => ({ name, path, size }) })
  const chosen = await chooseAttachmentFile().catch((refusal: Error) => ({ name: refusal.message }))
  expect(chosen?.name).toBe(expected)
})

test('shows no message if the user cancels the file picker', async () => {
  on({ chooseFile: () => Promise.reject({ errMsg: 'choose:fail cancel' }) })
  expect(await chooseAttachmentFile()).toBeUndefined()
  on({ chooseFile: () => Promise.reject({ errMsg: 'choose:fail no permission' }) })
  await expect(chooseAttachmentFile()).rejects.toThrow('选择文件失败')
})

test("opens a file on the phone, or downloads it if the phone can't", async () => {
  const fetched: string[] = []
  const opened: string[] = []
  setTransport((request) => {
    fetched.push(new URL(request.url).pathname)
    return request.url.endsWith('/download')
      ? Response.json({ url: 'https://files.example/secret/policy.pdf' })
      : new Response('%PDF')
  })
  const phone = {
    systemInfo: () => ({ ...browser.systemInfo(), platform: 'ios' as const }),
    openFile: async (_path: string, name: string) => void opened.push(name),
  }
  const file = { id: '7', file_name: 'policy.pdf' } as PolicyAttachment
  const open = async () => {
    const done = openAttachment(file).catch((refusal: Error) => refusal.message)
    await vi.advanceTimersByTimeAsync(800)
    return done
  }
  on({ ...phone, openAddress: async () => {} })
  await open()
  expect([fetched.length, opened]).toEqual([1, []])
  on({ ...phone, openAddress: () => Promise.reject({ errMsg: 'no app' }) })
  await open()
  expect([fetched.at(-1), opened]).toEqual(['/secret/policy.pdf', ['policy.pdf']])
  // Error messages don't contain the file's URL.
  setTransport((request) =>
    request.url.endsWith('/download')
      ? Response.json({ url: 'https://files.example/secret/policy.pdf' })
      : new Response('', { status: 410 }),
  )
  expect(await open()).toBe('下载失败（HTTP 410）')
})

test('a file that was stored despite a timeout counts as uploaded', async () => {
  const stored: object[] = []
  let isStored = true
  setTransport((request) => {
    if (request.method === 'GET') return Response.json([...stored])
    if (isStored) stored.push({ id: 'new', file_name: 'policy.pdf' })
    return new Response('<html>', { status: 504 })
  })
  const path = storeFile(new Blob(['%PDF']))
  expect(await uploadPolicyAttachment('7', path)).toMatchObject({ id: 'new' })
  isStored = false
  await expect(uploadPolicyAttachment('7', path)).rejects.toThrow('上传失败，请检查网络后重试')
})

test('formats file sizes', () => {
  expect([0, 1023, 1536, 1_572_864].map(fileSizeText)).toEqual(['—', '1023 B', '1.5 KB', '1.5 MB'])
  expect([undefined, 1_048_575, 1_048_576, 5_242_880].map(getFileSizeBucket)).toEqual([
    ...['lt_1m', 'lt_1m', '1m_5m', 'gte_5m'],
  ])
})
