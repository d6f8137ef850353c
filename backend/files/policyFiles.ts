import { Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { attachmentLimits } from '../../src/api/insurance'
import { addFile, readFileBytes, requireFile } from '../books/insurance/attachments'
import type { Context } from '../context'
import { fail } from '../input/apiError'
import { accountBehind, accountOfFile, fileResponse } from './signedUrls'

const mediaTypes: Record<string, string> = {
  pdf: 'application/pdf',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  webp: 'image/webp',
}

/**
 * Uploads and downloads the attachments of policies. Separate from `routes/`, where requests and responses are JSON.
 */
export function policyFiles(context: Context): Hono {
  return new Hono()
    .post(
      '/insurance/policies/:id/attachments',
      bodyLimit({
        maxSize: attachmentLimits.size + 64 * 1024,
        onError: () => fail(413, '单个附件不能超过 20MB'),
      }),
      async (call) => {
        const account = accountBehind(context, call)
        const { file } = await call.req.parseBody().catch(() => fail(422, '上传内容无效'))
        if (!(file instanceof File)) fail(422, '请选择文件')
        const bytes = Buffer.from(await file.arrayBuffer())
        return call.json(
          context.store.transaction(() => addFile(account, call.req.param('id'), file.name, bytes)),
        )
      },
    )
    .get('/insurance/attachments/:id/file', (call) => {
      const account = accountOfFile(context, call, 'policy_files')
      const file = requireFile(account, call.req.param('id'))
      const type = mediaTypes[file.file_type] ?? 'application/octet-stream'
      return fileResponse(call, file.file_name, type, readFileBytes(account, file))
    })
}
