import { Hono } from 'hono'
import { readExport, requireExport } from '../books/imports/exportFiles'
import type { Context } from '../context'
import { accountOfFile, fileResponse } from './signedUrls'

const workbook = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

/** Serves exported files. Separate from `routes/`, where all responses are JSON. */
export const exportFiles = (context: Context) =>
  new Hono().get('/export/files/:id/file', (call) => {
    const account = accountOfFile(context, call, 'export_files')
    const { id, name } = requireExport(account, call.req.param('id'))
    return fileResponse(call, name, workbook, readExport(account, id))
  })
