import { computed, watch } from 'vue'
import { checkVersion, getImportantUnread, getUnreadCount, type VersionInfo } from '@/api/messages'
import { useQuery } from '@/composables/useQuery'
import { onHide, onShow, usePage } from '@/platform/pageLifecycle'
import type { ImportantNotice } from '@/services/messages/notices'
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
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { getAppVersion, getCachedAppVersion, isInstalledApp, updateParams } from '@/utils/appVersion'
import { call } from '@/utils/call'

/** Milliseconds before a notification opens, so that the page can load first. */
const settleTime = 2000
const busyPause = 3000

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
  /** How many more attempts to make while another notification is open. */
  tries: number
  onOpened: () => void
}

/** Opens important messages, the notice of a new version, and the release notes after an update. */
export function useHomeNotices(open: (notice: ImportantNotice) => boolean | undefined) {
  const user = useUserStore()

  const unread = useQuery(getUnreadCount)
  const important = computed(() => unread.data.value?.important_unread ?? 0)
  const badge = computed(() =>
    important.value > 99 ? '99+' : important.value ? String(important.value) : '',
  )
  const hasOthers = computed(() => (unread.data.value?.total_unread ?? 0) > important.value)

  // Notifications only open while this page is visible. If the user leaves before, they open when the page is next
  // shown.
  const timers = new Set<ReturnType<typeof setTimeout>>()
  const page = usePage()
  const later = (wait: number, work: () => void) => {
    if (!page.visible.value) return undefined
    const timer = setTimeout(() => {
      timers.delete(timer)
      work()
    }, wait)
    timers.add(timer)
    return timer
  }
  onHide(() => {
    timers.forEach(clearTimeout)
    timers.clear()
  })

  const messages = useQuery(getImportantUnread)
  /** Whether to open a message: once each time the page is shown, and after the user has closed the previous one. */
  let isMessageDue = false
  let messageTimer: ReturnType<typeof setTimeout> | undefined
  let openedMessage: ImportantNotice['id'] | undefined
  onShow(() => (isMessageDue = true))
  watch(messages.data, () => {
    clearTimeout(messageTimer)
    if (isMessageDue) messageTimer = later(settleTime, openMessage)
  })

  function openMessage() {
    const [first] = (messages.data.value?.has_unread && messages.data.value.messages) || []
    if (!first || !open(first)) return
    isMessageDue = false
    openedMessage = first.id
  }

  /** Removes a closed message at once, so that it doesn't reopen before the backend has marked it as read. */
  function onChange({ show }: { show: boolean }) {
    if (show) return
    messages.change((current) => ({
      ...current,
      messages: current.messages?.filter(({ id }) => id !== openedMessage),
    }))
  }

  let offeredBuild = 0
  let versionDue: DueNotice | undefined
  function openVersionLater(due: DueNotice, wait = settleTime) {
    later(wait, () => {
      if (open(due.notice)) {
        versionDue = undefined
        due.onOpened()
      } else if (due.tries > 1) openVersionLater({ ...due, tries: due.tries - 1 }, busyPause)
    })
  }

  /** Checks for a new version: once per start of the installed app, as soon as the user is signed in. */
  async function checkVersionPrompt() {
    if (!user.isLoggedIn || !isInstalledApp()) return
    try {
      const installed = await getAppVersion()
      const response = await call(checkVersion, updateParams(installed), { errorDisplay: 'silent' })
      const decision = decideVersionPrompt({
        localBuild: installed.build,
        latestVersion: response.latest_version_info,
        pendingVersion: response.version_info,
        hasUpdate: Boolean(response.has_update),
        updateLevel: response.update_level,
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
      openVersionLater(versionDue)
    } catch (error) {
      console.warn('[Version] 检查版本更新失败:', error)
    }
  }

  /** Removes the notice of a version that has been installed since. */
  async function clearInstalledVersion() {
    const installed = getCachedAppVersion() ?? (await getAppVersion())
    if (clearInstalledVersionInfo(installed.build)) setTabBarRedDotFlag('version', false)
  }

  let isChecked = false
  onShow(() => {
    void clearInstalledVersion()
    if (isChecked && versionDue) openVersionLater(versionDue)
    else if (!isChecked) void checkVersionPrompt()
    isChecked ||= user.isLoggedIn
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
    onChange,
    onConfirm(id: ImportantNotice['id']) {
      answerVersion(id, true)
      isMessageDue = true
    },
    onCancel: (id: ImportantNotice['id']) => answerVersion(id, false),
  }
}
