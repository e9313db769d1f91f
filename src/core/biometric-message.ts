/** The native shells sign with the same tag: a new version of it makes every enrolled fingerprint worthless. */
export const biometricDomainTag = 'vantu-pos-biometric-v1'

/** What a staff member's key signs: it binds the answer to one challenge and one credential. */
export function biometricMessage(challenge: string, credentialId: string): string {
  return `${biometricDomainTag}:${challenge}:${credentialId}`
}
