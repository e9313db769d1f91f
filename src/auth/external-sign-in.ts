import type { ApiClient } from '#src/core/api-client.ts'
import { appIdentifier, shortAppScheme } from '#src/core/app-links.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { getCloudOrigin, isNativeShell } from '#src/core/config.ts'
import { androidPlugins, desktopBridge } from '#src/core/native-shell.ts'
import { sessionRole } from '#src/core/session.ts'
import { base64UrlFromText, randomBase64Url } from './base64.ts'

export type ExternalProvider = 'google' | 'microsoft'

/** A ticket for `exchangeOAuthTicket`, or the code of what went wrong. */
export type OAuthResult = { ticket: string | null; error: string | null }

type OAuthStart = {
  provider: ExternalProvider
  tenantSlug: string
  /** Where the browser starts; a native shell starts at its cloud. */
  portalOrigin: string
  api: ApiClient
  signal: AbortSignal
}

/**
 * A browser leaves the page, also where it shows it as an installed application, and comes back with the outcome in
 * its address. A native shell opens the provider outside of itself and waits here, at most two minutes.
 */
export async function startOAuthSignIn(start: OAuthStart): Promise<OAuthResult | 'redirecting'> {
  const { provider, tenantSlug, portalOrigin, api, signal } = start
  const address = (origin: string, query: Record<string, string>) => {
    const members = new URLSearchParams({
      intent: 'login',
      surface: 'pos',
      tenant_slug: tenantSlug,
      ...query,
    })
    return `${origin.replace(/\/+$/, '')}/auth/v1/oauth/${provider}/start?${members}`
  }
  if (!isNativeShell()) {
    const { origin, pathname } = globalThis.location
    globalThis.location.assign(address(portalOrigin, { pos_return: origin + pathname }))
    return 'redirecting'
  }
  const handoffKey = randomHandoffKey()
  const url = address(getCloudOrigin(), { app_scheme: appIdentifier, handoff_key: handoffKey })
  return waitForOutcome(url, handoffKey, api, signal)
}

export const randomHandoffKey = (): string => randomBase64Url(32)

const pollEveryMs = 1_500
const giveUpAfterMs = 120_000

/** Whichever comes first: a deep link into the application, the service's word on the hand-off, the user's or time's. */
function waitForOutcome(
  url: string,
  handoffKey: string,
  api: ApiClient,
  signal: AbortSignal,
): Promise<OAuthResult> {
  return new Promise((resolve) => {
    const stops: (() => unknown)[] = []
    let ended = false
    const end = (result: OAuthResult) => {
      if (ended) return
      ended = true
      for (const stop of stops) stop()
      closeInAppBrowser()
      resolve(result)
    }
    const fail = (error: string) => end({ ticket: null, error })
    const stopWith = (stop: () => unknown) => (ended ? stop() : stops.push(stop))
    const onLink = (link: string) => {
      const result = parseOAuthDeepLink(link)
      if (result) end(result)
    }

    if (signal.aborted) {
      fail('cancelled')
      return
    }
    const onAbort = () => fail('cancelled')
    signal.addEventListener('abort', onAbort)
    stopWith(() => signal.removeEventListener('abort', onAbort))

    androidPlugins()
      ?.App?.addListener('appUrlOpen', (event) => onLink(event.url))
      .then(
        (listener) => stopWith(() => listener.remove()),
        (failure) => console.warn('Deep links cannot be heard; the hand-off is asked instead', failure),
      )
    const unsubscribe = desktopBridge()?.onOAuthCallback?.(onLink)
    if (typeof unsubscribe === 'function') stopWith(() => unsubscribe())

    let asking = false
    const poll = setInterval(async () => {
      if (asking) return
      asking = true
      const result = await askHandoff(api, handoffKey)
      asking = false
      if (result) end(result)
    }, pollEveryMs)
    stopWith(() => clearInterval(poll))
    const timer = setTimeout(() => fail('state_expired'), giveUpAfterMs)
    stopWith(() => clearTimeout(timer))

    openOutside(url).catch(() => fail('cancelled'))
  })
}

/** Null while the user is still with the provider, and when the question got no answer. */
async function askHandoff(api: ApiClient, handoffKey: string): Promise<OAuthResult | null> {
  const answer = (await api.auth('/oauth/handoff', { handoff_key: handoffKey }).catch(() => null)) as {
    status?: unknown
    ticket?: unknown
    error?: unknown
  } | null
  if (answer?.status === 'ready' && typeof answer.ticket === 'string' && answer.ticket) {
    return { ticket: answer.ticket, error: null }
  }
  if (answer?.status !== 'error') return null
  return { ticket: null, error: (typeof answer.error === 'string' && answer.error) || 'cancelled' }
}

async function openOutside(url: string): Promise<void> {
  const browser = nativeInAppBrowser()
  const desktop = desktopBridge()
  if (browser) await browser.open({ url, presentationStyle: 'popover' })
  else if (desktop?.openExternalUrl) await desktop.openExternalUrl(url)
  else openWindow(url)
}

const openWindow = (url: string) => globalThis.open(url, '_blank', 'noopener,noreferrer')

/** The Android shell's browser over the application; undefined everywhere else. */
export const nativeInAppBrowser = () => androidPlugins()?.Browser

export function closeInAppBrowser(): void {
  nativeInAppBrowser()
    ?.close?.()
    .catch(() => undefined) // The user has closed it already.
}

/** Reads the address with which an outside sign-in returns to the application; null for any other address. */
export function parseOAuthDeepLink(address: string): OAuthResult | null {
  const [, scheme = '', rest = ''] = /^\s*([a-z][a-z0-9+.-]*):\/\/(.*?)\s*$/is.exec(address) ?? []
  if (![appIdentifier, shortAppScheme].includes(scheme.toLowerCase())) return null
  // As a path, since the addresses of foreign schemes are taken apart differently from browser to browser.
  const parsed = `https://app.invalid/${rest}`
  if (!URL.canParse(parsed)) return null
  const { pathname, searchParams, hash } = new URL(parsed)
  if (pathname.split('/')[1]?.toLowerCase() !== 'oauth') return null
  const fragment = new URLSearchParams(hash.slice(1))
  const read = (name: string) => searchParams.get(name) || fragment.get(name) || null
  const result = { ticket: read('oauth_ticket'), error: read('oauth_error') }
  return result.ticket || result.error ? result : null
}

/** Lets owners and admins enter the administration portal already signed in; any other address stays as it is. */
export function withPortalSso(address: string): string {
  if (!address) return ''
  const { session } = useAppStore.getState()
  if (!session?.accessToken || !['owner', 'admin'].includes(sessionRole(session))) return address
  try {
    const url = new URL(address, globalThis.location?.origin)
    const local = /^(localhost|127\.0\.0\.1|.*\.localhost)$/.test(url.hostname)
    // The tokens only travel encrypted, and never to a program on this device.
    if (url.protocol !== 'https:' || local) return address
    const handOff = {
      at: session.accessToken,
      rt: session.refreshToken,
      uid: session.user.id,
      em: session.user.email ?? '',
      exp: Date.now() + 60_000,
    }
    url.hash = `portal_sso=${base64UrlFromText(JSON.stringify(handOff))}`
    return url.href
  } catch {
    return address
  }
}

export async function openPortalLink(address: string): Promise<void> {
  const url = withPortalSso(address)
  if (!url) return
  const browser = nativeInAppBrowser()
  if (!browser) {
    openWindow(url)
    return
  }
  await browser.open({ url, presentationStyle: 'popover' }).catch(() => openWindow(url))
}
