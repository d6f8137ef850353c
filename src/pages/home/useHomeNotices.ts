import { computed, shallowRef } from 'vue'
import { onEvent } from '@/platform/events'
import { onHide, onShow, usePage } from '@/platform/pageLife'
import type { VersionInfo } from '@/records/messages'
import { getImportantUnread, getUnreadCount, type ImportantNotice } from '@/services/messages/notices'
import { checkAppVersion } from '@/services/messages/version'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import {
  getAppChannel,
  getAppVersion,
  getCachedAppVersion,
  getVersionPlatform,
  isInstalledApp,
} from '@/utils/appVersion'
import { setTabBarRedDotFlag } from '@/services/messages/tabbarRedDot'
import {
  clearInstalledVersionInfo,
  decideVersionPrompt,
  getLastDismissedBuild,
  getLastSeenReleaseBuild,
  setLastDismissedBuild,
  setLastSeenReleaseBuild,
  setLatestVersionInfo,
} from '@/services/messages/versionStore'

/** The page settles before a notice opens. */
const settleTime = 2000
const busyPause = 3000
const afterAnswer = 500

const updateId = 0
const releaseNotesId = -1

function versionNotice(id: number, title: string, version: VersionInfo): ImportantNotice {
  const isUpdate = id === updateId
  return {
    id,
    title,
    content: version.changelog,
    detail_url: version.detail_url,
    type: isUpdate ? 'important' : 'upgraded',
    action_type: isUpdate ? 'open_url' : 'none',
    action_data: isUpdate ? { url: version.store_url, backup_url: version.store_backup_url } : null,
  }
}

interface DueNotice {
  notice: ImportantNotice
  /** How often it is tried while another notice is open. */
  tries: number
  onOpened?: () => void
}

/** What waits for the user: important messages, a new version, the notes of the one just installed. */
export function useHomeNotices(open: (notice: ImportantNotice) => boolean | undefined) {
  const user = useUserStore()
  const important = shallowRef(0)
  const hasOthers = shallowRef(false)
  const badge = computed(() =>
    important.value > 99 ? '99+' : important.value ? String(important.value) : '',
  )
  let isOpen = false
  let offeredBuild = 0

  // Nothing opens over another page: what was due waits for the next show.
  const timers = new Set<ReturnType<typeof setTimeout>>()
  let versionDue: DueNotice | undefined
  const page = usePage()
  const later = (wait: number, work: () => void) => {
    if (!page.visible.value) return
    const timer = setTimeout(() => {
      timers.delete(timer)
      work()
    }, wait)
    timers.add(timer)
  }
  onHide(() => {
    timers.forEach(clearTimeout)
    timers.clear()
  })

  function openLater(due: DueNotice, wait = settleTime) {
    later(wait, () => {
      if (open(due.notice)) {
        if (due === versionDue) versionDue = undefined
        due.onOpened?.()
      } else if (due.tries > 1) openLater({ ...due, tries: due.tries - 1 }, busyPause)
    })
  }

  const clear = () => {
    important.value = 0
    hasOthers.value = false
  }
  onEvent('auth:logout', clear)
  onEvent('auth:user-switch', clear)

  async function checkImportantNotices() {
    if (!user.isLoggedIn || isOpen) return
    try {
      const { has_unread: hasUnread, messages = [] } = await getImportantUnread()
      const [first] = messages
      if (hasUnread && first) openLater({ notice: first, tries: 1 })
    } catch (error) {
      console.warn('[Home] Check important notifications failed:', error)
    }
  }

  async function loadUnreadCount() {
    if (!user.isLoggedIn) return
    try {
      const count = await getUnreadCount()
      if (!count) return
      important.value = count.important_unread ?? 0
      hasOthers.value = count.total_unread - important.value > 0
    } catch (error) {
      console.warn('[Home] Fetch unread count failed:', error)
    }
  }

  /** Once for each start of an installed app. */
  async function checkVersionPrompt() {
    if (!user.isLoggedIn || !isInstalledApp()) return
    try {
      const installed = await getAppVersion()
      const answer = await checkAppVersion({
        platform: getVersionPlatform(installed),
        version: installed.versionName,
        build: installed.build,
        channel: getAppChannel(),
      })
      const decision = decideVersionPrompt({
        localBuild: installed.build,
        latestVersion: answer.latest_version_info,
        pendingVersion: answer.version_info,
        hasUpdate: Boolean(answer.has_update),
        updateLevel: answer.update_level,
        dismissedBuild: getLastDismissedBuild(),
        seenBuild: getLastSeenReleaseBuild(),
      })
      const { mode, version, level } = decision
      if (decision.writeSeen !== null) setLastSeenReleaseBuild(decision.writeSeen)
      setLatestVersionInfo(decision.cacheForBanner ? version : null)
      if (mode !== 'upgraded') setTabBarRedDotFlag('version', mode === 'update')
      if (!decision.dialog || !version) return

      const isUpdate = mode === 'update'
      const title = isUpdate
        ? version.title || `发现新版本 ${version.version_name}`
        : `已更新至 ${version.version_name}`
      const { version_name, build } = version
      if (isUpdate) offeredBuild = build
      versionDue = {
        notice: versionNotice(isUpdate ? updateId : releaseNotesId, title, version),
        tries: isUpdate ? 1 : 3,
        onOpened() {
          if (!isUpdate) setLastSeenReleaseBuild(decision.writeSeenOnDialogSuccess)
          analytics.track('version_prompt_shown', { mode, ...(isUpdate && { level }), version_name, build })
        },
      }
      openLater(versionDue)
    } catch (error) {
      console.warn('[Version] 检查版本更新失败:', error)
    }
  }

  /** A version that is installed by now is no news any more. */
  async function forgetInstalledVersion() {
    const installed = getCachedAppVersion() ?? (await getAppVersion())
    if (clearInstalledVersionInfo(installed.build)) setTabBarRedDotFlag('version', false)
  }

  let isChecked = false
  onShow(() => {
    void forgetInstalledVersion()
    if (isChecked && versionDue) openLater(versionDue)
    else if (!isChecked) void checkVersionPrompt()
    isChecked = true
  })

  function answerVersion(id: ImportantNotice['id'], confirmed: boolean) {
    if (id === releaseNotesId) {
      const action = confirmed ? 'detail' : 'dismiss'
      analytics.track('version_prompt_action', { mode: 'upgraded', action })
    } else if (id === updateId && offeredBuild) {
      const action = confirmed ? 'confirm' : 'cancel'
      analytics.track('version_prompt_action', { mode: 'update', action, build: offeredBuild })
      setLastDismissedBuild(offeredBuild)
      offeredBuild = 0
      setTabBarRedDotFlag('version', false)
    }
  }

  return {
    badge,
    hasOthers,
    checkImportantNotices,
    loadUnreadCount,
    onChange: ({ show }: { show: boolean }) => void (isOpen = show),
    onConfirm(id: ImportantNotice['id']) {
      answerVersion(id, true)
      later(afterAnswer, checkImportantNotices)
      later(afterAnswer, loadUnreadCount)
    },
    onCancel(id: ImportantNotice['id']) {
      answerVersion(id, false)
      later(afterAnswer, loadUnreadCount)
    },
  }
}
