import { deleteFile, readFile, storeFile } from './files'
import type { PhoneHost, PickedFile } from './host'

const notAvailable = async (what: string): Promise<never> => {
  throw { errMsg: `${what}:fail not available in a browser` }
}

/** Stays in the document while the user chooses a file: some iPhones lose the selection of a detached input. */
let chooser: HTMLInputElement | undefined

function pick(accept: string, count: number): Promise<PickedFile[]> {
  return new Promise((resolve, reject) => {
    const input = document.createElement('input')
    chooser?.remove()
    chooser = input
    document.body.append(input)
    input.hidden = true
    input.type = 'file'
    input.accept = accept
    input.multiple = count > 1
    input.addEventListener('change', () => {
      const files = [...(input.files ?? [])]
      resolve(files.map((file) => ({ path: storeFile(file), name: file.name, size: file.size })))
    })
    input.addEventListener('cancel', () => reject({ errMsg: 'choose:fail cancel' }))
    input.click()
  })
}

/** In bytes. No upload accepts larger files. */
const maxPictureSize = 5_000_000
/** Some phones can't draw larger pictures. */
const maxPixels = 12_000_000

/** Compresses a large photo, as a phone's own picker does. */
async function compressed(picked: PickedFile): Promise<PickedFile> {
  if (picked.size < maxPictureSize) return picked
  try {
    const { encodeJpeg, pictureInfo } = await import('./pictures')
    const { width, height } = await pictureInfo(picked.path)
    const scale = Math.min(1, Math.sqrt(maxPixels / (width * height)))
    const sides = { width: Math.round(width * scale), height: Math.round(height * scale) }
    const copy = await encodeJpeg(picked.path, { ...sides, quality: 0.8 })
    deleteFile(picked.path)
    return { ...copy, name: picked.name }
  } catch {
    return picked
  }
}

/** Used when the app runs in a browser, on a phone or desktop. */
export const browserHost: PhoneHost = {
  systemInfo: () => ({
    system: /\(([^;)]+)/.exec(navigator.userAgent)?.[1] ?? 'Web',
    platform: 'web',
    hostName: 'browser',
    language: navigator.language,
  }),
  networkType() {
    if (!navigator.onLine) return 'none'
    const connection = (navigator as Navigator & { connection?: { effectiveType?: string } }).connection
    return connection?.effectiveType ?? 'unknown'
  },
  async copyText(text) {
    try {
      await navigator.clipboard.writeText(text)
    } catch {
      throw { errMsg: 'copyText:fail the browser refused' }
    }
  },
  async choosePictures({ count, onChosen }) {
    const chosen = await pick('image/png,image/jpeg,image/bmp', count)
    onChosen?.()
    const pictures: PickedFile[] = []
    // Compress one picture at a time, as each needs a lot of memory.
    for (const picked of chosen) pictures.push(pictures.length < count ? await compressed(picked) : picked)
    return pictures
  },
  async chooseFile({ extensions }) {
    const [file] = await pick(extensions.map((extension) => `.${extension}`).join(','), 1)
    return file ?? Promise.reject({ errMsg: 'choose:fail cancel' })
  },
  // Lets the user choose a picture of the code; phones also offer their camera.
  async scanCode() {
    const [picture] = await pick('image/*', 1)
    if (!picture) throw { errMsg: 'scanCode:fail cancel' }
    const { readQrCode } = await import('./qrCode')
    return readQrCode(picture.path).finally(() => deleteFile(picture.path))
  },
  async openAddress(address) {
    const opened = window.open(address, '_blank', 'noopener,noreferrer')
    // With `noopener`, `window.open` returns null even if it succeeded. Count URLs of other apps, e.g. "market://…",
    // as failed, so that the caller tries its next URL.
    if (opened === null && !/^https?:/i.test(address))
      throw { errMsg: 'openAddress:fail no app takes this address' }
  },
  async openFile(path, name) {
    const file = await readFile(path)
    if (!file) throw { errMsg: 'openFile:fail file not found' }
    const link = document.createElement('a')
    link.href = URL.createObjectURL(file)
    link.download = name
    link.click()
    setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
  },
  async lockOrientation(orientation) {
    const screenOrientation = screen.orientation as ScreenOrientation & {
      lock?: (kind: string) => Promise<void>
    }
    if (orientation === 'any') screenOrientation.unlock()
    else await screenOrientation.lock?.(orientation)
  },
  vibrate: () => void navigator.vibrate?.(15),
  signInProviders: () => [],
  signInWithWeChat: () => notAvailable('signIn'),
  signInWithApple: () => notAvailable('signIn'),
  isWeChatInstalled: () => false,
  exitApp: () => window.close(),
}
