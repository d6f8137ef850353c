import { shallowRef, watch } from 'vue'
import { useAnswer } from '@/composables/useAnswer'
import { getMe } from '@/records/account'
import { useUserStore } from '@/stores/user'

/**
 * The signed-in user's record: the one on the device at once, then what other devices made of it. Without any there is
 * nothing to say of the account. A page about to close keeps it when its user is gone.
 */
export function useProfile() {
  const user = useUserStore()
  const { problem, isAsking, reload } = useAnswer(
    'profile',
    () => (user.isLoggedIn ? {} : undefined),
    getMe,
    {
      forEverybody: true,
      copy: {
        read: () => user.userInfo && { data: user.userInfo, timestamp: 0 },
        keep: (_, latest) => latest && user.setUserInfo(latest),
      },
    },
  )
  const profile = shallowRef(user.userInfo)
  watch(
    () => user.userInfo,
    (latest) => latest && (profile.value = latest),
  )
  return { profile, problem, isAsking, reload }
}
