import type { VersionParams } from '@/api/messages'
import { phoneHost } from '@/platform/host'

export interface InstalledVersion {
  versionName: string
  /** Grows with every release. */
  build: number
  /** "h5" in a browser. */
  platform: 'ios' | 'android' | 'harmony' | 'h5'
}

let cached: InstalledVersion | null = null

/** Reads the version from the phone, with defaults for missing values. Never throws. */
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

/** Called at app start, so that pages can read the version synchronously. */
export async function initAppVersion(): Promise<void> {
  await getAppVersion()
}

export async function getAppVersion(): Promise<InstalledVersion> {
  return (cached ??= readAppVersion())
}

/** Null until the version has been read. */
export function getCachedAppVersion(): InstalledVersion | null {
  return cached
}

/** The parameters with which to ask for updates. In a browser, those for Android. */
export const updateParams = ({ platform, build, versionName }: InstalledVersion): VersionParams => ({
  platform: platform === 'h5' ? 'android' : platform,
  build,
  version_name: versionName,
  channel: getAppChannel() || undefined,
})

/** False in a browser, which always runs the newest version. */
export function isInstalledApp(): boolean {
  return phoneHost().systemInfo().platform !== 'web'
}

/** The store or website from which the app was installed; "" if unknown. */
export function getAppChannel(): string {
  try {
    return phoneHost().systemInfo().channel ?? ''
  } catch {
    return ''
  }
}
