import { z } from 'zod'
import { deviceRecord } from '#src/core/device-record.ts'
import { base64UrlToBytes, bytesToBase64 } from './base64.ts'

/** A slow, salted hash of a user's password, so that this device can check it without the service. */
export type OfflinePasswordVerifier = { salt: string; hash: string; iterations: number }

const defaultIterations = 150_000

const verifierOf = (userId: string) =>
  deviceRecord<OfflinePasswordVerifier, null>(
    `vantu_pos_unlock:${userId}`,
    z.object({
      salt: z.string().min(1),
      hash: z.string().min(1),
      iterations: z.int().positive().catch(defaultIterations),
    }),
    null,
  )

/** Answers whether the password can now be checked on this device. Never fails. */
export async function saveOfflineVerifier(userId: string, password: string): Promise<boolean> {
  if (!userId || !password || !crypto.subtle) return false
  try {
    const salt = crypto.getRandomValues(new Uint8Array(16))
    const hash = await deriveOfflineHash(password, salt, defaultIterations)
    return verifierOf(userId).write({ salt: bytesToBase64(salt), hash, iterations: defaultIterations })
  } catch (failure) {
    console.warn('The password cannot be checked offline on this device', failure)
    return false
  }
}

export const hasOfflineVerifier = (userId: string): boolean => verifierOf(userId).read() !== null

/** Null when this device cannot tell: it never saw the user's password, or has no crypto service. */
export async function verifyOfflinePassword(userId: string, password: string): Promise<boolean | null> {
  const verifier = verifierOf(userId).read()
  if (!verifier || !crypto.subtle) return null
  try {
    const salt = base64UrlToBytes(verifier.salt)
    return sameText(await deriveOfflineHash(password, salt, verifier.iterations), verifier.hash)
  } catch {
    return null
  }
}

export function removeOfflineVerifier(userId: string): void {
  verifierOf(userId).remove()
}

export async function deriveOfflineHash(
  password: string,
  salt: Uint8Array<ArrayBuffer>,
  iterations: number,
): Promise<string> {
  // Keyboards differ in how they write the same letter or digit.
  const bytes = new TextEncoder().encode(password.normalize('NFKC'))
  const key = await crypto.subtle.importKey('raw', bytes, 'PBKDF2', false, ['deriveBits'])
  const rule = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations }
  return bytesToBase64(await crypto.subtle.deriveBits(rule, key, 256))
}

/** Takes the same time wherever the texts begin to differ. */
function sameText(one: string, other: string): boolean {
  if (one.length !== other.length) return false
  let difference = 0
  for (let index = 0; index < one.length; index += 1) {
    difference |= one.charCodeAt(index) ^ other.charCodeAt(index)
  }
  return difference === 0
}
