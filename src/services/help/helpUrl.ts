import { HAS_HELP_SITE, HELP_SITE_URL } from '@/config'
import { navigateTo } from '@/platform/pages'
import { useThemeStore } from '@/stores/theme'

/** The articles of the help site to which pages link. */
const helpArticlePaths = {
  ABOUT: '/docs/guide/about',
  QUICK_START: '/docs/guide/quick-start',
  PORTFOLIO_CREATE: '/docs/guide/portfolio/create-portfolio',
  PROFIT_INTRODUCTION: '/docs/guide/profit/profit-introduction',
  PROFIT_SPLIT: '/docs/guide/profit/profit-split',
  ANALYSIS_TAG: '/docs/guide/analysis/tag-system',
  ANALYSIS_CUSTOM: '/docs/guide/analysis/custom-analysis',
  ANALYSIS_PROFIT: '/docs/guide/analysis/profit-analysis',
  ANALYSIS_ALLOCATION: '/docs/guide/analysis/allocation-analysis',
  ANALYSIS_DIVIDEND: '/docs/guide/analysis/dividend-analysis',
  RECURRING_PLAN: '/docs/guide/transaction/recurring-plan',
  INDEX_COST: '/docs/guide/feature-center/index-cost',
  PROFIT_FX_PNL: '/docs/guide/profit/fx-pnl',
} as const

/** The path of an article; for an unknown key, the site's start page. */
export function helpArticlePath(key: string): string {
  return Object.hasOwn(helpArticlePaths, key)
    ? helpArticlePaths[key as keyof typeof helpArticlePaths]
    : '/docs/'
}

/** The URL of a page on the help site, in the app's theme. */
export function buildHelpUrl(base: string, path = ''): string {
  const site = String(base ?? '').replace(/\/+$/, '')
  const address = path ? `${site}/${path.replace(/^\//, '')}` : site
  try {
    const theme = useThemeStore().dataTheme === 'dark' ? 'dark' : 'light'
    return `${address}${address.includes('?') ? '&' : '?'}theme=${theme}`
  } catch (error) {
    console.warn('[help-url] 读取主题失败，帮助站维持默认外观:', error)
    return address
  }
}

/** Opens a page of the help site in the app. If no site is configured, opens the app's own page about the topic. */
export function openHelp(path: string, title: string): void {
  if (HAS_HELP_SITE)
    void navigateTo('/subpages/common/webview/webview', { url: buildHelpUrl(HELP_SITE_URL, path), title })
  else void navigateTo('/subpages/help/help', { topic: path.replace(/^.*\//, '') || undefined })
}
