import type { MergeStrategy, UserProfile } from '@/api/account'
import { declined, useMutation, type MutationContext } from '@/composables/useMutation'
import { showDialog } from '@/platform/dialogs'
import { isConflict, type ConflictQuestions } from '@/services/account/bindings'
import { useUserStore } from '@/stores/user'

interface Binding {
  /** The changes to the profile, shown until it is refetched. */
  bound: Partial<UserProfile>
  conflict: ConflictQuestions
  /** Called again with the user's choice if another account already has the same number, address or identity. */
  send(merge_strategy: MergeStrategy | undefined, context: MutationContext): Promise<void>
}

/** Binds a mobile number, email address or WeChat or Apple account, to sign in with. */
export function useBinding({ single = false } = {}) {
  const user = useUserStore()
  const { mutate, isSaving, isSubmitDisabled } = useMutation({ single })

  /**
   * If another account already has the same number, address or identity, resolves to what happened to that account:
   * "merge" or "overwrite". Otherwise "none"; undefined if binding failed.
   */
  async function bind({ bound, conflict, send }: Binding): Promise<MergeStrategy | undefined> {
    let strategy: MergeStrategy | undefined
    const result = await mutate({
      name: '这次绑定',
      async send(context) {
        try {
          return await send(strategy, context)
        } catch (failure) {
          if (strategy || !isConflict(failure)) throw failure
        }
        strategy = await chooseStrategy(conflict)
        if (!strategy) throw declined
        return send(strategy, context)
      },
      get errorText() {
        return strategy ? '操作失败' : '绑定失败'
      },
      onSuccess() {
        if (user.userInfo) user.setUserInfo({ ...user.userInfo, ...bound })
        // Ignore a failure: the binding itself has succeeded.
        user.fetchUserInfo().catch(() => {})
      },
    })
    return result && (strategy ?? 'none')
  }

  return { bind, isSaving, isSubmitDisabled }
}

async function chooseStrategy({ merge, overwrite }: ConflictQuestions): Promise<MergeStrategy | undefined> {
  if ((await showDialog(merge)).confirm) return 'merge'
  return (await showDialog(overwrite)).confirm ? 'overwrite' : undefined
}
