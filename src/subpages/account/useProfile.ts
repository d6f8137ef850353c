import { shallowRef, watch } from 'vue'
import { getMe } from '@/api/account'
import { useQuery } from '@/composables/useQuery'
import { useUserStore } from '@/stores/user'
import { call, type CallOptions } from '@/utils/call'

/**
 * The signed-in user's record: the one on the device at once, then what other devices made of it. Without any there is
 * nothing to say of the account. A page about to close keeps it when its user is gone.
 */
export function useProfile() {
  const user = useUserStore()
  // Whoever deletes their account is no longer known before the page has told them: that is no expired sign-in.
  const ask = (_: object, options: CallOptions) => call(getMe, {}, { ...options, skipAuthHandler: true })
  const { problem, isFetching, reload } = useQuery(ask, () => (user.isLoggedIn ? {} : undefined), {
    name: 'profile',
    about: getMe,
    allowSignedOut: true,
    persister: {
      read: () => user.userInfo ?? undefined,
      keep: (_, latest) => latest && user.setUserInfo(latest),
    },
  })
  const profile = shallowRef(user.userInfo ?? undefined)
  watch(
    () => user.userInfo,
    (latest) => latest && (profile.value = latest),
  )
  return { data: profile, problem, isFetching, reload }
}
