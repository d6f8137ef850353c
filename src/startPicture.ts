import { homeStatsCopy } from '@/components/home/useHomeStats'
import { chromeState } from '@/platform/chrome'
import { appScript } from '@/platform/webPage'
import { getHomeStats } from '@/records/home'
import { useThemeStore } from '@/stores/theme'
import { useUserStore } from '@/stores/user'
import { storage } from '@/utils/storage'
import { removeSwrCache, writeSwrCache } from '@/utils/swrCache'

/**
 * Home's first card, as the next start will draw it from its copies: `public/start.js` shows it until then. It is there
 * only while nobody uses the app, so that nothing changes behind it.
 */
const name = 'start_picture_cache'

export function keepStartPicture(): void {
  // Another window may have kept one.
  dropStartPicture()
  const user = useUserStore()
  const startsHidden = Boolean(storage.get('userSettings')?.hideAmountByDefault || storage.get('hide_assets'))
  if (user.hideAssets !== startsHidden || !homeStatsCopy.read({}, getHomeStats.path)) return
  // Below a banner it would stand too high.
  const card = document.querySelector('[data-page="pages/home/home"] .total-assets:first-child')
  if (!card?.querySelector('.hero-figure')) return
  const theme = useThemeStore().currentTheme
  // A new appearance reaches the tabs when one of them shows.
  if (theme !== (chromeState.tabBar.borderStyle === 'white' ? 'dark' : 'light')) return
  writeSwrCache(name, user.userInfo, {
    app: appScript(),
    theme,
    html: draw(card),
  })
}

export const dropStartPicture = () => removeSwrCache(name, useUserStore().userInfo)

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
