import { biometricMessage } from '#src/core/biometric-message.ts'
import { base64UrlToBytes } from './base64.ts'

/** Checks a card's signature on this device. Whatever is wrong with it, the answer is false. */
export async function verifyBiometricSignature(input: {
  publicKeySpki: string
  credentialId: string
  challenge: string
  signature: string
}): Promise<boolean> {
  if (!input.publicKeySpki) return false
  try {
    const signature = rawSignature(base64UrlToBytes(input.signature))
    if (!signature) return false
    const curve = { name: 'ECDSA', namedCurve: 'P-256' }
    const spki = base64UrlToBytes(input.publicKeySpki)
    const key = await crypto.subtle.importKey('spki', spki, curve, false, ['verify'])
    const message = new TextEncoder().encode(biometricMessage(input.challenge, input.credentialId))
    return await crypto.subtle.verify({ name: 'ECDSA', hash: 'SHA-256' }, key, signature, message)
  } catch {
    return false
  }
}

/** One raw signature in 256 begins like DER by chance. */
const rawSignature = (bytes: Uint8Array<ArrayBuffer>) =>
  derSignatureToRaw(bytes) ?? (bytes.length === 64 ? bytes : null)

const sequenceTag = 0x30
const integerTag = 0x02

/**
 * Native key stores answer the two numbers of a signature in DER form; the browser's crypto service wants them side
 * by side, each `size` bytes long. Null for bytes that are neither.
 */
export function derSignatureToRaw(bytes: Uint8Array<ArrayBuffer>, size = 32): Uint8Array<ArrayBuffer> | null {
  if (bytes.length === size * 2 && bytes[0] !== sequenceTag) return bytes
  if (bytes.length < 8 || bytes[0] !== sequenceTag) return null
  let at = 1
  let length = bytes[at++] ?? 0
  if (length & 0x80) {
    if (length !== 0x81) return null
    length = bytes[at++] ?? 0
  }
  if (at + length > bytes.length) return null

  const raw = new Uint8Array(size * 2)
  for (const end of [size, size * 2]) {
    if (bytes[at++] !== integerTag) return null
    const count = bytes[at++] ?? 0
    if (count < 1 || count > size + 1 || at + count > bytes.length) return null
    let number = bytes.subarray(at, at + count)
    at += count
    // A leading zero only keeps the number positive.
    while (number.length > size && number[0] === 0) number = number.subarray(1)
    if (number.length > size) return null
    raw.set(number, end - number.length)
  }
  return raw
}
