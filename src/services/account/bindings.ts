import type { DialogOptions } from '@/platform/dialogs'
import { statusOf } from '@/platform/http'
import { isIdempotencyKeyReused } from '@/utils/call'
import { isEmailAddress } from './signIn'

/** The questions to ask if the phone number or other identity already belongs to another account. */
export interface ConflictQuestions {
  merge: DialogOptions
  overwrite: DialogOptions
}

const questions = (
  subject: string,
  identity: string,
  overwrite: Pick<DialogOptions, 'title' | 'content' | 'confirmText'>,
): ConflictQuestions => ({
  merge: {
    title: '账号冲突',
    content: `该${subject}已绑定其他${identity}，是否合并数据？\n合并：将原账号数据迁移到当前账号。\n不合并：可选择覆盖绑定。`,
    confirmText: '合并数据',
    cancelText: '不合并',
  },
  overwrite: { ...overwrite, cancelText: '取消', danger: true },
})

const overwriteQuestion = (subject: string) =>
  questions(subject, '账号', {
    title: '覆盖绑定警告',
    content: `是否强制绑定该${subject}？\n\n警告：强制绑定将丢弃原账号的所有数据，且不可恢复！`,
    confirmText: '强制绑定',
  })

export const providerConflict = questions('账号', '用户', {
  title: '覆盖绑定',
  content: '覆盖绑定将删除原账号及其所有数据，且无法恢复！确认覆盖吗？',
  confirmText: '确认覆盖',
})

/** The identities that users type and confirm with a code. */
export const reachable = {
  phone: {
    title: '绑定手机号',
    note: '绑定后可使用手机号登录 App',
    label: '手机号',
    placeholder: '请输入手机号',
    problem: '请输入正确的手机号',
    takesCode: (phone: string) => /^1\d{10}$/.test(phone),
    isComplete: (phone: string) => phone.length === 11,
    conflict: overwriteQuestion('手机号'),
  },
  email: {
    title: '绑定邮箱',
    note: '绑定后可使用邮箱登录 App',
    label: '邮箱地址',
    placeholder: '请输入邮箱地址',
    problem: '请输入正确的邮箱地址',
    takesCode: isEmailAddress,
    isComplete: isEmailAddress,
    conflict: overwriteQuestion('邮箱'),
  },
}
export type Reachable = keyof typeof reachable

/**
 * Whether a request failed because the identity belongs to another account. The status 409 is also used for a reused
 * idempotency key, which is excluded.
 */
export function isConflict(failure: unknown): boolean {
  const { data } = (failure ?? {}) as { data?: { code?: unknown } }
  return (statusOf(failure) === 409 || data?.code === 409) && !isIdempotencyKeyReused(failure)
}
