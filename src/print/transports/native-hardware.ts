import { type HardwareTarget, nativeHardware } from '#src/core/native-shell.ts'

export const hasNativeHardware = (): boolean => nativeHardware() !== undefined

/** Has the Android shell ask for what a printer or the camera needs; everywhere else nobody is asked. */
export async function requestHardwarePermissions(
  target: HardwareTarget = 'all',
): Promise<Record<string, unknown>> {
  return (await nativeHardware()?.requestHardwarePermissions?.({ target })) ?? {}
}
