interface Size {
  width: number
  height: number
}

interface PictureFormat {
  ending: string
  /** The first bytes of a file in this format, in hex; `..` stands for any byte. */
  start: RegExp
  readSize: (head: Buffer) => Size | undefined
}

/** The size is in the first frame, after everything that the camera has written about the picture. */
const readJpegSize = (head: Buffer) => {
  // Any number of padding bytes (ff) may precede a marker.
  for (let at = 2; at + 9 < head.length; at += head[at + 1] === 0xff ? 1 : 2 + head.readUInt16BE(at + 2)) {
    const marker = head[at + 1] ?? 0
    // Browsers skip markers without a length, and could then find a different frame than this function, so such a file is refused.
    if (head[at] !== 0xff || marker < 0xc0 || marker >= 0xd0 && marker <= 0xd7) return undefined
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (isFrame) return { height: head.readUInt16BE(at + 5), width: head.readUInt16BE(at + 7) }
  }
  return undefined
}

/** If the first frame reaches beyond the picture's own size, browsers enlarge the picture. Later frames are cut off. */
const readGifSize = (head: Buffer) => {
  const colourTableSize = (flags = 0) => flags & 0x80 ? 6 << (flags & 7) : 0
  let at = 13 + colourTableSize(head[10])
  // Skips what precedes the first frame: it consists of blocks, the last of which is empty.
  while (head[at] === 0x21) {
    at += 2
    while (head[at]) at += 1 + (head[at] ?? 0)
    at++
  }
  if (head[at] !== 0x2c || at + 9 > head.length) return undefined
  const [left = 0, top = 0, width = 0, height = 0] = [1, 3, 5, 7].map(from => head.readUInt16LE(at + from))
  return { width: Math.max(head.readUInt16LE(6), left + width), height: Math.max(head.readUInt16LE(8), top + height) }
}

const readWebpSize = (head: Buffer) => {
  const chunkType = head.toString('latin1', 12, 16)
  if (chunkType === 'VP8X') return { width: head.readUIntLE(24, 3) + 1, height: head.readUIntLE(27, 3) + 1 }
  if (chunkType === 'VP8L') return { width: (head.readUInt32LE(21) & 0x3fff) + 1, height: (head.readUInt32LE(21) >> 14 & 0x3fff) + 1 }
  return { width: head.readUInt16LE(26) & 0x3fff, height: head.readUInt16LE(28) & 0x3fff }
}

const pictureFormats: readonly PictureFormat[] = [
  { ending: 'jpg', start: /^ffd8ff/, readSize: readJpegSize },
  {
    ending: 'png', start: /^89504e470d0a1a0a.{8}49484452/,
    readSize: head => ({ width: head.readUInt32BE(16), height: head.readUInt32BE(20) }),
  },
  { ending: 'gif', start: /^47494638/, readSize: readGifSize },
  { ending: 'webp', start: /^52494646.{8}57454250/, readSize: readWebpSize },
]

/** Goes by the first bytes, since a file's name may be wrong. Undefined if the app couldn't show the file. */
export const detectFormat = (head: Buffer) => {
  const format = pictureFormats.find(({ start }) => start.test(head.toString('hex', 0, 16)))
  const size = head.length >= 30 ? format?.readSize(head) : undefined
  return format && size && { ending: format.ending, pixels: size.width * size.height }
}
