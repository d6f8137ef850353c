import { picturePixels } from './pictures'

/** Large enough for a code on a photo, and once more smaller, where a screen's own pixels no longer disturb. */
const tries = [1400, 700]

/** The text of the QR code on a picture. */
export async function readQrCode(path: string): Promise<string> {
  const { decodeQR } = await import('qr/decode.js')
  for (const longest of tries) {
    try {
      return decodeQR(await picturePixels(path, longest), { timeLimit: 1000 })
    } catch (error) {
      console.warn('[scanCode]', error)
    }
  }
  throw { errMsg: 'scanCode:fail no code on the picture' }
}
