import { fail } from '../input/refusal'
import type { Clock } from '../market/clock'

const allowedTries = 10
const minutes = 10

/** Makes whoever guesses at a password wait. Unknown identities wait too, so that nobody learns which exist. */
export interface PasswordTries {
  /** Ends the call while this identity has to wait. */
  check(identity: string): void
  countWrong(identity: string): void
  forget(identity: string): void
}

export function createPasswordTries(clock: Clock): PasswordTries {
  const tried = new Map<string, { wrong: number; until: number }>()

  function dropOld() {
    const now = clock.now().getTime()
    for (const [identity, { until }] of tried) if (until <= now) tried.delete(identity)
  }

  return {
    check(identity) {
      dropOld()
      if ((tried.get(identity)?.wrong ?? 0) >= allowedTries)
        fail(429, `密码错误次数过多，请${minutes}分钟后再试，或使用验证码登录`)
    },
    countWrong(identity) {
      const wrong = (tried.get(identity)?.wrong ?? 0) + 1
      tried.set(identity, { wrong, until: clock.now().getTime() + minutes * 60_000 })
    },
    forget: (identity) => void tried.delete(identity),
  }
}
