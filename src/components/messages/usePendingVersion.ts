import { computed, shallowRef, watch } from 'vue'
import { checkVersion } from '@/api/messages'
import { useQuery } from '@/composables/useQuery'
import { onShow } from '@/platform/pageLifecycle'
import { setTabBarRedDotFlag } from '@/services/messages/tabbarRedDot'
import {
  getLatestVersionInfo,
  getPendingVersionInfo,
  setLatestVersionInfo,
} from '@/services/messages/versionStore'
import {
  getAppVersion,
  getCachedAppVersion,
  isInstalledApp,
  updateParams,
  type InstalledVersion,
} from '@/utils/appVersion'

const checkInterval = 60_000

/** The version in use and an available update; browsers never have one. */
export function usePendingVersion({ allowSignedOut = false } = {}) {
  const installed = shallowRef<InstalledVersion | null>(getCachedAppVersion())
  void getAppVersion().then((version) => (installed.value = version))

  const check = useQuery(checkVersion, () => (installed.value ? updateParams(installed.value) : undefined), {
    staleTime: checkInterval,
    allowSignedOut,
  })
  const offered = computed(() => {
    const response = isInstalledApp() ? check.data.value : undefined
    return response && ((response.has_update && response.version_info) || null)
  })

  /** The published information about the version in use; in browsers that is always the latest. */
  const current = computed(() => {
    const { current_version_info: own, latest_version_info: latest } = check.data.value ?? {}
    return (isInstalledApp() ? own : latest) ?? null
  })
  /** In browsers, the version is the latest published one; an installed app knows its own. */
  const versionText = computed(() => {
    const published = isInstalledApp() ? null : current.value
    const name = published?.version_name ?? installed.value?.versionName ?? '1.0.0'
    return `v${name} (build ${published?.build ?? installed.value?.build ?? 0})`
  })

  /** The update that was last stored on this device, until the response arrives. */
  const pending = shallowRef(isInstalledApp() ? getLatestVersionInfo() : null)
  watch(
    offered,
    (version) => {
      if (version === undefined) return
      setLatestVersionInfo(version)
      pending.value = version
      if (!version) setTabBarRedDotFlag('version', false)
    },
    { immediate: true },
  )
  onShow(() => {
    // The user has seen the version: remove the dot from the tab bar.
    setTabBarRedDotFlag('version', false)
    if (isInstalledApp()) pending.value = getPendingVersionInfo(installed.value?.build)
  })

  return { versionText, pending, current, state: check.state, recheck: check.reload }
}
