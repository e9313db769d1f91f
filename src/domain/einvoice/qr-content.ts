/** The content of the QR code on a Saudi invoice: fields of a tag, a length and a value, one byte each for the first two. */

const longest = 255

/** A longer value is cut at its last byte, even inside a character: the length has no more room. */
export function tlvField(tag: number, value: string | Uint8Array): Uint8Array {
  const bytes = typeof value === 'string' ? new TextEncoder().encode(value) : value
  const length = Math.min(longest, bytes.length)
  return Uint8Array.of(tag, length, ...bytes.subarray(0, length))
}

export const tlvBase64 = (bytes: Uint8Array): string => btoa(String.fromCharCode(...bytes))

/** UTC to the second, as the authority reads it. */
export function zatcaTimestamp(time: Date): string {
  const two = (part: number) => String(part).padStart(2, '0')
  const day = [time.getUTCFullYear(), two(time.getUTCMonth() + 1), two(time.getUTCDate())].join('-')
  const clock = [time.getUTCHours(), time.getUTCMinutes(), time.getUTCSeconds()].map(two).join(':')
  return `${day}T${clock}Z`
}

export interface ZatcaQrInput {
  sellerName: string
  vatNumber: string
  timestamp: Date
  total: number
  vatAmount: number
}

/** The five fields that a till can write by itself; null for a store without a name or a VAT number. */
export function encodeZatcaTlv(input: ZatcaQrInput): string | null {
  const sellerName = input.sellerName.trim()
  const vatNumber = input.vatNumber.trim()
  if (!sellerName || !vatNumber) return null
  const values = [
    sellerName,
    vatNumber,
    zatcaTimestamp(input.timestamp),
    input.total.toFixed(2),
    input.vatAmount.toFixed(2),
  ]
  return tlvBase64(Uint8Array.from(values.flatMap((value, index) => [...tlvField(index + 1, value)])))
}

/** A length that runs past the end takes the bytes that are there. Fails on text that is not base64. */
function readFields(base64: string): { tag: number; bytes: Uint8Array }[] {
  const all = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))
  const fields: { tag: number; bytes: Uint8Array }[] = []
  for (let at = 0; at + 2 <= all.length; ) {
    const [tag = 0, length = 0] = all.subarray(at, at + 2)
    fields.push({ tag, bytes: all.subarray(at + 2, at + 2 + length) })
    at += 2 + length
  }
  return fields
}

/** True for the code of a signed document: it carries hash, signature and public key. */
export function isPhase2Qr(base64: string | null | undefined): boolean {
  try {
    const fields = readFields(base64 ?? '')
    return [6, 7, 8].every((tag) => fields.some((field) => field.tag === tag))
  } catch {
    return false // No base64, so no such code.
  }
}
