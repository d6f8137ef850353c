import { phoneHost } from '@/platform/host'
import { randomId } from './randomId'
import { storage } from './storage'

const wellFormed = /^[0-9a-f]{32}$/
let installId = ''
let deviceId = ''

/** Tells this installation from others; made once, and kept at sign-out. */
function getInstallId(): string {
  if (installId) return installId
  const stored = storage.get('install_id')
  if (typeof stored === 'string' && wellFormed.test(stored)) return (installId = stored)
  installId = randomId()
  try {
    storage.set('install_id', installId)
  } catch {
    // The next start makes another.
  }
  return installId
}

export function getDeviceHeaders(): Record<string, string> {
  try {
    deviceId ||= phoneHost().systemInfo().deviceId ?? ''
  } catch {
    // A device that doesn't tell has none.
  }
  return { 'X-Install-Id': getInstallId(), ...(deviceId && { 'X-Device-Id': deviceId }) }
}

/** What a report of ours says about the phone that it came from. */
export function deviceDetails() {
  try {
    const { brand, model, system, platform, appVersion } = phoneHost().systemInfo()
    return { brand, model, system, platform, version: appVersion }
  } catch {
    return null
  }
}
