import type { PosLayout } from '#src/access/business-types.ts'
import { useBusinessType } from '#src/access/use-access.ts'
import { type PosDensity, useDevicePrefs } from '#src/core/device-prefs.ts'

const plainLayout: PosLayout = { catalog: 'list', searchFocus: 'barcode' }

/** What the business type shows, in the size that this device has chosen, else in its own. */
export function usePosLook(): { layout: PosLayout; density: PosDensity } {
  const { posLayout: layout = plainLayout } = useBusinessType()
  const { density, densityTouched } = useDevicePrefs()
  return { layout, density: densityTouched ? density : (layout.density ?? density) }
}
