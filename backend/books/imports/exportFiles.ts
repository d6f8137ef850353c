import { randomBytes } from 'node:crypto'
import type { ExportFile } from '../../../src/api/imports'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import type { StoredExport } from '../../schema/files'
import { sendNotification } from '../messages/messages'

const lifetime = 24 * 60 * 60 * 1000

const isExpired = ({ clock }: Account, { expires_at }: ExportFile) =>
  clock.now().getTime() >= Date.parse(expires_at)

/** Returns the number of deleted files. */
export function deleteExpiredExports(account: Account): number {
  const expired = account.list('export_files').filter((file) => isExpired(account, file))
  account.transaction(() => {
    for (const { id } of expired) {
      account.remove('export_files', id)
      account.remove('export_contents', id)
    }
  })
  return expired.length
}

/** Stores an exported file for 24 hours, and notifies the user. */
export function storeExport(account: Account, name: string, content: Uint8Array, reason: string): ExportFile {
  const file: StoredExport = {
    id: account.newId(),
    name,
    size: content.length,
    expires_at: new Date(account.clock.now().getTime() + lifetime).toISOString(),
    secret: randomBytes(32).toString('hex'),
  }
  account.put('export_files', file.id, file)
  account.put('export_contents', file.id, { content: Buffer.from(content).toString('base64') })
  sendNotification(account, {
    date: account.today,
    title: '导出文件已生成',
    content: `${reason}可以直接在这里打开「${name}」，一天内有效，只有您本人可以打开。`,
    page: '/subpages/my/data-export/data-export',
    params: { file: file.id },
  })
  return exportRecord(file)
}

export const exportRecord = ({ secret: _secret, ...file }: StoredExport): ExportFile => file

export function requireExport(account: Account, id: string): StoredExport {
  const file = account.get('export_files', id)
  return !file || isExpired(account, file) ? fail(404, '导出文件已过期，请重新导出') : file
}

export function readExport(account: Account, id: string): Buffer {
  const { content } =
    account.get('export_contents', requireExport(account, id).id) ?? fail(404, '导出文件已过期，请重新导出')
  return Buffer.from(content, 'base64')
}
