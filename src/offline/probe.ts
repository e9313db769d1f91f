import { getCloudOrigin, isNativeShell } from '#src/core/config.ts'

/**
 * Asks for a small document that the server always has, past every cache. Any failure means: not reached, and so does
 * the login page that a network may put in its place.
 */
export async function probeServer(apiOrigin = ''): Promise<boolean> {
  const native = isNativeShell()
  const origin = apiOrigin || (native ? getCloudOrigin() : '')
  const path = native ? '/api/v1/mobile-config' : '/config.json'
  try {
    const response = await fetch(`${origin}${path}?probe=${Date.now()}`, {
      cache: 'no-store',
      signal: AbortSignal.timeout(6_000),
    })
    return response.ok && typeof (await response.json())?.anonKey === 'string'
  } catch {
    return false
  }
}
