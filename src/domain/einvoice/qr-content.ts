/**
 * The content of the QR code on a Saudi invoice: fields of a tag, a length and a value, one byte each for the first two. In
 * signed documents a length of 128 and more has two bytes: 0x81 and the length.
 */

const longest = 255
const longLength = 0x81

/** A longer value is cut at its last byte, even inside a character: the length has no more room. */
export function tlvField(tag: number, value: string | Uint8Array): Uint8Array {
  const bytes = typeof value === 'string' ? new TextEncoder().encode(value) : value
  const length = Math.min(longest, bytes.length)
  return Uint8Array.of(tag, length, ...bytes.subarray(0, length))
}

/** The same for a signed document. */
export function signedTlvField(tag: number, value: string | Uint8Array): Uint8Array {
  const [, length = 0, ...bytes] = tlvField(tag, value)
  return Uint8Array.of(tag, ...(length < 0x80 ? [length] : [longLength, length]), ...bytes)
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

interface Field {
  tag: number
  bytes: Uint8Array
}

/** Fails on text that is not base64. */
function readFields(base64: string): Field[] {
  const all = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))
  // In a till's own code 0x81 alone says 129: read as a signed one, that has no signature.
  const signed = fieldsOf(all, longLength)
  return isSigned(signed) ? signed : fieldsOf(all)
}

/** A length that runs past the end takes the bytes that are there. */
function fieldsOf(all: Uint8Array, twoByteMark?: number): Field[] {
  const fields: Field[] = []
  for (let at = 0; at + 2 <= all.length; ) {
    const start = all[at + 1] === twoByteMark ? at + 3 : at + 2
    const end = start + (all[start - 1] ?? 0)
    fields.push({ tag: all[at] ?? 0, bytes: all.subarray(start, end) })
    at = end
  }
  return fields
}

/** It carries hash, signature and public key. */
const isSigned = (fields: readonly Pick<Field, 'tag'>[]) =>
  [6, 7, 8].every((tag) => fields.some((field) => field.tag === tag))

const asText = (bytes: Uint8Array) => new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes)

/** Value by tag. Fails on text that is not base64. */
export const decodeZatcaTlv = (base64: string): Map<number, string> =>
  new Map(readFields(base64).map(({ tag, bytes }) => [tag, asText(bytes)]))

/** True for the code of a signed document. */
export const isPhase2Qr = (base64: string | null | undefined): boolean => isSigned(describeZatcaTlv(base64))

export const zatcaTlvLabels: Readonly<Record<number, string>> = {
  1: 'اسم المورّد / المنشأة (Seller Name)',
  2: 'رقم التسجيل الضريبي (VAT Number)',
  3: 'تاريخ ووقت الفاتورة (Timestamp)',
  4: 'إجمالي الفاتورة مع الضريبة (Total with VAT)',
  5: 'مبلغ ضريبة القيمة المضافة (VAT Total)',
  6: 'بصمة ملف الفاتورة (SHA-256 XML Hash)',
  7: 'التوقيع الرقمي للمتجر (ECDSA Signature)',
  8: 'المفتاح العام للمتجر (ECDSA Public Key)',
  9: 'ختم شهادة زاتكا (CSID Signature Stamp)',
}

export interface ZatcaTlvField {
  tag: number
  label: string
  value: string
  byteLength: number
  isCrypto: boolean
}

/** Every field for people to read; an empty list for anything that is no such code. */
export function describeZatcaTlv(base64: string | null | undefined): ZatcaTlvField[] {
  if (!base64?.trim()) return []
  try {
    return readFields(base64).map(({ tag, bytes }) => ({
      tag,
      label: zatcaTlvLabels[tag] ?? `حقل TLV #${tag}`,
      value: tag === 8 || tag === 9 ? tlvBase64(bytes) : asText(bytes),
      byteLength: bytes.length,
      isCrypto: tag >= 6,
    }))
  } catch {
    // Whoever scans or pastes a code may have any text at hand.
    return []
  }
}
