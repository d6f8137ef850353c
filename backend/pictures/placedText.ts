/** A text of a picture with its place, in pixels. */
export interface PlacedText {
  text: string
  box: { x: number; y: number; width: number; height: number }
}

/** Reads the texts of pictures in a process of its own, so that no other answer waits for it. */
export interface PictureReader {
  /** The texts of each picture, which come in base64. */
  read(pictures: string[]): Promise<PlacedText[][]>
  close(): void
}

/** What the reader's process is asked, with the picture in base64, and what it answers. */
export interface Question {
  id: number
  picture: string
}
export interface Answer {
  id: number
  /** The reader has started, and turns to this picture: the rest comes later. */
  begins?: true
  texts?: PlacedText[]
  problem?: string
}
