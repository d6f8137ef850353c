import { shallowReactive } from 'vue'
import { useUserStore } from '@/stores/user'
import { useMutation, type MutationContext } from './useMutation'

/** Choices that the backend hasn't confirmed yet, by user and name. All pages show them. */
const chosen = shallowReactive(new Map<string, { value: unknown }>())
/** Saves run one after the other, so that the backend ends up with the latest choice. */
let queue: Promise<unknown> = Promise.resolve()

export interface ChoiceOptions {
  /** The message if the backend rejects the choice without a reason. */
  errorText?: string
  /** Runs after saving, even if the page was closed meanwhile. */
  onSuccess?: () => void
  /** Runs after a rejected save; the stored value applies again. */
  onRefused?: () => void
}

interface Choice extends ChoiceOptions {
  /** Identifies the setting. */
  name: string
  value: unknown
  send: (context: MutationContext) => Promise<unknown>
}

/** Applies a choice at once, and reverts it if the backend rejects it. */
export function useOptimisticChoices() {
  const user = useUserStore()
  const { mutate, isSaving } = useMutation()
  const keyOf = (name: string) => `${user.ledgerOwner} ${name}`

  /**
   * Resolves to true once the choice is saved; to false if that failed, another choice followed or the page was
   * closed.
   */
  function choose({ name, value, errorText = '保存失败，请重试', ...choice }: Choice): Promise<boolean> {
    const key = keyOf(name)
    const pending = { value }
    const isLatest = () => chosen.get(key) === pending
    // Whether the same user is still signed in.
    const isCurrent = () => key === keyOf(name)
    chosen.set(key, pending)
    const saved = queue.then(async () => {
      let isStored = false
      const onSuccess = () => {
        isStored = true
        choice.onSuccess?.()
      }
      const result =
        isLatest() &&
        isCurrent() &&
        (await mutate({ name: '这项设置', send: choice.send, onSuccess, errorText }))
      if (!isLatest()) return false
      chosen.delete(key)
      if (!isStored && isCurrent()) choice.onRefused?.()
      return Boolean(result)
    })
    queue = saved.catch(() => {})
    return saved
  }

  return {
    /** The unconfirmed choice, if any. */
    waiting: (name: string) => chosen.get(keyOf(name)),
    choose,
    isSaving,
  }
}
