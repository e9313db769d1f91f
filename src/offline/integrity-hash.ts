/** The seal of a document queued on this device: SHA-256 in lowercase hexadecimal, empty where the page has none. */
export async function computeIntegrityHash(text: string): Promise<string> {
  try {
    const bytes = new TextEncoder().encode(`vantu-offline-v1:${text}`)
    const digest = await crypto.subtle.digest('SHA-256', bytes)
    return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
  } catch {
    // Browsers keep the digest from pages that were not loaded over https; a sale is queued all the same.
    return ''
  }
}
