/** A text in a picture, with its position in pixels. */
export interface PlacedText {
  text: string
  box: { x: number; y: number; width: number; height: number }
}

/** Reads the texts in pictures in a separate process, so that other requests aren't delayed. */
export interface PictureReader {
  /** Returns the texts of each picture. Pictures are in base64. */
  read(pictures: string[]): Promise<PlacedText[][]>
  close(): void
}

/** The message to readerProcess.ts, with the picture in base64. */
export interface Question {
  id: number
  picture: string
}
export interface Answer {
  id: number
  /** The process has started and reads this picture. The texts follow in another message. */
  begins?: true
  texts?: PlacedText[]
  problem?: string
}
