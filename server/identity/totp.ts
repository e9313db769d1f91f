import { createHmac } from 'node:crypto'

export const totpDigits = 6
/** Seconds that a code stands on the phone. */
export const totpPeriod = 30

export const stepAt = (now: Date): number => Math.floor(now.getTime() / 1000 / totpPeriod)

export function totpCode(secret: Buffer, step: number): string {
  const counter = Buffer.alloc(8)
  counter.writeBigUInt64BE(BigInt(step))
  const hash = createHmac('sha1', secret).update(counter).digest()
  const offset = (hash.at(-1) ?? 0) & 15
  const number = (hash.readUInt32BE(offset) & 0x7fffffff) % 10 ** totpDigits
  return String(number).padStart(totpDigits, '0')
}

/**
 * The time step that the code belongs to, or nothing. A phone's clock may be half a minute off either way; a step
 * that was used, and any before it, counts no more.
 */
export function matchingStep(
  secret: Buffer,
  code: string,
  now: Date,
  lastStep: number | null,
): number | undefined {
  const current = stepAt(now)
  return [current, current - 1, current + 1].find(
    (step) => step > (lastStep ?? -1) && totpCode(secret, step) === code,
  )
}

const alphabet = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'

/** The way in which authenticator apps take a secret. */
export function base32(bytes: Buffer): string {
  const bits = Array.from(bytes, (byte) => byte.toString(2).padStart(8, '0')).join('')
  return (bits.match(/.{1,5}/g) ?? [])
    .map((group) => alphabet[Number.parseInt(group.padEnd(5, '0'), 2)])
    .join('')
}
