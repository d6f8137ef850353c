import { shallowRef } from 'vue'
import { useUserStore } from '@/stores/user'
import { resolveUserId, storage } from '@/utils/storage'

/** A display option for today's quotes, stored on the device. The first choice is the default. */
export function useQuoteChoice<const Choice extends string>(name: string, choices: readonly Choice[]) {
  const key = `daily_quote_${name}_${resolveUserId(useUserStore().userInfo) || 'anon'}` as const
  const stored = storage.get(key)
  const choice = shallowRef(choices.find((one) => one === stored) ?? choices[0]!)

  function choose(next: Choice) {
    choice.value = next
    storage.keep(key, next)
  }
  return [choice, choose] as const
}
