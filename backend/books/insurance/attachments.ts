import { randomBytes } from 'node:crypto'
import { attachmentLimits, type PolicyAttachment } from '../../../src/api/insurance'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import type { StoredFile } from '../../schema/files'
import { requirePolicy } from './policyBook'

const filesOf = (account: Account, policyId: string) =>
  account.list('policy_files').filter(({ policy_id }) => policy_id === policyId)

const attachmentRecord = ({ policy_id: _policy, secret: _secret, ...file }: StoredFile): PolicyAttachment =>
  file

export function attachmentRecords(account: Account, policyId: string): PolicyAttachment[] {
  requirePolicy(account, policyId)
  return filesOf(account, policyId).map(attachmentRecord)
}

export function requireFile(account: Account, id: string): StoredFile {
  return account.get('policy_files', id) ?? fail(404, '附件不存在或已删除')
}

export function addFile(account: Account, policyId: string, name: string, bytes: Buffer): PolicyAttachment {
  requirePolicy(account, policyId)
  const { count, size, extensions } = attachmentLimits
  const file_type = /\.(\w+)$/.exec(name)?.[1]?.toLowerCase() ?? ''
  if (!extensions.includes(file_type)) fail(422, '仅支持 PDF 或图片')
  if (!bytes.length) fail(422, '这个文件是空的')
  if (bytes.length > size) fail(413, '单个附件不能超过 20MB')
  if (filesOf(account, policyId).length >= count) fail(422, `每张保单最多 ${count} 个附件`)
  const file: StoredFile = {
    id: account.newId(),
    policy_id: policyId,
    file_name: name.slice(-255),
    file_type,
    file_size: bytes.length,
    create_time: account.clock.now().toISOString(),
    secret: randomBytes(32).toString('hex'),
  }
  account.put('policy_files', file.id, file)
  account.put('policy_file_contents', file.id, { content: bytes.toString('base64') })
  return attachmentRecord(file)
}

export function removeFile(account: Account, id: string): void {
  requireFile(account, id)
  account.remove('policy_files', id)
  account.remove('policy_file_contents', id)
}

export function removePolicyFiles(account: Account, policyId: string): void {
  for (const { id } of filesOf(account, policyId)) removeFile(account, id)
}

export function readFileBytes(account: Account, { id }: StoredFile): Buffer {
  const { content } = account.get('policy_file_contents', id) ?? fail(404, '附件不存在或已删除')
  return Buffer.from(content, 'base64')
}
