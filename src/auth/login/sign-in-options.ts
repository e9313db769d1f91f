import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { readStoredText, writeStoredText } from '#src/core/browser-storage.ts'

/** Which ways of signing in the platform offers at present. */
export type SignInOptions = { passkeys: boolean; google: boolean; microsoft: boolean }

const answerSchema = z.object({
  vantu: z
    .object({
      passkeys: z.unknown(),
      google: z.unknown(),
      microsoft: z.unknown(),
      offline_biometrics: z.unknown(),
      biometric_max_staff: z.unknown(),
    })
    .partial()
    .nullish(),
})

const passkeysFlag = 'vantu_pos_passkeys_enabled'

/** The last answer of the service, for the moment before the next and for starts without a line. */
export const werePasskeysOn = (): boolean => readStoredText(passkeysFlag) === '1'

/** Null when the service cannot be asked: everything then stays as it was. */
export async function loadSignInOptions(api: ApiClient): Promise<SignInOptions | null> {
  const answer = await api.auth('/settings', undefined, { method: 'GET' }).catch(() => null)
  const { vantu } = answerSchema.safeParse(answer).data ?? {}
  if (!vantu) return null
  const options = {
    passkeys: vantu.passkeys === true,
    google: vantu.google === true,
    microsoft: vantu.microsoft === true,
  }
  writeStoredText(passkeysFlag, options.passkeys ? '1' : '0')
  if (vantu.offline_biometrics != null) {
    writeStoredText('vantu_pos_offline_bio_enabled', vantu.offline_biometrics === true ? '1' : '0')
  }
  const limit = vantu.biometric_max_staff
  if (typeof limit === 'number' && limit >= 1)
    writeStoredText('vantu_pos_bio_max_staff', String(Math.floor(limit)))
  return options
}
