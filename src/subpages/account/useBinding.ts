import { declined, useWrite, type Once } from '@/composables/useWrite'
import { showDialog } from '@/platform/dialogs'
import type { MergeStrategy, UserProfile } from '@/records/account'
import { isConflict, type ConflictQuestions } from '@/services/account/bindings'
import { useUserStore } from '@/stores/user'

interface Binding {
  /** What the profile says of it until it is read anew. */
  bound: Partial<UserProfile>
  conflict: ConflictQuestions
  /** The second time, with the way that was chosen, it sends the same proof again. */
  send(merge_strategy: MergeStrategy | undefined, once: Once): Promise<void>
}

/** Makes a number, an address or a provider's account a way to sign in here. */
export function useBinding({ single = false } = {}) {
  const user = useUserStore()
  const { write, isWriting, isTaken } = useWrite({ single })

  /** Resolves with what became of another account that had it; "none" when nobody did. */
  async function bind({ bound, conflict, send }: Binding): Promise<MergeStrategy | undefined> {
    let strategy: MergeStrategy | undefined
    const written = await write({
      name: '这次绑定',
      async send(once) {
        try {
          return await send(strategy, once)
        } catch (failure) {
          if (strategy || !isConflict(failure)) throw failure
        }
        strategy = await settle(conflict)
        if (!strategy) throw declined
        return send(strategy, once)
      },
      get refused() {
        return strategy ? '操作失败' : '绑定失败'
      },
      onStored() {
        if (user.userInfo) user.setUserInfo({ ...user.userInfo, ...bound })
        // It is bound, whatever becomes of this.
        user.fetchUserInfo().catch(() => {})
      },
    })
    return written && (strategy ?? 'none')
  }

  return { bind, isWriting, isTaken }
}

async function settle({ merge, overwrite }: ConflictQuestions): Promise<MergeStrategy | undefined> {
  if ((await showDialog(merge)).confirm) return 'merge'
  return (await showDialog(overwrite)).confirm ? 'overwrite' : undefined
}
