/** How many dots the longer side of a picture has, as its file says at its beginning; 0 where it says nothing. */
export function longestSide(type: string, bytes: Buffer): number {
  const read = sides[type]
  return read ? Math.max(0, ...read(reader(bytes)).filter(Number.isFinite)) : 0
}

type Reader = ReturnType<typeof reader>

/** Numbers of one to four bytes; behind the end of the file there is nothing. */
function reader(bytes: Buffer) {
  const isThere = (at: number, length: number) => at >= 0 && at + length <= bytes.length
  return {
    bytes,
    big: (at: number, length: number) => (isThere(at, length) ? bytes.readUIntBE(at, length) : Number.NaN),
    little: (at: number, length: number) => (isThere(at, length) ? bytes.readUIntLE(at, length) : Number.NaN),
  }
}

const sides: Readonly<Record<string, (file: Reader) => number[]>> = {
  'image/png': ({ big }) => [big(16, 4), big(20, 4)],
  'image/jpeg': sidesOfJpeg,
  'image/gif': sidesOfGif,
  'image/webp': sidesOfWebp,
  'image/avif': sidesOfAvif,
}

/** They stand in its frame, behind notes and thumbnails that may be as long as they like. */
function sidesOfJpeg({ bytes, big }: Reader): number[] {
  for (let at = 2; at < bytes.length; ) {
    const marker = bytes[at + 1] ?? 0
    if (bytes[at] !== 0xff || marker === 0xff) at += 1
    else if (marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)) {
      return [big(at + 5, 2), big(at + 7, 2)]
    } else at += marker < 0x02 || (marker >= 0xd0 && marker <= 0xd8) ? 2 : 2 + (big(at + 2, 2) || 0)
  }
  return []
}

/** Browsers widen the screen that it names where the first frame is larger. */
function sidesOfGif({ bytes, little }: Reader): number[] {
  const colors = (flags = 0) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)
  let at = 13 + colors(bytes[10])
  while (bytes[at] === 0x21) {
    at += 2
    while (bytes[at]) at += 1 + (bytes[at] ?? 0)
    at += 1
  }
  return [little(6, 2), little(8, 2), little(at + 5, 2), little(at + 7, 2)]
}

function sidesOfWebp({ bytes, little }: Reader): number[] {
  const kind = bytes.toString('latin1', 12, 16)
  if (kind === 'VP8X') return [1 + little(24, 3), 1 + little(27, 3)]
  if (kind === 'VP8L') return [1 + (little(21, 2) & 0x3fff), 1 + ((little(22, 3) >> 6) & 0x3fff)]
  return [little(26, 2) & 0x3fff, little(28, 2) & 0x3fff]
}

/** Of each of its parts. */
function sidesOfAvif({ bytes, big }: Reader): number[] {
  const found: number[] = []
  for (let at = bytes.indexOf('ispe'); at >= 0; at = bytes.indexOf('ispe', at + 4)) {
    found.push(big(at + 8, 4), big(at + 12, 4))
  }
  return found
}
