/** One byte a dot, row after row from the top; 0 is black, 255 white. */
export interface GrayImage {
  width: number
  height: number
  data: Uint8Array
}

export interface EscPosRasterOptions {
  /** Dots darker than this print. */
  threshold?: number
  /** Rows in one command: 1 to 255. */
  maxBandRows?: number
  trimMargins?: boolean
  /** Shades become patterns of dots: for pictures, not for text. */
  dither?: boolean
  initialize?: boolean
  openDrawer?: boolean
  cut?: boolean
  feedLines?: number
}

const esc = 0x1b
export const gsByte = 0x1d

export const escPosInitBytes = Uint8Array.of(esc, 0x40)
/** On pin 0, 25 and 250 units of 2 ms. */
export const drawerKickBytes = Uint8Array.of(esc, 0x70, 0, 25, 250)
export const escPosCutBytes = Uint8Array.of(gsByte, 0x56, 0)
export const escPosFeedBytes = (lines: number): Uint8Array => Uint8Array.of(esc, 0x64, lines)

/** Stands for paper of 80 mm in printers with 180 dots an inch. */
export const coarsePaperWidth = 72

/** At 203 dots an inch otherwise, less the edges that no print head reaches. */
export function printerDotsForPaper(paperWidthMm: number): number {
  if (paperWidthMm === coarsePaperWidth) return 512
  return paperWidthMm <= 58 ? 384 : 576
}

/** A whole job from a picture. */
export function rgbaToEscPos(
  rgba: Uint8Array | Uint8ClampedArray,
  width: number,
  height: number,
  paperWidthMm: number,
  options: EscPosRasterOptions = {},
): Uint8Array {
  return buildEscPosRaster(rgbaToGray(rgba, width, height), printerDotsForPaper(paperWidthMm), options)
}

export function buildEscPosRaster(
  image: GrayImage,
  targetWidth: number,
  options: EscPosRasterOptions = {},
): Uint8Array {
  const { threshold = 150, maxBandRows = 255, dither = false, cut = true, feedLines = 3 } = options
  if (!(maxBandRows >= 1 && maxBandRows <= 255)) throw new Error('الشريط ≤ 255 صفاً')
  const trimmed = options.trimMargins === false ? image : trimMargins(image)
  const { width, height, data } = resizeToWidth(trimmed, targetWidth)
  const packed = packMonochrome({ width, height, data }, threshold, dither)
  return concatBytes([
    ...(options.initialize === false ? [] : [escPosInitBytes]),
    ...(options.openDrawer ? [drawerKickBytes] : []),
    rasterBands(packed, bytesPerRow(width), height, maxBandRows),
    escPosTail(cut, feedLines),
  ])
}

const bytesPerRow = (width: number) => (width + 7) >> 3

/** What is transparent turns white. */
export function rgbaToGray(rgba: Uint8Array | Uint8ClampedArray, width: number, height: number): GrayImage {
  const dots = width * height
  if (rgba.length < dots * 4) throw new Error(`بيانات RGBA أقصر من ${width}×${height}×4`)
  const data = new Uint8Array(dots).fill(255)
  const colours = new Uint32Array(rgba.buffer, rgba.byteOffset, dots)
  for (let dot = 0, at = 0; dot < dots; dot += 1, at += 4) {
    // Most of a receipt is white.
    if (colours[dot] === 0xffffffff) continue
    const weighed =
      299 * (rgba[at] as number) + 587 * (rgba[at + 1] as number) + 114 * (rgba[at + 2] as number)
    const gray = (weighed / 1000) | 0
    const alpha = rgba[at + 3] as number
    data[dot] = alpha === 255 ? gray : (gray * alpha + 255 * (255 - alpha)) / 255
  }
  return { width, height, data }
}

/** The part that isn't blank, with a margin of so many dots. */
export function trimMargins(image: GrayImage, threshold = 235, margin = 2): GrayImage {
  const { width, height, data } = image
  let [left, right, top, bottom] = [width, -1, height, -1]
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      if ((data[y * width + x] as number) >= threshold) continue
      left = Math.min(left, x)
      right = Math.max(right, x)
      top = Math.min(top, y)
      bottom = y
    }
  }
  if (right < 0) return image
  left = Math.max(0, left - margin)
  top = Math.max(0, top - margin)
  right = Math.min(width, right + 1 + margin)
  bottom = Math.min(height, bottom + 1 + margin)
  if (right - left === width && bottom - top === height) return image
  const cropped = new Uint8Array((right - left) * (bottom - top))
  for (let y = top; y < bottom; y += 1) {
    cropped.set(data.subarray(y * width + left, y * width + right), (y - top) * (right - left))
  }
  return { width: right - left, height: bottom - top, data: cropped }
}

