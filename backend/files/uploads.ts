import { Hono } from 'hono'
import type { UploadTicket } from '../../src/api/feedback'
import type { Account } from '../accounts/account'
import type { Context } from '../context'
import { fail } from '../input/apiError'
import type { PlacedText } from '../pictures/placedText'
import type { StoredThread } from '../schema/feedback'
import type { Upload } from '../schema/files'

const pictureTypes = ['png', 'jpg', 'jpeg', 'bmp']
const maxPictureSize = 5 * 1024 * 1024
/** Per request for text recognition. */
const maxPictures = 9

export function issueTicket(account: Account, scene: string, fileType = '', origin: string): UploadTicket {
  const type = fileType.toLowerCase()
  if (!pictureTypes.includes(type)) fail(422, '只支持 png、jpg、jpeg、bmp 格式的图片')
  const key = `${scene}/${account.newId()}.${type}`
  account.put('uploads', key, { key, at: account.clock.now().toISOString() })
  return { key, upload_url: `${origin}/api/v1/uploads`, form_data: { key } }
}

const day = 24 * 60 * 60 * 1000

/**
 * Deletes pictures for text recognition after a day, but keeps those of feedback. Returns the number of deleted
 * pictures.
 */
export function deleteOldPictures({ store, clock }: Context, owner: string): number {
  const sent = new Set(store.list<StoredThread>('feedback', owner).flatMap(({ images }) => images))
  const dayAgo = new Date(clock.now().getTime() - day).toISOString()
  const isOld = (key: string) => (store.get<Upload>('uploads', owner, key)?.at ?? '') < dayAgo
  const old = store.ids('uploads', owner).filter((key) => !sent.has(key) && isOld(key))
  store.transaction(() => old.forEach((key) => store.remove('uploads', owner, key)))
  return old.length
}

export async function textsOfUploads(
  account: Account,
  keys: unknown,
  { pictures }: Context,
): Promise<PlacedText[][]> {
  const contents = (Array.isArray(keys) ? keys.slice(0, maxPictures) : []).map(
    (key) => account.get('uploads', key)?.content ?? fail(422, '图片已失效，请重新选择'),
  )
  if (!contents.length) fail(422, '请先选择图片')
  return pictures.read(contents)
}

/**
 * Receives pictures, and serves those of feedback. Requests have no token: the random key of the picture authorises
 * them.
 */
export function uploads({ store, accountOf }: Context): Hono {
  function accountWith(key: unknown): Account | undefined {
    const owner = typeof key === 'string' ? store.ownerOf('uploads', key) : undefined
    return owner === undefined ? undefined : accountOf(owner)
  }

  const routes = new Hono().get('/uploads/feedback/:name', (call) => {
    const key = `feedback/${call.req.param('name')}`
    const content = accountWith(key)?.get('uploads', key)?.content ?? fail(404, '图片不存在')
    return call.body(new Uint8Array(Buffer.from(content, 'base64')), 200, {
      'Content-Type': `image/${key.slice(key.lastIndexOf('.') + 1).replace('jpg', 'jpeg')}`,
      'X-Content-Type-Options': 'nosniff',
    })
  })
  return routes.post('/uploads', async (call) => {
    const { key, file } = await call.req.parseBody().catch(() => fail(422, '上传内容无效'))
    const content = file instanceof File ? Buffer.from(await file.arrayBuffer()).toString('base64') : ''
    const account = accountWith(key)
    const ticket = account?.get('uploads', key)
    if (!account || !ticket || ticket.content !== undefined) fail(403, '上传凭证无效')
    if (!(file instanceof File) || file.size === 0) fail(422, '请选择图片')
    if (file.size > maxPictureSize) fail(413, '图片不能超过 5MB')
    account.put('uploads', ticket.key, { ...ticket, content })
    return call.body(null, 204)
  })
}
