/** One published version of the app. */
export interface VersionInfo {
  version_name: string
  /** Compared with the installed build. */
  build: number
  title: string
  changelog: string
  /** A page that explains the release. */
  detail_url: string
  store_url: string
  /** Tried when the first address can't be opened. */
  store_backup_url: string
}

export type UpdateLevel = 'normal' | 'important'

/** What GET "/versions/check" answers. */
export interface VersionCheckResult {
  has_update: boolean
  /** The version to offer; there with `has_update`. */
  version_info?: VersionInfo | null
  /** The newest published version, also when it is the installed one; older backends leave it out. */
  latest_version_info?: VersionInfo | null
  update_level?: UpdateLevel
  /** The release that is installed, with its notes. */
  current_version_info?: VersionInfo | null
}
