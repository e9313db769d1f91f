/*
 * Gathers mode, route access, business type, country and features into one object for the menus,
 * which keeps its identity until one of its parts changes.
 */
import { useMemo } from 'react'
import { uiModeStore } from '#src/access/ui-mode.ts'
import { useBusinessType, useRouteAccess, useUiPathOverrides } from '#src/access/use-access.ts'
import { useFeatures } from '#src/core/app-store.ts'
import { useCountry } from '#src/core/current-country.ts'
import { hasSimpleMode, type NavContext } from './menu-tree.ts'

/** What the menus need to know of the signed-in person and the store. */
export function useNavContext(): NavContext {
  const chosen = uiModeStore((state) => state.uiMode)
  const can = useRouteAccess()
  // A stored choice counts only where `hasSimpleMode` allows one; with 'simple' chosen but not
  // allowed, the mode is still 'full'.
  const mode = hasSimpleMode(can) ? chosen : 'full'
  const { id: businessType, baseKind } = useBusinessType()
  const { code: countryCode } = useCountry()
  const features = useFeatures()
  const overrides = useUiPathOverrides()
  return useMemo(
    () => ({ mode, can, businessType, baseKind, countryCode, features, ...overrides }),
    [mode, can, businessType, baseKind, countryCode, features, overrides],
  )
}
