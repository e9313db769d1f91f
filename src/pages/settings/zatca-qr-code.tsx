/*
 * Draws a string as an SVG QR code, or nothing when qrMatrix yields no matrix.
 */
import { useMemo } from 'react'
import { qrMatrix } from '#src/ui/qr-matrix.ts'

/** Black on white whatever the theme: scanners want it so. */
export function ZatcaQrCode({ data, size = 148 }: { data: string; size?: number }) {
  const matrix = useMemo(() => qrMatrix(data, 'L'), [data])
  if (!matrix) return null
  // Leaves two units of white on each side: a matrix of 25 gives a side of 29, and the path is
  // moved in by 2.
  const side = matrix.size + 4
  return (
    <svg
      role="img"
      aria-label="رمز استجابة سريعة زاتكا المرحلة الثانية"
      viewBox={`0 0 ${side} ${side}`}
      width={size}
      height={size}
      shapeRendering="crispEdges"
      className="shrink-0"
    >
      <rect width={side} height={side} fill="#fff" />
      <path d={matrix.path} transform="translate(2 2)" fill="#000" />
    </svg>
  )
}
