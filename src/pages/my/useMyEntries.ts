import { computed, type Ref } from 'vue'
import type { VersionInfo } from '@/api/messages'
import type { IconName } from '@/components/controls/app-icon/icons'
import { showDialog } from '@/platform/dialogs'
import { phoneHost } from '@/platform/host'
import { navigateTo, reLaunch } from '@/platform/pages'
import type { QueryInput } from '@/platform/query'
import { openHelp } from '@/services/help/helpUrl'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'

interface Entry {
  icon: IconName
  title: string
  badge?: string
  dot?: boolean
  open: () => void
}

const openPage = (url: string, query?: QueryInput) => void navigateTo(url, query)

const signInPage = '/pages/login/login'
const aboutPage = '/subpages/my/about/about'

/** The links of the "my" tab. */
export function useMyEntries(pending: Ref<VersionInfo | null>) {
  const user = useUserStore()
  const isKnown = computed(() => Boolean(user.userInfo))
  const forUser = (url: string) => () => openPage(isKnown.value ? url : signInPage)

  const settings: { title: string; entries: Entry[] } = {
    title: '常用设置',
    entries: [
      {
        icon: 'settings',
        title: '常用设置',
        open: forUser('/subpages/my/common-settings/common-settings'),
      },
      { icon: 'bookmark', title: '标签库管理', open: forUser('/subpages/portfolio/tag-manager/tag-manager') },
      {
        icon: 'user',
        title: '账号与安全',
        open: forUser('/subpages/my/account-settings/account-settings'),
      },
      {
        icon: 'download',
        title: '数据导出',
        open: () => openPage(user.isLoggedIn ? '/subpages/my/data-export/data-export' : signInPage),
      },
      {
        icon: 'laptop',
        title: '在电脑上使用',
        badge: '网页版 · 扫码登录',
        open() {
          analytics.track('web_version_entry', { source: 'my_menu' })
          openPage('/subpages/my/web-version/web-version')
        },
      },
    ],
  }

  const support = computed(() => {
    const version = pending.value
    const entries: Entry[] = [
      {
        icon: 'info',
        title: '关于我们',
        badge: version ? `发现新版本：${version.version_name}` : undefined,
        dot: version !== null,
        open: () => openPage(aboutPage),
      },
      {
        icon: 'help',
        title: '使用帮助',
        open: () => openHelp('/docs/', '使用帮助'),
      },
      {
        icon: 'message',
        title: '意见反馈',
        open: () => openPage('/subpages/my/help-feedback/help-feedback'),
      },
    ]
    if (user.userInfo?.role === 'admin')
      entries.push({ icon: 'shield', title: '管理员入口', open: () => openPage('/subpages/admin/index') })
    return { title: '帮助与支持', entries }
  })

  // In a WeChat mini program, WeChat manages the sign-in, so users can't sign out.
  const inWeChat = phoneHost().systemInfo().hostName === 'WeChat'

  async function signOut() {
    const { confirm } = await showDialog({ title: '提示', content: '确定要退出登录吗？' })
    if (!confirm) return
    user.logout()
    await reLaunch('/pages/home/home')
  }

  return {
    settings,
    support,
    openProfile: forUser('/subpages/my/edit-profile/edit-profile'),
    openAbout: () => openPage(aboutPage),
    canSignOut: computed(() => isKnown.value && !inWeChat),
    signOut,
  }
}
