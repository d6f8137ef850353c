import { onScopeDispose } from 'vue'
import { onEvent } from '@/platform/events'

/** What a question gets when a newer one was asked, its page was left, or its user signed out. */
export const stale = Symbol('stale answer')

/**
 * The newest question wins: `ask` resolves with the answer, or with `stale` when nobody waits for it any more.
 * A failure of a stale question is dropped like its answer.
 */
export function useLatest() {
  let newest = 0
  const forget = () => void newest++
  onScopeDispose(forget)
  onEvent('auth:logout', forget)
  onEvent('auth:user-switch', forget)

  async function ask<T>(question: Promise<T> | (() => Promise<T>)): Promise<T | typeof stale> {
    const mine = ++newest
    try {
      const answer = await (typeof question === 'function' ? question() : question)
      return mine === newest ? answer : stale
    } catch (error) {
      if (mine !== newest) return stale
      throw error
    }
  }

  return { ask, forget }
}
