import { browserHost } from './browserHost'

/** What a phone tells of itself and of the installed app. */
export interface SystemInfo {
  brand?: string
  model?: string
  /** The operating system with its version, such as "iOS 17.4". */
  system: string
  /** "ios", "android" or "harmony" on a phone, "web" in a browser. */
  platform: 'ios' | 'android' | 'harmony' | 'web'
  /** The name of what runs the app. */
  hostName: string
  /** Absent in a browser: there the app is always the newest. */
  appVersion?: string
  appBuild?: number
  /** The store that the app came from. */
  channel?: string
  deviceId?: string
  language: string
}

export interface PickedFile {
  /** A reference that `files` and `http` take. */
  path: string
  name: string
  size: number
}

interface WeChatSignIn {
  code: string
}

export interface AppleSignIn {
  userId?: string
  identityToken: string
  authorizationCode: string
  fullName?: { familyName?: string; givenName?: string }
  email?: string
}

/**
 * Everything that one host of the app can do and another can't. What a host can't do rejects with an
 * `errMsg` that contains "not available"; what the user broke off, with one that contains "cancel".
 */
export interface PhoneHost {
  systemInfo(): SystemInfo
  networkType(): string
  copyText(text: string): Promise<void>
  /**
   * From the album, or from the album and the camera; of large photos a lighter copy. A browser lets its user choose more
   * than `count`. Some phones never say that the user broke off: what waits for the pictures begins with `onChosen`.
   */
  choosePictures(options: { count: number; camera?: boolean; onChosen?: () => void }): Promise<PickedFile[]>
  chooseFile(options: { title: string; extensions: string[] }): Promise<PickedFile>
  /** The text of a scanned QR code. */
  scanCode(): Promise<string>
  /** In the system's browser, or in the app store for a store's own address. */
  openAddress(address: string): Promise<void>
  /** Offers a file as a download, or opens it in the phone's viewer. */
  openFile(path: string, name: string): Promise<void>
  lockOrientation(orientation: 'portrait' | 'landscape' | 'any'): Promise<void>
  vibrate(): void
  /** What the sign-in page may offer. */
  signInProviders(): ('wechat' | 'apple')[]
  signInWithWeChat(): Promise<WeChatSignIn>
  signInWithApple(): Promise<AppleSignIn>
  isWeChatInstalled(): boolean
  /** Ends the app where a host allows it. */
  exitApp(): void
}

declare global {
  interface Window {
    /** Set by the phone's app around these pages, before their first script runs. */
    velmoraPhone?: PhoneHost
  }
}

let host: PhoneHost = window.velmoraPhone ?? browserHost

export function phoneHost(): PhoneHost {
  return host
}

export function installPhoneHost(replacement: PhoneHost): void {
  host = replacement
}
