import { phoneHost } from '@/platform/host'
import { whenShown, type PageLifecycle } from '@/platform/pageLifecycle'

/**
 * Applied to every page: locks it to portrait, unless its route allows landscape. Browsers support this only for
 * installed apps.
 */
export function orientationMixin(lifecycle: PageLifecycle): void {
  whenShown(lifecycle, () => {
    phoneHost()
      .lockOrientation(lifecycle.route.rotates ? 'any' : 'portrait')
      .catch(() => {})
  })
}
