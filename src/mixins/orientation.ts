import { phoneHost } from '@/platform/host'
import { whenShown, type PageLifecycle } from '@/platform/pageLifecycle'

/**
 * Applied to every page: locks it to portrait, unless its route allows landscape. Browsers support this only for
 * installed apps.
 */
export function orientationMixin(life: PageLifecycle): void {
  whenShown(life, () => {
    phoneHost()
      .lockOrientation(life.route.turns ? 'any' : 'portrait')
      .catch(() => {})
  })
}
