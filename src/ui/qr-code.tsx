import { useMemo } from 'react'
import { qrMatrix } from './qr-matrix.ts'

export interface QrCodeProps {
  data: string
  /** What it holds, for screen readers. */
  label: string
  size?: number
  /** How much of it may be damaged: M bears more than L. */
  level?: 'L' | 'M'
}

/** Black on white whatever the theme: scanners want it so. Nothing for a text that no code can hold. */
export function QrCode({ data, label, size = 148, level = 'L' }: QrCodeProps) {
  const matrix = useMemo(() => qrMatrix(data, level), [data, level])
  if (!matrix) return null
  const side = matrix.size + 4
  return (
    <svg
      role="img"
      aria-label={label}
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