export function resizeToWidth(image: GrayImage, width: number): GrayImage {
  if (!(width > 0)) throw new Error('العرض الهدف يجب أن يكون موجباً')
  if (width === image.width) return image
  const height = Math.max(1, Math.round(image.height / (image.width / width)))
  const across = resampleAxis(image.data, image.width, image.height, width, false)
  return { width, height, data: resampleAxis(across, width, image.height, height, true) }
}

/** Stretches one axis to a new size; each new dot is the average of the stretch that it covers. */
export function resampleAxis(
  data: Uint8Array,
  width: number,
  height: number,
  newSize: number,
  vertical: boolean,
): Uint8Array {
  const [size, lines, step, lineStep] = vertical ? [height, width, width, 1] : [width, height, 1, width]
  const [newStep, newLineStep] = vertical ? [width, 1] : [1, newSize]
  const result = new Uint8Array(newSize * lines)
  const scale = size / newSize
  for (let to = 0; to < newSize; to += 1) {
    const [start, end] = [to * scale, Math.min(size, (to + 1) * scale)]
    for (let line = 0; line < lines; line += 1) {
      let sum = 0
      for (let from = Math.floor(start); from < end; from += 1) {
        const covered = Math.min(from + 1, end) - Math.max(from, start)
        sum += covered * (data[line * lineStep + from * step] as number)
      }
      result[line * newLineStep + to * newStep] = Math.round(sum / (end - start))
    }
  }
  return result
}

/** Eight dots a byte, the leftmost in the highest bit; each row begins a byte of its own. */
export function packMonochrome(image: GrayImage, threshold = 150, dither = false): Uint8Array {
  const { width, height } = image
  const data = dither ? ditheredDots(image, threshold) : image.data
  const rowBytes = bytesPerRow(width)
  const packed = new Uint8Array(rowBytes * height)
  for (let y = 0, dot = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1, dot += 1) {
      if ((data[dot] as number) >= threshold) continue
      const byte = y * rowBytes + (x >> 3)
      packed[byte] = (packed[byte] as number) | (0x80 >> (x & 7))
    }
  }
  return packed
}

/** Floyd and Steinberg: what a dot is too dark or too light is made up for by its neighbours. */
function ditheredDots({ width, height, data }: GrayImage, threshold: number): Float32Array {
  const dots = Float32Array.from(data)
  const give = (x: number, y: number, error: number) => {
    const dot = y * width + x
    if (x >= 0 && x < width && y < height) dots[dot] = (dots[dot] as number) + error
  }
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      const value = dots[y * width + x] as number
      const printed = value < threshold ? 0 : 255
      const error = value - printed
      dots[y * width + x] = printed
      give(x + 1, y, (error * 7) / 16)
      give(x - 1, y + 1, (error * 3) / 16)
      give(x, y + 1, (error * 5) / 16)
      give(x + 1, y + 1, error / 16)
    }
  }
  return dots
}

/** The rows in commands of at most `maxRows` each. */
export function rasterBands(packed: Uint8Array, rowBytes: number, height: number, maxRows = 255): Uint8Array {
  if (rowBytes <= 0 || height <= 0) return new Uint8Array()
  if (packed.length < rowBytes * height) throw new Error('الصفوف المرزومة أقصر من bytesPerRow × height')
  const bands: Uint8Array[] = []
  for (let top = 0; top < height; top += maxRows) {
    const rows = Math.min(maxRows, height - top)
    const sizes = [rowBytes & 255, rowBytes >> 8, rows & 255, rows >> 8]
    bands.push(Uint8Array.of(gsByte, 0x76, 0x30, 0, ...sizes))
    bands.push(packed.subarray(top * rowBytes, (top + rows) * rowBytes))
  }
  return concatBytes(bands)
}

export function escPosTail(cut: boolean, feedLines: number): Uint8Array {
  const feed = Math.min(255, Math.max(0, Math.round(feedLines)))
  return concatBytes([...(feed > 0 ? [escPosFeedBytes(feed)] : []), ...(cut ? [escPosCutBytes] : [])])
}

export function concatBytes(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(parts.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of parts) {
    joined.set(part, at)
    at += part.length
  }
  return joined
}
