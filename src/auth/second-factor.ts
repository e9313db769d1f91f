import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import { readAnswer } from './read-answer.ts'

const text = z.string().nullish()

const mfaFactor = z.object({
  id: z.string(),
  type: text,
  name: text,
  created_at: text,
  last_used_at: text,
  verified: z.boolean().nullish(),
})
export type MfaFactor = z.output<typeof mfaFactor>

const mfaStatus = z.object({
  /** An authenticator app is in use: taking one away asks for its code. */
  totp: z.boolean().nullish(),
  factors: z
    .array(mfaFactor)
    .nullish()
    .transform((factors) => factors ?? []),
})
export type MfaStatus = z.output<typeof mfaStatus>

const totpEnrollment = z.object({
  id: z.string(),
  secret: z.string(),
  secret_grouped: text,
  /** What the app reads from the QR code. */
  otpauth_uri: z.string(),
  issuer: text,
  account: text,
  digits: z.number().default(6),
})
export type TotpEnrollment = z.output<typeof totpEnrollment>

export const totpName = 'تطبيق المصادقة'

/** The digits of a code as it was typed or pasted. */
export const otpDigits = (typed: string): string => normalizeDigits(typed).replace(/\D/g, '')

/** In groups of four, for reading out and typing. */
export const groupSecret = (secret: string): string =>
  secret
    .replace(/\s/g, '')
    .match(/.{1,4}/g)
    ?.join(' ') ?? secret

export async function mfaFactors(api: ApiClient, jwt: string): Promise<MfaStatus> {
  return readAnswer(mfaStatus, (await api.auth('/mfa/factors', undefined, { jwt, method: 'GET' })) ?? {})
}

export async function totpEnroll(api: ApiClient, jwt: string, name = totpName): Promise<TotpEnrollment> {
  return readAnswer(totpEnrollment, await api.auth('/mfa/totp/enroll', { name }, { jwt }))
}

export async function totpVerify(api: ApiClient, jwt: string, id: string, code: string): Promise<void> {
  await api.auth('/mfa/totp/verify', { id, code: otpDigits(code) }, { jwt })
}

export async function mfaDelete(api: ApiClient, jwt: string, id: string, code?: string): Promise<void> {
  const body = code ? { code: otpDigits(code) } : {}
  await api.auth(`/mfa/factors/${encodeURIComponent(id)}`, body, { jwt, method: 'DELETE' })
}
