import type { VersionInfo } from '@/api/messages'
import { storage } from '@/utils/storage'

export { decideVersionPrompt } from './versionPrompt'

/** What the device remembers about app versions, independent of the user. */

/** The build of the last update that the user dismissed; 0 if there was none. */
export function getLastDismissedBuild(): number {
  return tryOrEmpty(
    'getLastDismissedBuild',
    0,
    () => readInteger(storage.get('quorvane:version:last_dismissed_build')) ?? 0,
  )
}

export function setLastDismissedBuild(build: unknown): void {
  const value = readInteger(build)
  if (value === null) return
  tryOrEmpty('setLastDismissedBuild', undefined, () =>
    storage.set('quorvane:version:last_dismissed_build', value),
  )
}

/** The build whose release notes were shown last. */
export function getLastSeenReleaseBuild(): number | null {
  return tryOrEmpty('getLastSeenReleaseBuild', null, () =>
    positive(readInteger(storage.get('quorvane:version:last_seen_release_build'))),
  )
}

export function setLastSeenReleaseBuild(build: unknown): void {
  const value = positive(readInteger(build))
  if (value === null) return
  tryOrEmpty('setLastSeenReleaseBuild', undefined, () =>
    storage.set('quorvane:version:last_seen_release_build', value),
  )
}

/** The version to announce in banners. */
export function getLatestVersionInfo(): VersionInfo | null {
  return tryOrEmpty('getLatestVersionInfo', null, () => {
    const stored: unknown = storage.get('quorvane:version:latest_version_info')
    const info: unknown = typeof stored === 'string' && stored ? JSON.parse(stored) : stored
    return info !== null && typeof info === 'object' ? (info as VersionInfo) : null
  })
}

export function setLatestVersionInfo(info: VersionInfo | null | undefined): void {
  tryOrEmpty('setLatestVersionInfo', undefined, () => {
    if (info) storage.set('quorvane:version:latest_version_info', info)
    else storage.remove('quorvane:version:latest_version_info')
  })
}

/** Forgets the announced version if it is installed by now. Returns whether it was. */
export function clearInstalledVersionInfo(installedBuild: number | null | undefined): boolean {
  const latest = getLatestVersionInfo()
  if (!latest || typeof latest.build !== 'number' || !installedBuild) return false
  if (latest.build > installedBuild) return false
  setLatestVersionInfo(null)
  setLastDismissedBuild(installedBuild)
  return true
}

/** The latest version, if it isn't installed yet. */
export function getPendingVersionInfo(installedBuild: number | null | undefined): VersionInfo | null {
  clearInstalledVersionInfo(installedBuild)
  return getLatestVersionInfo()
}

function readInteger(value: unknown): number | null {
  const number = Number.parseInt(String(value), 10)
  return Number.isNaN(number) ? null : number
}

function positive(value: number | null): number | null {
  return value !== null && value > 0 ? value : null
}

function tryOrEmpty<T>(name: string, empty: T, work: () => T): T {
  try {
    return work()
  } catch (error) {
    console.warn(`[version-store] ${name} failed:`, error)
    return empty
  }
}
