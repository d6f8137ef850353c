import { getCashSummary } from '@/api/cash'
import { getHomeStats } from '@/api/home'
import { homeStatsCopy } from '@/components/home/useHomeStats'
import { chromeState } from '@/platform/chrome'
import { readItemText } from '@/platform/storage'
import { appScript } from '@/platform/webPage'
import { homeSettingKeys } from '@/services/home/homeLayout'
import { useChartCacheStore } from '@/stores/chartCache'
import { useThemeStore } from '@/stores/theme'
import { useUserStore } from '@/stores/user'
import { storage, userScopedKey } from '@/utils/storage'
import { persistedQueryKey, removeSwrCache, writeSwrCache } from '@/utils/swrCache'

const name = 'start_picture_cache'

/** The storage keys of everything that home's first card shows. */
const ofDevice = ['hide_assets', 'userSettings', 'display_main_currency']
const ofUser = [
  persistedQueryKey('home stats', getHomeStats.path),
  persistedQueryKey('cash summary', getCashSummary.path),
  'app_pnl_color_scheme',
  ...Object.values(homeSettingKeys),
]

/**
 * Saves home's first card as HTML, which `public/start.js` shows at the next start until the app has loaded. Not
 * saved if the next start would draw the card differently, e.g. because another window has newer data.
 */
export function saveStartSnapshot(): void {
  // Delete the snapshot of another window: it may be outdated.
  clearStartSnapshot()
  const user = useUserStore()
  const startsHidden = Boolean(storage.get('userSettings')?.hideAmountByDefault || storage.get('hide_assets'))
  if (user.hideAssets !== startsHidden) return
  // Another window may have loaded newer figures than this one shows.
  const next = homeStatsCopy.read({}, getHomeStats.path)
  const shown = useChartCacheStore().getHomeStats
  if (!next || JSON.stringify(next) !== JSON.stringify(shown)) return
  // Below a banner, the card would be at the wrong position.
  const card = document.querySelector('[data-page="pages/home/home"] .total-assets:first-child')
  if (!card?.querySelector('.hero-figure')) return
  const theme = useThemeStore().currentTheme
  // Don't save a tab bar with the old theme: it adopts a new one only when a tab shows.
  if (theme !== (chromeState.tabBar.borderStyle === 'white' ? 'dark' : 'light')) return
  const sources = [...ofDevice, ...ofUser.map((key) => userScopedKey(key, user.userInfo))]
  writeSwrCache(name, user.userInfo, {
    app: appScript(),
    theme,
    html: snapshotHtml(card),
    from: sources.map((key) => [key, endOf(key)]),
  })
}

/** The end of a stored value, to detect changes: that of a cached response contains the time of writing. */
const endOf = (key: string) => String(readItemText(key)).slice(-100)

export const clearStartSnapshot = () => removeSwrCache(name, useUserStore().userInfo)

/** The card in its parent elements, without their other children. */
function snapshotHtml(card: Element): string {
  let picture = card.cloneNode(true) as HTMLElement
  for (
    let ancestor = card.parentElement;
    ancestor && ancestor.id !== 'app';
    ancestor = ancestor.parentElement
  ) {
    const around = ancestor.cloneNode() as HTMLElement
    // Home may be hidden below another page.
    around.style.display = ''
    around.append(picture)
    picture = around
  }
  const tabs = document.querySelector('.tab-bar')!.cloneNode(true) as HTMLElement
  tabs.querySelector('[aria-current]')?.removeAttribute('aria-current')
  tabs.querySelector('button')?.setAttribute('aria-current', 'page')
  picture.append(tabs)
  // The unread messages aren't known at the start.
  for (const passing of picture.querySelectorAll('.badge, .dot, .red-dot, .loading-spinner')) passing.remove()
  for (const moving of picture.querySelectorAll('.turning, .flash'))
    moving.classList.remove('turning', 'flash')
  // The snapshot is shown before the app measures how much the phone enlarges text.
  const { documentElement } = document
  picture.style.setProperty('--text-zoom', documentElement.style.getPropertyValue('--text-zoom'))
  picture.toggleAttribute('data-large-text', documentElement.hasAttribute('data-large-text'))
  picture.inert = true
  return picture.outerHTML
}
