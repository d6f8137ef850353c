import { fail } from '../input/apiError'
import type { Clock } from '../market/clock'

/**
 * Limits attempts to guess a secret. Unknown identities are limited, too, so that nobody can find out which ones
 * exist.
 */
export interface AttemptLimiter {
  /** Throws while this identity has too many failures. */
  check(identity: string): void
  countFailure(identity: string): void
  reset(identity: string): void
}

interface Limit {
  /** How many failures are allowed within `minutes` of the first one. */
  attempts: number
  minutes: number
  refusal: string
}

export function createAttemptLimiter(clock: Clock, { attempts, minutes, refusal }: Limit): AttemptLimiter {
  const tried = new Map<string, { failed: number; until: number }>()

  function removeExpired() {
    const now = clock.now().getTime()
    for (const [identity, { until }] of tried) if (until <= now) tried.delete(identity)
  }

  return {
    check(identity) {
      removeExpired()
      if ((tried.get(identity)?.failed ?? 0) >= attempts) fail(429, refusal)
    },
    countFailure(identity) {
      const { failed, until } = tried.get(identity) ?? {
        failed: 0,
        until: clock.now().getTime() + minutes * 60_000,
      }
      tried.set(identity, { failed: failed + 1, until })
    },
    reset: (identity) => void tried.delete(identity),
  }
}

export const createPasswordLimiter = (clock: Clock) =>
  createAttemptLimiter(clock, {
    attempts: 10,
    minutes: 10,
    refusal: '密码错误次数过多，请10分钟后再试，或使用验证码登录',
  })
