import type { IconName } from '@/components/controls/app-icon/icons'
import type { Tone } from '@/utils/tone'

type Sign = { icon: IconName; tone?: Tone }

const ofTypes: Record<string, Sign> = {
  initial: { icon: 'flag', tone: 'info' },
  calibration: { icon: 'target', tone: 'info' },
  adjustment: { icon: 'edit' },
}
const ofBadges: Record<string, Sign> = {
  'badge-buy': { icon: 'arrow-down', tone: 'up' },
  'badge-sell': { icon: 'arrow-up', tone: 'down' },
  'badge-dividend': { icon: 'gift', tone: 'warning' },
}

/** The icon and colour of a transaction type, for all lists. */
export const tradeSign = (badge: string, type: string): Sign =>
  ofTypes[type] ?? ofBadges[badge.replace(/^(badge-dividend)-.*/, '$1')] ?? { icon: 'file' }
