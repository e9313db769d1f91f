import { createLucideIcon } from 'lucide-react'

/** A drawing of our own in the 24 by 24 box of the outline set; `strokeWidth` where it differs from the set's. */
export function ownGlyph(name: string, paths: string[], strokeWidth?: number) {
  return createLucideIcon(
    name,
    paths.map((d) => ['path', { d, key: d, ...(strokeWidth && { strokeWidth }) }]),
  )
}
