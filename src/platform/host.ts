import { browserHost } from './browserHost'
import { nativeHost, type NativePhone } from './nativeHost'

export interface SystemInfo {
  brand?: string
  model?: string
  /** The operating system and its version, e.g. "iOS 17.4". */
  system: string
  /** "web" in a browser. */
  platform: 'ios' | 'android' | 'harmony' | 'web'
  /** The name of the browser or app that runs these pages. */
  hostName: string
  /** Undefined in a browser, which always runs the newest version. */
  appVersion?: string
  appBuild?: number
  /** The app store from which the app was installed. */
  channel?: string
  deviceId?: string
  language: string
}

export interface PickedFile {
  /** A reference from files.ts. */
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
 * The features that differ between a native app and a browser. Unsupported ones reject with an `errMsg` that contains
 * "not available", cancelled ones with "cancel".
 */
export interface PhoneHost {
  systemInfo(): SystemInfo
  networkType(): string
  copyText(text: string): Promise<void>
  /**
   * Opens the album, or album and camera. Large photos are compressed. A browser lets users choose more than `count`.
   * Some phones don't report a cancelled choice, so show a loading state only from `onChosen` on.
   */
  choosePictures(options: { count: number; camera?: boolean; onChosen?: () => void }): Promise<PickedFile[]>
  chooseFile(options: { title: string; extensions: string[] }): Promise<PickedFile>
  /** The text of a scanned QR code. */
  scanCode(): Promise<string>
  /** Opens a URL in the system's browser, or in the app store. */
  openAddress(address: string): Promise<void>
  /** Offers a file as a download, or opens it in the phone's viewer. */
  openFile(path: string, name: string): Promise<void>
  lockOrientation(orientation: 'portrait' | 'landscape' | 'any'): Promise<void>
  vibrate(): void
  /** The sign-in methods that the device supports. */
  signInProviders(): ('wechat' | 'apple')[]
  signInWithWeChat(): Promise<WeChatSignIn>
  signInWithApple(): Promise<AppleSignIn>
  isWeChatInstalled(): boolean
  /** Ends the app, if the host allows it. */
  exitApp(): void
}

declare global {
  interface Window {
    /** Set by the native app around these pages, before their first script runs. */
    velmoraPhone?: NativePhone
  }
}

let host: PhoneHost = window.velmoraPhone ? nativeHost(window.velmoraPhone) : browserHost

export function phoneHost(): PhoneHost {
  return host
}

export function installPhoneHost(replacement: PhoneHost): void {
  host = replacement
}
