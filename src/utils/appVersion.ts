import { phoneHost } from '@/platform/host'

/** The app that is installed on this phone. */
export interface InstalledVersion {
  versionName: string
  /** Grows with every release. */
  build: number
  /** "h5" where no phone could be asked, as in a browser. */
  platform: 'ios' | 'android' | 'harmony' | 'h5'
}

let cached: InstalledVersion | null = null

/** Asks the phone; what it doesn't tell stands at its default. Never fails. */
function readAppVersion(): InstalledVersion {
  try {
    const { platform, appVersion, appBuild } = phoneHost().systemInfo()
    const build = Number.parseInt(String(appBuild), 10)
    return {
      versionName: appVersion || '1.0.0',
      build: Number.isNaN(build) ? 0 : build,
      platform: platform === 'web' ? 'h5' : platform,
    }
  } catch (error) {
    console.error('[app-version] 初始化失败:', error)
    return { versionName: '1.0.0', build: 0, platform: 'h5' }
  }
}

/** At launch: the version is known before a page asks for it. */
export async function initAppVersion(): Promise<void> {
  await getAppVersion()
}

export async function getAppVersion(): Promise<InstalledVersion> {
  return (cached ??= readAppVersion())
}

/** Null until it was asked for. */
export function getCachedAppVersion(): InstalledVersion | null {
  return cached
}

/** The platform whose versions an installed app is offered. */
export function getVersionPlatform(
  version: InstalledVersion | null = cached,
): Exclude<InstalledVersion['platform'], 'h5'> {
  return version && version.platform !== 'h5' ? version.platform : 'android'
}

/** Nothing is installed in a browser: it always runs the newest version. */
export function isInstalledApp(): boolean {
  return phoneHost().systemInfo().platform !== 'web'
}

/** The store or site that the app came from; "" where the phone doesn't say. */
export function getAppChannel(): string {
  try {
    return phoneHost().systemInfo().channel ?? ''
  } catch {
    return ''
  }
}
