import { code128Encode, code128Path, fitsCode128, quietZone } from '#src/ui/code128.ts'

export interface Code128SvgProps {
  value: string
  /** Pixels. */
  height?: number
  className?: string
}

/** The bars for the screen; nothing for a text that they can't hold. */
export function Code128Svg({ value, height = 40, className }: Code128SvgProps) {
  if (!fitsCode128(value)) return null
  const code = code128Encode(value)
  return (
    <svg
      role="img"
      aria-label={value}
      viewBox={`0 0 ${code.width + 2 * quietZone} ${height}`}
      preserveAspectRatio="none"
      width="100%"
      height={height}
      fill="currentColor"
      className={className}
    >
      <path d={code128Path(code, height)} />
    </svg>
  )
}
