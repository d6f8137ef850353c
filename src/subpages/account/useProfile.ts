import { shallowRef, watch } from 'vue'
import { getMe } from '@/api/account'
import { useQuery } from '@/composables/useQuery'
import { useUserStore } from '@/stores/user'
import { call, type CallOptions } from '@/utils/call'

/**
 * The user's profile: first the copy on this device, then the response. It remains after signing out, so that a
 * closing page still shows it. With `mayBeDeleted`, 401 doesn't mean that the session has expired.
 */
export function useProfile({ mayBeDeleted = false } = {}) {
  const user = useUserStore()
  const fetchProfile = (_: object, options: CallOptions) =>
    call(getMe, {}, { ...options, skipAuthHandler: mayBeDeleted })
  const { problem, isFetching, reload } = useQuery(fetchProfile, () => (user.isLoggedIn ? {} : undefined), {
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
