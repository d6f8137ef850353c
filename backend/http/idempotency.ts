import { createHash, createHmac } from 'node:crypto'
import type { Account } from '../accounts/account'
import type { Context } from '../context'
import { ApiError, fail } from '../input/apiError'

/** A write with an idempotency key. `line` is its method and path, `content` its query and body. */
export interface IdempotentCall {
  key: string
  line: string
  content: string
}

const week = 7 * 24 * 60 * 60 * 1000

/**
 * Executes the work, or returns the stored response if this request was executed before. Call it in the transaction
 * of the work.
 */
export function withIdempotencyKey(
  account: Account,
  { key, line, content }: IdempotentCall,
  work: () => string,
): string {
  if (!/^[\x20-\x7e]{1,100}$/.test(key)) fail(422, '请求标识无效')
  const id = createHash('sha256').update(`${key}\n${line}`).digest('hex')
  const hash = createHmac('sha256', key).update(content).digest('hex')
  const stored = account.get('answers', id)
  if (stored && stored.content !== hash)
    throw new ApiError(409, '这次提交已经保存过，内容不能再改，请重新提交', { key_taken: true })
  if (stored) return stored.answer
  const response = work()
  // Don't store the response if the request has deleted the user.
  if (!account.count('users')) return response
  account.put('answers', id, { content: hash, answer: response, at: account.clock.now().toISOString() })
  return response
}

/** Returns the number of deleted responses. */
export const deleteOldResponses = ({ store, clock }: Context): number =>
  store.removeBefore('answers', new Date(clock.now().getTime() - week).toISOString())
