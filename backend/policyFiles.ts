import { Hono, type Context as Call } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { attachmentLimits } from '../src/records/insurance'
import type { Account } from './account'
import { addFile, isSealed, readFileBytes, requireFile, type StoredFile } from './books/insurance/attachments'
import { fail, type Context } from './context'
import { readSession, signedInUser } from './users'

const mediaTypes: Record<string, string> = {
  ...{ pdf: 'application/pdf', jpg: 'image/jpeg', jpeg: 'image/jpeg' },
  ...{ png: 'image/png', webp: 'image/webp' },
}

/** The files of policies travel as they are, beside the calls of JSON. */
export function policyFiles(context: Context): Hono {
  const { store, accountOf, clock } = context

  function accountBehind(call: Call): Account {
    const user = signedInUser(context, readSession(call.req.header('Authorization')))
    return user === undefined ? fail(401, '请先登录') : accountOf(user)
  }

  /** For its owner, and for a while for whoever was given its sealed address. */
  function findFile(call: Call): { account: Account; file: StoredFile } {
    const id = call.req.param('id') ?? ''
    const { until, seal } = call.req.query()
    const owner = seal ? store.ownerOf('policy_files', id) : undefined
    const account = owner === undefined ? accountBehind(call) : accountOf(owner)
    const file = requireFile(account, id)
    if (owner !== undefined && !isSealed(file, until ?? '', seal!, clock.now().getTime()))
      fail(403, '下载地址已过期，请重新打开附件')
    return { account, file }
  }

  return new Hono()
    .post(
      '/insurance/policies/:id/attachments',
      bodyLimit({
        maxSize: attachmentLimits.size + 64 * 1024,
        onError: () => fail(413, '单个附件不能超过 20MB'),
      }),
      async (call) => {
        const account = accountBehind(call)
        const { file } = await call.req.parseBody().catch(() => fail(422, '上传内容无效'))
        if (!(file instanceof File)) fail(422, '请选择文件')
        const bytes = Buffer.from(await file.arrayBuffer())
        return call.json(store.transaction(() => addFile(account, call.req.param('id'), file.name, bytes)))
      },
    )
    .get('/insurance/attachments/:id/file', (call) => {
      const { account, file } = findFile(call)
      return call.body(new Uint8Array(readFileBytes(account, file)), 200, {
        'Content-Type': mediaTypes[file.file_type] ?? 'application/octet-stream',
        'Content-Disposition': `attachment; filename*=UTF-8''${encodeURIComponent(file.file_name)}`,
        'Cache-Control': 'private, no-store',
        'X-Content-Type-Options': 'nosniff',
      })
    })
}
