import { hideTabBarRedDot, showTabBarRedDot } from '@/platform/chrome'

/** The reasons for a red dot on the me tab. */
const flags = { version: false, feature: false }

const meTab = 3

export function setTabBarRedDotFlag(flag: string, on: unknown): void {
  if (flag !== 'version' && flag !== 'feature') return
  flags[flag] = Boolean(on)
  applyRedDot()
}

function applyRedDot(): void {
  try {
    if (Object.values(flags).some(Boolean)) showTabBarRedDot(meTab)
    else hideTabBarRedDot(meTab)
  } catch (error) {
    console.warn('[tabbar-red-dot] applyRedDot failed:', error)
  }
}
