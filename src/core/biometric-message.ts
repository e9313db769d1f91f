/** The native shells sign with the same tag: a new version of it makes every enrolled fingerprint worthless. */
export const biometricDomainTag = 'vantu-pos-biometric-v1'

/** What a staff member's key signs: it binds the answer to one challenge and one credential. */
export function biometricMessage(challenge: string, credentialId: string): string {
  return `${biometricDomainTag}:${challenge}:${credentialId}`
}

/**
 * A new key for postings as a touch names it: the challenge ends with the SHA-256 of this text in base64url. Whoever came
 * without a line has told no service of the key, and so their documents bring the touch along.
 */
export const touchedKeyText = (key: { storeId: string; id: string; publicKey: string }): string =>
  `posting-key:${key.storeId}:${key.id}:${key.publicKey}`
