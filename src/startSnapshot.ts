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

/**
 * Home's first card, as the next start will draw it from its copies: `public/start.js` shows it until then, unless what
 * it was drawn from has changed behind it, by another window or by an answer that came late.
 */
const name = 'start_picture_cache'

/** Where the app will find what it draws the card from. */
const ofDevice = ['hide_assets', 'userSettings', 'display_main_currency']
const ofUser = [
  persistedQueryKey('home stats', getHomeStats.path),
  persistedQueryKey('cash summary', getCashSummary.path),
  'app_pnl_color_scheme',
  ...Object.values(homeSettingKeys),
]

export function saveStartSnapshot(): void {
  // Another window may have kept one.
  clearStartSnapshot()
  const user = useUserStore()
  const startsHidden = Boolean(storage.get('userSettings')?.hideAmountByDefault || storage.get('hide_assets'))
  if (user.hideAssets !== startsHidden) return
  // Another window may have heard of newer figures than this one shows.
  const next = homeStatsCopy.read({}, getHomeStats.path)
  const shown = useChartCacheStore().getHomeStats
  if (!next || JSON.stringify(next) !== JSON.stringify(shown)) return
  // Below a banner it would stand too high.
  const card = document.querySelector('[data-page="pages/home/home"] .total-assets:first-child')
  if (!card?.querySelector('.hero-figure')) return
  const theme = useThemeStore().currentTheme
  // A new appearance reaches the tabs when one of them shows.
  if (theme !== (chromeState.tabBar.borderStyle === 'white' ? 'dark' : 'light')) return
  const sources = [...ofDevice, ...ofUser.map((key) => userScopedKey(key, user.userInfo))]
  writeSwrCache(name, user.userInfo, {
    app: appScript(),
    theme,
    html: draw(card),
    from: sources.map((key) => [key, endOf(key)]),
  })
}

/** A copy ends with the time at which it was written. */
const endOf = (key: string) => String(readItemText(key)).slice(-100)

export const clearStartSnapshot = () => removeSwrCache(name, useUserStore().userInfo)

/** The card alone, in its place above the tabs. */
function draw(card: Element): string {
  let picture = card.cloneNode(true) as HTMLElement
  for (let place = card.parentElement; place && place.id !== 'app'; place = place.parentElement) {
    const around = place.cloneNode() as HTMLElement
    // Home may lie below another page.
    around.style.display = ''
    around.append(picture)
    picture = around
  }
  const tabs = document.querySelector('.tab-bar')!.cloneNode(true) as HTMLElement
  tabs.querySelector('[aria-current]')?.removeAttribute('aria-current')
  tabs.querySelector('button')?.setAttribute('aria-current', 'page')
  picture.append(tabs)
  // A start knows nothing of unread messages yet.
  for (const passing of picture.querySelectorAll('.badge, .dot, .red-dot, .loading-spinner')) passing.remove()
  for (const moving of picture.querySelectorAll('.turning, .flash'))
    moving.classList.remove('turning', 'flash')
  // The app measures it when it begins.
  picture.style.setProperty('--text-zoom', document.documentElement.style.getPropertyValue('--text-zoom'))
  picture.inert = true
  return picture.outerHTML
}
