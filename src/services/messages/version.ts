import type { VersionCheckResult } from '@/records/messages'
import { request } from '@/utils/request'

export interface VersionQuestion {
  platform: 'ios' | 'android'
  build: number
  version?: string
  channel?: string
}

/** Asks whether a newer version is published for this platform and channel. */
export function checkAppVersion({
  platform,
  build,
  version,
  channel,
}: VersionQuestion): Promise<VersionCheckResult> {
  let url = `/versions/check?platform=${platform}&build=${build}`
  if (version) url += `&version_name=${encodeURIComponent(version)}`
  if (channel) url += `&channel=${channel}`
  return request<VersionCheckResult>({ url })
}
