import { fail } from '../input/apiError'
import type { Clock } from '../market/clock'

/** Makes whoever guesses at a secret wait. Unknown identities wait too, so that nobody learns which exist. */
export interface AttemptLimiter {
  /** Ends the call while this identity has to wait. */
  check(identity: string): void
  countFailure(identity: string): void
  reset(identity: string): void
}

interface Limit {
  /** So many wrong ones are taken within the time that begins with the first of them. */
  most: number
  minutes: number
  refusal: string
}

export function createAttemptLimiter(clock: Clock, { most, minutes, refusal }: Limit): AttemptLimiter {
  const tried = new Map<string, { wrong: number; until: number }>()

  function dropOld() {
    const now = clock.now().getTime()
    for (const [identity, { until }] of tried) if (until <= now) tried.delete(identity)
  }

  return {
    check(identity) {
      dropOld()
      if ((tried.get(identity)?.wrong ?? 0) >= most) fail(429, refusal)
    },
    countFailure(identity) {
      const { wrong, until } = tried.get(identity) ?? {
        wrong: 0,
        until: clock.now().getTime() + minutes * 60_000,
      }
      tried.set(identity, { wrong: wrong + 1, until })
    },
    reset: (identity) => void tried.delete(identity),
  }
}

export const createPasswordLimiter = (clock: Clock) =>
  createAttemptLimiter(clock, {
    most: 10,
    minutes: 10,
    refusal: '密码错误次数过多，请10分钟后再试，或使用验证码登录',
  })
