import { shallowRef } from 'vue'
import { onShow } from '@/platform/pageLife'
import { checkAppVersion } from '@/services/messages/version'
import { useUserStore } from '@/stores/user'
import {
  getAppChannel,
  getAppVersion,
  getCachedAppVersion,
  getVersionPlatform,
  isInstalledApp,
  type InstalledVersion,
} from '@/utils/appVersion'
import { setTabBarRedDotFlag } from '@/services/messages/tabbarRedDot'
import {
  getLatestVersionInfo,
  getPendingVersionInfo,
  setLatestVersionInfo,
} from '@/services/messages/versionStore'

const checkInterval = 60_000

/** The installed version, and the newer one that waits; in a browser none ever does. */
export function usePendingVersion() {
  const user = useUserStore()
  const installed = shallowRef<Pick<InstalledVersion, 'versionName' | 'build'>>(
    getCachedAppVersion() ?? { versionName: '1.0.0', build: 0 },
  )
  const pending = shallowRef(isInstalledApp() ? getLatestVersionInfo() : null)
  let lastCheck = 0

  async function checkForNewVersion() {
    if (!user.isLoggedIn || Date.now() - lastCheck < checkInterval) return
    lastCheck = Date.now()
    try {
      const version = await getAppVersion()
      const answer = await checkAppVersion({
        platform: getVersionPlatform(version),
        build: version.build,
        version: version.versionName,
        channel: getAppChannel(),
      })
      const offered = answer.has_update ? (answer.version_info ?? null) : null
      setLatestVersionInfo(offered)
      pending.value = offered
      if (!offered) setTabBarRedDotFlag('version', false)
    } catch (error) {
      console.error('[My] 检查版本更新失败:', error)
    }
  }

  onShow(async () => {
    // Who comes here has seen what the dot tells of.
    setTabBarRedDotFlag('version', false)
    installed.value = getCachedAppVersion() ?? (await getAppVersion())
    if (!isInstalledApp()) return
    pending.value = getPendingVersionInfo(installed.value.build)
    await checkForNewVersion()
  })

  return { installed, pending }
}
