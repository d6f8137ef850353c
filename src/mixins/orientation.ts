import { phoneHost } from '@/platform/host'
import { whenShown, type PageLife } from '@/platform/pageLife'

/** A behaviour of every page: it stays upright, but for those that may turn. Browsers only obey an installed app. */
export function orientationMixin(life: PageLife): void {
  whenShown(life, () => {
    phoneHost()
      .lockOrientation(life.route.turns ? 'any' : 'portrait')
      .catch(() => {})
  })
}
