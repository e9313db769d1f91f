import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import { useAppStore } from '#src/core/app-store.ts'
import { englishDeviceLabel } from '#src/core/device.ts'
import { getLanguage, withEnglish } from '#src/core/language/language.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'

const text = z.string().nullish()

/** A device that the store has seen a sign-in from. */
export const storeDevice = z.object({
  id: z.string(),
  /** Given by a person. */
  name: text,
  /** What the device said of itself at sign-in. */
  label: text,
  display_name: text,
  platform: text,
  os: text,
  browser: text,
  form_factor: text,
  standalone: z.boolean().nullish(),
  app_version: text,
  surface: text,
  user_id: text,
  email: text,
  user_name: text,
  role: text,
  first_seen_at: text,
  last_seen_at: text,
  last_login_at: text,
  revoked_at: text,
  last_ip: text,
  status: z.enum(['active', 'idle', 'revoked']).catch('idle'),
  is_current: z.boolean().nullish(),
})
export type Device = z.output<typeof storeDevice>

/** As the server writes it into the log, too. */
const unknown = 'جهاز غير معروف'

export function deviceDisplayName({ name, display_name, label }: Partial<Device>): string {
  return (
    name?.trim() ||
    shownDeviceName(display_name?.trim() || label?.trim() || withEnglish(unknown, 'Unknown device'))
  )
}

/** A name that a person gave stays as it is; what a device calls itself has several parts. */
export const shownDeviceName = (name: string): string =>
  getLanguage() === 'en' && name.includes(' · ') ? englishDeviceLabel(name) : name

export const thisDeviceKey = ['rpc', 'my_device'] as const

const readThisDevice = rpcObject('my_device', storeDevice.nullable())

/** The device of the signed-in user's session; null while the service has not bound it to one. */
export function useThisDevice() {
  const api = useApi()
  const signedIn = useAppStore((state) => state.session !== null)
  return useQuery({
    queryKey: thisDeviceKey,
    queryFn: () => readThisDevice(api),
    enabled: signedIn,
    staleTime: 300_000,
  })
}
