/*
 * Renders nothing: the component ignores its props and returns null, while the interface fixes
 * what a caller must pass.
 */
import type { PosLayout } from '#src/access/business-types.ts'
import type { PosDensity } from '#src/core/device-prefs.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'

export interface QuickKeysBarProps {
  layout: PosLayout
  density: PosDensity
  touch: boolean
  onAdd: (product: PosProduct) => Promise<string | null>
}

export const QuickKeysBar = (_props: QuickKeysBarProps) => null
