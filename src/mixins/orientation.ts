import { phoneHost } from '@/platform/host'
import { whenShown, type PageLifecycle } from '@/platform/pageLifecycle'

/** A behaviour of every page: it stays upright, but for those that may turn. Browsers only obey an installed app. */
export function orientationMixin(life: PageLifecycle): void {
  whenShown(life, () => {
    phoneHost()
      .lockOrientation(life.route.turns ? 'any' : 'portrait')
      .catch(() => {})
  })
}
