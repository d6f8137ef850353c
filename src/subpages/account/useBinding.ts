import type { MergeStrategy, UserProfile } from '@/api/account'
import { declined, useMutation, type MutationContext } from '@/composables/useMutation'
import { showDialog } from '@/platform/dialogs'
import { isConflict, type ConflictQuestions } from '@/services/account/bindings'
import { useUserStore } from '@/stores/user'

interface Binding {
  /** What the profile says of it until it is read anew. */
  bound: Partial<UserProfile>
  conflict: ConflictQuestions
  /** The second time, with the way that was chosen, it sends the same proof again. */
  send(merge_strategy: MergeStrategy | undefined, context: MutationContext): Promise<void>
}

/** Makes a number, an address or a provider's account a way to sign in here. */
export function useBinding({ single = false } = {}) {
  const user = useUserStore()
  const { mutate, isSaving, isSubmitDisabled } = useMutation({ single })

  /** Resolves with what became of another account that had it; "none" when nobody did. */
  async function bind({ bound, conflict, send }: Binding): Promise<MergeStrategy | undefined> {
    let strategy: MergeStrategy | undefined
    const written = await mutate({
      name: '这次绑定',
      async send(context) {
        try {
          return await send(strategy, context)
        } catch (failure) {
          if (strategy || !isConflict(failure)) throw failure
        }
        strategy = await settle(conflict)
        if (!strategy) throw declined
        return send(strategy, context)
      },
      get refused() {
        return strategy ? '操作失败' : '绑定失败'
      },
      onSuccess() {
        if (user.userInfo) user.setUserInfo({ ...user.userInfo, ...bound })
        // It is bound, whatever becomes of this.
        user.fetchUserInfo().catch(() => {})
      },
    })
    return written && (strategy ?? 'none')
  }

  return { bind, isSaving, isSubmitDisabled }
}

async function settle({ merge, overwrite }: ConflictQuestions): Promise<MergeStrategy | undefined> {
  if ((await showDialog(merge)).confirm) return 'merge'
  return (await showDialog(overwrite)).confirm ? 'overwrite' : undefined
}
