import { fileAddress, readFile, storeFile } from './files'

export interface PictureInfo {
  width: number
  height: number
  size: number
  /** E.g. "jpeg" or "png". */
  type: string
}

async function loadImage(path: string): Promise<HTMLImageElement> {
  const image = new Image()
  image.src = fileAddress(path)
  await image.decode().catch(() => {
    throw { errMsg: 'pictureInfo:fail not a picture' }
  })
  return image
}

export async function pictureInfo(path: string): Promise<PictureInfo> {
  const [image, file] = await Promise.all([loadImage(path), readFile(path)])
  return {
    width: image.naturalWidth,
    height: image.naturalHeight,
    size: file?.size ?? 0,
    type: file?.type.replace('image/', '') ?? '',
  }
}

/** Converts a picture to JPEG. Transparent parts become white. `quality` is between 0 and 1. */
export async function encodeJpeg(
  path: string,
  options: { width: number; height: number; quality: number },
): Promise<{ path: string; size: number }> {
  const image = await loadImage(path)
  const canvas = document.createElement('canvas')
  canvas.width = options.width
  canvas.height = options.height
  const context = canvas.getContext('2d')
  if (!context) throw { errMsg: 'encodeJpeg:fail no canvas' }
  context.fillStyle = 'white'
  context.fillRect(0, 0, options.width, options.height)
  context.drawImage(image, 0, 0, options.width, options.height)
  const blob = await new Promise<Blob | null>((resolve) =>
    canvas.toBlob(resolve, 'image/jpeg', options.quality),
  )
  if (!blob) throw { errMsg: 'encodeJpeg:fail' }
  return { path: storeFile(new File([blob], 'picture.jpg', { type: 'image/jpeg' })), size: blob.size }
}

/** The picture's pixels, scaled down if its longer side exceeds `maxLength`. */
export async function picturePixels(path: string, maxLength: number): Promise<ImageData> {
  const image = await loadImage(path)
  const scale = Math.min(1, maxLength / Math.max(image.naturalWidth, image.naturalHeight))
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(image.naturalWidth * scale)
  canvas.height = Math.round(image.naturalHeight * scale)
  const context = canvas.getContext('2d')
  if (!context) throw { errMsg: 'picturePixels:fail no canvas' }
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  return context.getImageData(0, 0, canvas.width, canvas.height)
}
