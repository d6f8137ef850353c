import type { VersionInfo } from '@/api/messages'
import { storage } from '@/utils/storage'

export { decideVersionPrompt } from './versionPrompt'

/** What this device remembers of published versions; it belongs to no user. */

/** The last update offer that the user answered; 0 when there was none. */
export function getLastDismissedBuild(): number {
  return guarded(
    'getLastDismissedBuild',
    0,
    () => wholeNumber(storage.get('quorvane:version:last_dismissed_build')) ?? 0,
  )
}

export function setLastDismissedBuild(build: unknown): void {
  const value = wholeNumber(build)
  if (value === null) return
  guarded('setLastDismissedBuild', undefined, () =>
    storage.set('quorvane:version:last_dismissed_build', value),
  )
}

/** The last release whose notes were shown. */
export function getLastSeenReleaseBuild(): number | null {
  return guarded('getLastSeenReleaseBuild', null, () =>
    positive(wholeNumber(storage.get('quorvane:version:last_seen_release_build'))),
  )
}

export function setLastSeenReleaseBuild(build: unknown): void {
  const value = positive(wholeNumber(build))
  if (value === null) return
  guarded('setLastSeenReleaseBuild', undefined, () =>
    storage.set('quorvane:version:last_seen_release_build', value),
  )
}

/** The version that banners announce. */
export function getLatestVersionInfo(): VersionInfo | null {
  return guarded('getLatestVersionInfo', null, () => {
    const stored: unknown = storage.get('quorvane:version:latest_version_info')
    const info: unknown = typeof stored === 'string' && stored ? JSON.parse(stored) : stored
    return info !== null && typeof info === 'object' ? (info as VersionInfo) : null
  })
}

export function setLatestVersionInfo(info: VersionInfo | null | undefined): void {
  guarded('setLatestVersionInfo', undefined, () => {
    if (info) storage.set('quorvane:version:latest_version_info', info)
    else storage.remove('quorvane:version:latest_version_info')
  })
}

/** Forgets the announced version once it is installed; true when it did. */
export function clearInstalledVersionInfo(installedBuild: number | null | undefined): boolean {
  const latest = getLatestVersionInfo()
  if (!latest || typeof latest.build !== 'number' || !installedBuild) return false
  if (latest.build > installedBuild) return false
  setLatestVersionInfo(null)
  setLastDismissedBuild(installedBuild)
  return true
}

/** The version that waits to be installed. */
export function getPendingVersionInfo(installedBuild: number | null | undefined): VersionInfo | null {
  clearInstalledVersionInfo(installedBuild)
  return getLatestVersionInfo()
}

/** The leading digits of the value's text. */
function wholeNumber(value: unknown): number | null {
  const number = Number.parseInt(String(value), 10)
  return Number.isNaN(number) ? null : number
}

function positive(value: number | null): number | null {
  return value !== null && value > 0 ? value : null
}

function guarded<T>(name: string, empty: T, work: () => T): T {
  try {
    return work()
  } catch (error) {
    console.warn(`[version-store] ${name} failed:`, error)
    return empty
  }
}
