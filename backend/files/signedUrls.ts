import type { Context as Call } from 'hono'
import { createHmac, timingSafeEqual } from 'node:crypto'
import type { Account } from '../accounts/account'
import { readSession, signedInUser } from '../accounts/users'
import type { Context } from '../context'
import { fail } from '../input/apiError'
import type { SignedFile } from '../schema/files'

const openFor = 10 * 60 * 1000

const signatureOf = ({ id, secret }: SignedFile, until: number) =>
  createHmac('sha256', secret).update(`${id} ${until}`).digest('hex')

/** The query of a signed URL: everybody who has it can download the file for some minutes. */
export function signedQuery(file: SignedFile, now: number): string {
  const until = now + openFor
  return new URLSearchParams({ until: String(until), seal: signatureOf(file, until) }).toString()
}

function hasValidSignature(file: SignedFile, until: string, seal: string, now: number): boolean {
  const expected = Buffer.from(signatureOf(file, Number(until)))
  const signature = Buffer.from(seal)
  return Number(until) > now && signature.length === expected.length && timingSafeEqual(signature, expected)
}

export function accountBehind(context: Context, call: Call): Account {
  const user = signedInUser(context, readSession(call.req.header('Authorization')))
  return user === undefined ? fail(401, '请先登录') : context.accountOf(user)
}

/** The account that owns the requested file: the signed-in user's, or that of a signed URL. */
export function accountOfFile(
  context: Context,
  call: Call,
  collection: 'policy_files' | 'export_files',
): Account {
  const id = call.req.param('id') ?? ''
  const { until = '', seal } = call.req.query()
  const owner = seal ? context.store.ownerOf(collection, id) : undefined
  if (owner === undefined) return accountBehind(context, call)
  const account = context.accountOf(owner)
  if (!hasValidSignature(account.get(collection, id)!, until, seal!, context.clock.now().getTime()))
    fail(403, '下载地址已过期，请重新打开')
  return account
}

export const fileResponse = (call: Call, name: string, type: string, bytes: Uint8Array) =>
  call.body(new Uint8Array(bytes), 200, {
    'Content-Type': type,
    'Content-Disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name)}`,
    'X-Content-Type-Options': 'nosniff',
  })
