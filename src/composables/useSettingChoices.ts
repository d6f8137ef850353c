import { shallowReactive } from 'vue'
import { saveSetting } from '@/records/account'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { useSettings } from './useSettings'
import { useWrite } from './useWrite'

/** What a user chose and the server is yet to take, by user and setting: it holds on every page. */
const chosen = shallowReactive(new Map<string, { value: unknown }>())
/** Saves follow one another, so that the server ends with what was chosen last. */
let queue: Promise<unknown> = Promise.resolve()

interface ChoiceOptions {
  /** Said when the server refuses without a reason. */
  refused?: string
  /** What others must learn, also when the page was left. */
  onStored?: () => void
  /** What was stored before is in force again, as far as it is known. */
  onRefused?: () => void
}

/**
 * Small preferences that the server keeps. A choice is in force at once; one that the server doesn't take gives way
 * to what is stored.
 */
export function useSettingChoices() {
  const user = useUserStore()
  const settings = useSettings()
  const { write, isWriting } = useWrite()
  const placeOf = (key: string) => `${user.ledgerOwner} ${key}`

  /** Undefined while the server has told nothing, and for what was never set. */
  function valueOf(key: string): unknown {
    const choice = chosen.get(placeOf(key))
    return choice ? choice.value : settings.data.value?.settings[key]
  }

  /** True once the server has the choice, unless another one followed or the page was left. */
  function choose(key: string, value: unknown, options: ChoiceOptions = {}): Promise<boolean> {
    const place = placeOf(key)
    const choice = { value }
    const isLatest = () => chosen.get(place) === choice
    // Whoever is here by then has settings of their own.
    const isTheirs = () => place === placeOf(key)
    chosen.set(place, choice)
    const saved = queue.then(async () => {
      let isStored = false
      const onStored = () => {
        isStored = true
        keep({ [key]: value })
        options.onStored?.()
      }
      const written = isLatest() && isTheirs() && (await save(key, value, onStored, options.refused))
      if (!isLatest()) return false
      chosen.delete(place)
      if (!isStored && isTheirs()) options.onRefused?.()
      return Boolean(written)
    })
    queue = saved.catch(() => {})
    return saved
  }

  const save = (key: string, value: unknown, onStored: () => void, refused = '保存失败，请重试') =>
    write({
      name: '这项设置',
      send: (once) => call(saveSetting, { body: { key, value } }, once),
      onStored,
      refused,
    })

  /** What the server has by now, before it is asked anew. */
  const keep = (values: Record<string, unknown>) =>
    settings.change((known) => ({ ...known, settings: { ...known.settings, ...values } }))

  return { settings, valueOf, choose, keep, isSaving: isWriting }
}
