import type { IconName } from '@/components/controls/app-icon/icons'
import type { Tone } from '@/components/controls/tone'

const signs: Record<string, { icon: IconName; tone?: Tone }> = {
  'badge-buy': { icon: 'arrow-down', tone: 'up' },
  'badge-sell': { icon: 'arrow-up', tone: 'down' },
  'badge-dividend': { icon: 'gift', tone: 'warning' },
  'badge-initial': { icon: 'target', tone: 'info' },
}
const others: Record<string, IconName> = { initial: 'flag', adjustment: 'edit' }

/** By what the kind of a transaction is known at a glance, wherever one stands. */
export function tradeSign(badge: string, type: string): { icon: IconName; tone?: Tone } {
  const sign = signs[badge.replace(/^(badge-dividend)-.*/, '$1')]
  return { ...sign, icon: others[type] ?? sign?.icon ?? 'file' }
}
