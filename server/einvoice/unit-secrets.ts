import { seal, unseal } from '../identity/secret.ts'
import type { Credentials } from './authority.ts'

/** What a unit signs with, and how it signs in to the authority. */
export interface UnitSecrets extends Credentials {
  /** PEM. */
  key: string
}

export const sealSecrets = (secrets: UnitSecrets): Buffer => seal(JSON.stringify(secrets))
export const openSecrets = (sealed: Buffer): UnitSecrets => JSON.parse(unseal(sealed))

/** The certificate inside what the authority calls a token, base64. */
export const certificateOf = ({ token }: Credentials): string => Buffer.from(token, 'base64').toString()
