import { type QrLevel, qrMatrix } from '#src/ui/qr-matrix.ts'

/** The code as a picture; empty when the text is too long for one. */
export function qrSvg(text: string, size: number, level: QrLevel = 'L'): string {
  const matrix = qrMatrix(text, level)
  if (!matrix) return ''
  // The paper round it is white as well, so half the usual margin is enough.
  const side = matrix.size + 4
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${side} ${side}" width="${size}" height="${size}" shape-rendering="crispEdges" role="img"><rect width="${side}" height="${side}" fill="#fff"/><path transform="translate(2 2)" d="${matrix.path}" fill="#000"/></svg>`
}
