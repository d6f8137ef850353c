import { picturePixels } from './pictures'

/**
 * Sizes in pixels: large enough for a small code on a photo; then smaller, where the pixel pattern of a photographed
 * screen disappears.
 */
const tries = [1400, 700]

/** Reads the QR code in a picture. */
export async function readQrCode(path: string): Promise<string> {
  const { decodeQR } = await import('qr/decode.js')
  for (const maxLength of tries) {
    try {
      return decodeQR(await picturePixels(path, maxLength), { timeLimit: 1000 })
    } catch (error) {
      console.warn('[scanCode]', error)
    }
  }
  throw { errMsg: 'scanCode:fail no code on the picture' }
}
