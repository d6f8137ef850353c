import { randomInt } from 'node:crypto'
import { fail } from '../input/apiError'
import type { SendMail } from '../mail/mail'
import type { Clock } from '../market/clock'
import { createAttemptLimiter } from './attemptLimiter'

const lifetime = 5 * 60_000
const resendAfter = 60_000
const allowedTries = 5
/** Wrong codes per receiver and day. Without this limit, a new code each minute would allow thousands of guesses. */
const allowedADay = 20

const purposes = { login: '登录', bind: '身份验证', delete_account: '注销账号' } as const
type CodePurpose = keyof typeof purposes

interface IssuedCode {
  code: string
  expiresAt: number
  triesLeft: number
}

/**
 * The phone number or e-mail address to which a code is sent (`text`), and the key for counting wrong codes
 * (`guesser`).
 */
export interface Receiver {
  text: string
  guesser: string
}

/** One-time codes. They are kept in memory only, so a restart invalidates them. */
export interface SignInCodes {
  /** Sends a new code by mail, or prints it in the terminal. The former code becomes invalid. */
  send(receiver: Receiver, purpose: string): Promise<void>
  /** Throws with the status `refusal` if the code is wrong, expired or used. A correct code stays valid. */
  check(receiver: Receiver, purpose: CodePurpose, code: string, refusal: number): void
  /** Like `check`, but a correct code can't be used again. */
  redeem(receiver: Receiver, purpose: CodePurpose, code: string, refusal: number): void
  /** Creates a code without sending it, e.g. to print it when the backend starts. */
  createCode(receiver: string, purpose: CodePurpose): string
}

interface CodeContext {
  clock: Clock
  log(line: string): void
  sendMail?: SendMail
  /** For tests: always this code, without a waiting time between two codes. */
  fixedCode?: string
}

export function createSignInCodes({ clock, log, sendMail, fixedCode }: CodeContext): SignInCodes {
  const issued = new Map<string, IssuedCode>()
  const sentAt = new Map<string, number>()
  const wrongCodes = createAttemptLimiter(clock, {
    attempts: allowedADay,
    minutes: 24 * 60,
    refusal: '验证码错误次数过多，请24小时后再试',
  })
  const key = (receiver: string, purpose: string) => `${purpose} ${receiver}`

  function deleteExpired(now: number) {
    for (const [name, { expiresAt }] of issued) if (expiresAt <= now) issued.delete(name)
    for (const [name, time] of sentAt) if (time + resendAfter <= now) sentAt.delete(name)
  }

  function createCode(receiver: string, purpose: CodePurpose): string {
    const code = fixedCode ?? String(randomInt(1_000_000)).padStart(6, '0')
    const expiresAt = clock.now().getTime() + lifetime
    issued.set(key(receiver, purpose), { code, expiresAt, triesLeft: allowedTries })
    return code
  }

  function check({ text: receiver, guesser }: Receiver, purpose: CodePurpose, code: string, refusal: number) {
    wrongCodes.check(guesser)
    const held = issued.get(key(receiver, purpose))
    if (!held || held.expiresAt <= clock.now().getTime()) fail(refusal, '验证码已失效，请重新获取')
    if (held.triesLeft === 0) fail(refusal, '验证码错误次数过多，请重新获取')
    if (held.code === code.trim()) return
    held.triesLeft -= 1
    wrongCodes.countFailure(guesser)
    fail(refusal, '验证码错误')
  }

  return {
    createCode,
    check,
    async send({ text: receiver, guesser }, purpose) {
      if (!isPurpose(purpose)) fail(422, '验证码用途无效')
      wrongCodes.check(guesser)
      const now = clock.now().getTime()
      deleteExpired(now)
      if (!fixedCode && sentAt.has(key(receiver, purpose))) fail(429, '验证码发送太频繁，请稍后再试')
      sentAt.set(key(receiver, purpose), now)
      const code = createCode(receiver, purpose)
      if (sendMail && receiver.includes('@')) {
        const text = `您的验证码是 ${code}，用于${purposes[purpose]}，5 分钟内有效。请勿告诉他人。`
        return sendMail({ to: receiver, subject: 'Velmora 验证码', text }).catch((error: unknown) => {
          console.error('A sign-in code could not be mailed:', error)
          sentAt.delete(key(receiver, purpose))
          fail(503, '验证码邮件发送失败，请稍后重试')
        })
      }
      log(
        `验证码 / Code for ${receiver}: ${code}（${purposes[purpose]}，5 分钟内有效 / valid for 5 minutes）`,
      )
    },
    redeem(receiver, purpose, code, refusal) {
      check(receiver, purpose, code, refusal)
      issued.delete(key(receiver.text, purpose))
    },
  }
}

const isPurpose = (purpose: string): purpose is CodePurpose => Object.hasOwn(purposes, purpose)
