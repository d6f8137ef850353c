import { Hono } from 'hono'
import { fail, readBody, userId, type Context } from '../context'

const pictureTypes = ['png', 'jpg', 'jpeg', 'bmp']
const largestPicture = 5 * 1024 * 1024
const longestText = 2000

/** The right to upload one picture; the picture itself takes its place. */
interface Upload {
  key: string
  /** Base64 of the picture, once it is there. */
  content?: string
}

/** What users tell the service, and the pictures that they add to it. */
export function feedback({ store, clock }: Context): Hono {
  const routes = new Hono()

  const issueTicket = (scene: string) => (call: Parameters<typeof userId>[0]) => {
    const owner = userId(call)
    const type = call.req.query('file_ext')?.toLowerCase() ?? ''
    if (!pictureTypes.includes(type)) fail(422, '只支持 png、jpg、jpeg、bmp 格式的图片')
    const key = `${scene}/${store.newId()}.${type}`
    store.put('uploads', owner, key, { key } satisfies Upload)
    const upload_url = new URL('/api/v1/uploads', call.req.url).href
    return call.json({ code: 0, data: { key, upload_url, form_data: { key } } })
  }
  routes.post('/feedback/cos-upload-token', issueTicket('feedback'))
  routes.post('/imports/vision/upload-token', issueTicket('vision'))

  // The caller sends no token here: knowing the random key of an unused ticket is the right to upload.
  routes.post('/uploads', async (call) => {
    const { key, file } = await call.req.parseBody().catch(() => fail(422, '上传内容无效'))
    const ticket = typeof key === 'string' ? store.find<Upload>('uploads', key) : undefined
    if (!ticket || ticket.doc.content !== undefined) fail(403, '上传凭证无效')
    if (!(file instanceof File) || file.size === 0) fail(422, '请选择图片')
    if (file.size > largestPicture) fail(413, '图片不能超过 5MB')
    const content = Buffer.from(await file.arrayBuffer()).toString('base64')
    store.put('uploads', ticket.owner, ticket.doc.key, { ...ticket.doc, content } satisfies Upload)
    return call.body(null, 204)
  })

  routes.post('/feedback/', async (call) => {
    const owner = userId(call)
    const { type, content, contact, images = [], device_info } = await readBody(call)
    if (typeof type !== 'string' || !type) fail(422, '请选择反馈类型')
    if (typeof content !== 'string' || !content.trim()) fail(422, '请填写反馈内容')
    if (content.length > longestText) fail(422, `反馈内容不能超过${longestText}个字`)
    const isUploaded = (key: unknown) =>
      typeof key === 'string' && store.get<Upload>('uploads', owner, key)?.content !== undefined
    if (!Array.isArray(images) || !images.every(isUploaded)) fail(422, '图片上传未完成，请重新上传')
    const id = store.newId()
    const create_time = clock.now().toISOString()
    store.put('feedback', owner, id, { id, type, content, contact, images, device_info, create_time })
    return call.json({ id })
  })

  return routes
}
