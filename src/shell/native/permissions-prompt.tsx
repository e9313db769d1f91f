import { type ComponentType, useEffect, useState } from 'react'
import { nativeHardware } from '#src/core/native-shell.ts'

/** Beside the login screen; fetches the sheet in the Android shell only. */
export function NativePermissionsPrompt() {
  const [Sheet, setSheet] = useState<ComponentType | null>(null)
  useEffect(() => {
    if (!nativeHardware()) return
    import('./permissions-sheet.tsx').then(
      ({ NativePermissionsSheet }) => setSheet(() => NativePermissionsSheet),
      () => undefined, // Android itself asks when the camera is first used.
    )
  }, [])
  return Sheet && <Sheet />
}
