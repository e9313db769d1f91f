import encodeQR from 'qr'

export type QrLevel = 'L' | 'M' | 'Q' | 'H'

export interface QrMatrix {
  /** Modules per side. */
  size: number
  /** Vector path of the dark modules, one unit each. */
  path: string
  /** By row, then column. */
  dark: boolean[][]
}

const levels = { L: 'low', M: 'medium', Q: 'quartile', H: 'high' } as const

/** The smallest QR code that holds the text as bytes; null when none does. */
export function qrMatrix(text: string, level: QrLevel = 'M'): QrMatrix | null {
  try {
    const framed = encodeQR(text, 'raw', { ecc: levels[level], encoding: 'byte', border: 1 })
    const dark = framed.slice(1, -1).map((row) => row.slice(1, -1))
    return { size: dark.length, path: dark.map(rowPath).join(''), dark }
  } catch {
    // Text is missing or too long for any version.
    return null
  }
}

function rowPath(row: readonly boolean[], y: number): string {
  let path = ''
  for (let x = 0; x < row.length; x++) {
    const start = x
    while (row[x]) x++
    if (x > start) path += `M${start} ${y}h${x - start}v1H${start}z`
  }
  return path
}
