/** Takes both alphabets, with or without padding. Text that is neither fails. */
export function base64UrlToBytes(text: string): Uint8Array<ArrayBuffer> {
  const base64 = text.trim().replaceAll('-', '+').replaceAll('_', '/').replace(/=+$/, '')
  const padded = base64.padEnd(Math.ceil(base64.length / 4) * 4, '=')
  return Uint8Array.from(atob(padded), (character) => character.charCodeAt(0))
}

export function bytesToBase64(bytes: Uint8Array | ArrayBuffer): string {
  const list = bytes instanceof Uint8Array ? bytes : new Uint8Array(bytes)
  return btoa(Array.from(list, (byte) => String.fromCharCode(byte)).join(''))
}

/** Without padding, as WebAuthn and addresses want it. */
export function bytesToBase64Url(bytes: Uint8Array | ArrayBuffer): string {
  return bytesToBase64(bytes).replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '')
}

export const base64UrlFromText = (text: string): string => bytesToBase64Url(new TextEncoder().encode(text))

export const randomBase64Url = (byteCount: number): string =>
  bytesToBase64Url(crypto.getRandomValues(new Uint8Array(byteCount)))
