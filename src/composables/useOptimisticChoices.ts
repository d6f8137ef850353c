import { shallowReactive } from 'vue'
import { useUserStore } from '@/stores/user'
import { useMutation, type MutationContext } from './useMutation'

/** What a user chose and the server is yet to take, by user and name: it holds on every page. */
const chosen = shallowReactive(new Map<string, { value: unknown }>())
/** Saves follow one another, so that the server ends with what was chosen last. */
let queue: Promise<unknown> = Promise.resolve()

export interface ChoiceOptions {
  /** Said when the server refuses without a reason. */
  refused?: string
  /** What others must learn, also when the page was left. */
  onSuccess?: () => void
  /** What was stored before is in force again, as far as it is known. */
  onRefused?: () => void
}

interface Choice extends ChoiceOptions {
  /** What is chosen, apart from everything else that can be. */
  name: string
  value: unknown
  send: (context: MutationContext) => Promise<unknown>
}

/** A choice is in force at once; one that the server doesn't take gives way to what is stored. */
export function useOptimisticChoices() {
  const user = useUserStore()
  const { mutate, isSaving } = useMutation()
  const placeOf = (name: string) => `${user.ledgerOwner} ${name}`

  /** True once the server has the choice, unless another one followed or the page was left. */
  function choose({ name, value, refused = '保存失败，请重试', ...choice }: Choice): Promise<boolean> {
    const place = placeOf(name)
    const mine = { value }
    const isLatest = () => chosen.get(place) === mine
    // Whoever is here by then has choices of their own.
    const isTheirs = () => place === placeOf(name)
    chosen.set(place, mine)
    const saved = queue.then(async () => {
      let isStored = false
      const onSuccess = () => {
        isStored = true
        choice.onSuccess?.()
      }
      const written =
        isLatest() &&
        isTheirs() &&
        (await mutate({ name: '这项设置', send: choice.send, onSuccess, refused }))
      if (!isLatest()) return false
      chosen.delete(place)
      if (!isStored && isTheirs()) choice.onRefused?.()
      return Boolean(written)
    })
    queue = saved.catch(() => {})
    return saved
  }

  return {
    /** What waits for the server, if anything does. */
    waiting: (name: string) => chosen.get(placeOf(name)),
    choose,
    isSaving,
  }
}
