import { phoneHost } from '@/platform/host'
import { randomId } from './randomId'
import { storage } from './storage'

const wellFormed = /^[0-9a-f]{32}$/
let installId = ''
let deviceId = ''

/** The id of this installation. Created once, and kept at sign-out. */
function getInstallId(): string {
  if (installId) return installId
  const stored = storage.get('install_id')
  if (typeof stored === 'string' && wellFormed.test(stored)) return (installId = stored)
  installId = randomId()
  try {
    storage.set('install_id', installId)
  } catch {
    // Saving failed: the next start creates another id.
  }
  return installId
}

export function getDeviceHeaders(): Record<string, string> {
  try {
    deviceId ||= phoneHost().systemInfo().deviceId ?? ''
  } catch {
    // The device doesn't report its id.
  }
  return { 'X-Install-Id': getInstallId(), ...(deviceId && { 'X-Device-Id': deviceId }) }
}

/** The phone's details, for feedback and error reports. */
export function deviceDetails() {
  try {
    const { brand, model, system, platform, appVersion } = phoneHost().systemInfo()
    return { brand, model, system, platform, version: appVersion }
  } catch {
    return null
  }
}
