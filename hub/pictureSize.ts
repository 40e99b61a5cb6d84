/** Returns the size of a PNG, JPEG, WebP or SVG drawing, or null for other files. */
export function pictureSize(file: Buffer): { width: number; height: number } | null {
  const drawing = /^<svg[^>]* width="(\d+)" height="(\d+)"/.exec(file.toString('latin1', 0, 300))
  if (drawing) return { width: Number(drawing[1]), height: Number(drawing[2]) }
  if (file.length < 24) return null
  if (file.toString('latin1', 1, 4) === 'PNG') {
    return { width: file.readUInt32BE(16), height: file.readUInt32BE(20) }
  }
  if (file.toString('latin1', 8, 15) === 'WEBPVP8') return webpSize(file)
  if (file.readUInt16BE(0) !== 0xffd8) return null
  // A JPEG is a sequence of segments, each with its length. The segment that describes the frame
  // contains the size of the picture.
  for (let at = 2; at + 9 < file.length; at += 2 + file.readUInt16BE(at + 2)) {
    const kind = file[at + 1]!
    const isFrame = kind >= 0xc0 && kind <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(kind)
    if (isFrame) return { width: file.readUInt16BE(at + 7), height: file.readUInt16BE(at + 5) }
  }
  return null
}

/** There are three kinds of WebP, each with its own header: extended, lossless and lossy. */
function webpSize(file: Buffer) {
  if (file.length < 30) return null
  const kind = file.toString('latin1', 12, 16)
  if (kind === 'VP8X') {
    return { width: file.readUIntLE(24, 3) + 1, height: file.readUIntLE(27, 3) + 1 }
  }
  if (kind === 'VP8L') {
    const bits = file.readUInt32LE(21)
    return { width: (bits & 0x3fff) + 1, height: ((bits >> 14) & 0x3fff) + 1 }
  }
  return { width: file.readUInt16LE(26) & 0x3fff, height: file.readUInt16LE(28) & 0x3fff }
}
