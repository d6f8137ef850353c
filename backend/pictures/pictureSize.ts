/** The width and height of a PNG, JPEG, BMP or WebP file, from its header; undefined for other files. */
export function sidesOf(file: Buffer): [width: number, height: number] | undefined {
  const begins = (text: string, at = 0) => file.toString('latin1', at, at + text.length) === text
  if (begins('\xff\xd8')) return sidesOfJpeg(file)
  if (file.length < 30) return undefined
  if (begins('\x89PNG')) return [file.readUInt32BE(16), file.readUInt32BE(20)]
  // The height is negative if the rows are stored from top to bottom.
  if (begins('BM')) return [file.readInt32LE(18), Math.abs(file.readInt32LE(22))]
  if (!begins('RIFF') || !begins('WEBP', 8)) return undefined
  if (begins('VP8X', 12)) return [file.readUIntLE(24, 3) + 1, file.readUIntLE(27, 3) + 1]
  if (begins('VP8 ', 12)) return [file.readUInt16LE(26) & 0x3fff, file.readUInt16LE(28) & 0x3fff]
  const both = file.readUInt32LE(21)
  return [(both & 0x3fff) + 1, ((both >> 14) & 0x3fff) + 1]
}

/** JPEG stores the size in the frame header, after other segments. */
function sidesOfJpeg(file: Buffer): [width: number, height: number] | undefined {
  for (let at = 2; at + 9 <= file.length;) {
    const mark = file[at + 1]!
    // Padding bytes and markers without a segment.
    if (file[at] !== 0xff || mark === 0xff) at += 1
    else if (mark < 2 || (mark >= 0xd0 && mark < 0xda)) at += 2
    else if (mark >= 0xc0 && mark < 0xd0 && ![0xc4, 0xc8, 0xcc].includes(mark)) {
      return [file.readUInt16BE(at + 7), file.readUInt16BE(at + 5)]
    } else at += 2 + file.readUInt16BE(at + 2)
  }
  return undefined
}
