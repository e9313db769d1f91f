import { type ComponentProps, useEffect, useReducer } from 'react'
import {
  type GlyphName,
  glyphOf,
  type IconName,
  pointingGlyphs,
  resolveIconName,
} from '#src/core/icon-names.ts'
import { classNames } from './class-names.ts'
import { firstGlyphs } from './icon-glyphs-first.ts'

type Glyph = (typeof firstGlyphs)['Info']

const glyphs: Partial<Record<GlyphName, Glyph>> = { ...firstGlyphs }

/** Fetches the drawings that don't come with the page. The shell may call it while it is idle. */
export async function preloadIcons(): Promise<void> {
  Object.assign(glyphs, (await import('./icon-glyphs-rest.ts')).restGlyphs)
}

export interface IconProps extends Omit<ComponentProps<'svg'>, 'name' | 'ref'> {
  name: IconName
  /** Width and height in px. */
  size?: number
}

/** Decoration only: hidden from screen readers, so whatever it stands for also needs a text or a label. */
export function Icon({ name, size = 18, style, className, ...rest }: IconProps) {
  const glyph = glyphOf(name)
  const Drawing = glyphs[glyph] ?? 'svg'
  const missing = Drawing === 'svg'
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    if (!missing) return
    let mounted = true
    preloadIcons().then(
      () => mounted && redraw(),
      () => undefined, // Offline and never fetched: its place stays empty, and the next icon tries again.
    )
    return () => {
      mounted = false
    }
  }, [missing])

  return (
    <Drawing
      aria-hidden
      data-icon={resolveIconName(name) ?? name}
      strokeWidth={1.5}
      {...rest}
      className={classNames('inline-block', pointingGlyphs.has(glyph) && 'rtl:-scale-x-100', className)}
      style={{
        flexShrink: 0,
        verticalAlign: 'middle',
        width: size,
        height: size,
        ...style,
      }}
    />
  )
}
