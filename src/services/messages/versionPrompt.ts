import type { UpdateLevel, VersionInfo } from '@/api/messages'

/** What to do after a version check. */
export interface VersionPromptDecision {
  /** "upgraded": the app was just updated, so the release notes are shown once. */
  mode: 'none' | 'update' | 'upgraded'
  /** The reason for the decision, for logs. */
  reason: string
  version: VersionInfo | null
  level: UpdateLevel
  dialog: boolean
  /** Remember the version, to announce it in banners. */
  cacheForBanner: boolean
  /** Marks the release notes of this build as seen at once. */
  writeSeen: number | null
  /** Marks the release notes of this build as seen after they were shown. */
  writeSeenOnDialogSuccess: number | null
}

export interface VersionPromptInput {
  localBuild: unknown
  latestVersion: unknown
  hasUpdate: boolean
  updateLevel?: unknown
  pendingVersion?: unknown
  dismissedBuild?: unknown
  seenBuild?: unknown
  isApp?: boolean
  isLoggedIn?: boolean
}

function decide(
  mode: VersionPromptDecision['mode'],
  reason: string,
  details: Partial<VersionPromptDecision> = {},
): VersionPromptDecision {
  return {
    mode,
    reason,
    version: null,
    level: 'normal',
    dialog: false,
    cacheForBanner: false,
    writeSeen: null,
    writeSeenOnDialogSuccess: null,
    ...details,
  }
}

export function decideVersionPrompt(input: VersionPromptInput): VersionPromptDecision {
  const { hasUpdate, isApp = true, isLoggedIn = true } = input
  if (!isApp) return decide('none', 'not-app')
  if (!isLoggedIn) return decide('none', 'not-logged-in')

  const latest = normalizeVersionInfo(input.latestVersion)
  const pending = normalizeVersionInfo(input.pendingVersion)
  const level: UpdateLevel = input.updateLevel === 'important' ? 'important' : 'normal'
  const offer = { level, dialog: level === 'important', cacheForBanner: true }

  if (!latest) {
    if (!hasUpdate || !pending) return decide('none', 'no-latest')
    return decide('update', 'update-legacy-backend', { version: pending, ...offer })
  }
  const local = buildNumber(input.localBuild)
  if (!local) {
    if (!hasUpdate) return decide('none', 'no-local-build')
    return decide('update', 'update-no-local-build', { version: pending ?? latest, ...offer })
  }
  const seen = buildNumber(input.seenBuild)
  const writeSeen = seen ? null : Math.min(local, latest.build)
  if (hasUpdate) {
    const version = pending ?? latest
    if (latest.build <= buildNumber(input.dismissedBuild))
      return decide('none', 'dismissed', { version, cacheForBanner: true, writeSeen })
    return decide('update', 'update', { version, ...offer, writeSeen })
  }
  if (local > latest.build) return decide('none', 'local-ahead', { writeSeen })
  if (!seen) return decide('none', 'first-run', { writeSeen })
  if (seen >= latest.build) return decide('none', 'acked')
  if (latest.changelog.trim() || latest.detail_url.trim()) {
    return decide('upgraded', 'upgraded', {
      version: latest,
      dialog: true,
      writeSeenOnDialogSuccess: latest.build,
    })
  }
  return decide('none', 'no-content', { writeSeen: latest.build })
}

export function normalizeVersionInfo(value: unknown): VersionInfo | null {
  if (value === null || typeof value !== 'object') return null
  const info = value as Record<string, unknown>
  const build = Number(info.build)
  if (!Number.isFinite(build) || build <= 0) return null
  const text = (field: keyof VersionInfo) => (typeof info[field] === 'string' ? info[field] : '')
  return {
    version_name: text('version_name'),
    build,
    title: text('title'),
    changelog: text('changelog'),
    detail_url: text('detail_url'),
    store_url: text('store_url'),
    store_backup_url: text('store_backup_url'),
  }
}

/** 0 if the value isn't a valid build number. */
function buildNumber(value: unknown): number {
  const number = value === null ? 0 : Number(value)
  return Number.isFinite(number) && number > 0 ? number : 0
}
