import { picturePixels } from './pictures'

/**
 * The longer side of the analysed picture in pixels: first large enough for a small code, then small enough to blur
 * the pixel pattern of a photographed screen.
 */
const tries = [1400, 700]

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
