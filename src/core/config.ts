import { z } from 'zod'
import { readStoredText, writeStoredText } from './browser-storage.ts'
import { defaultCloudOrigin, defaultSiteDomain, fallbackAnonKey } from './build-settings.ts'
import { desktopBridge, isAndroidShell } from './native-shell.ts'

export type PlatformConfig = {
  /** The server's origin without a trailing slash; empty in a browser means the page's own. */
  apiUrl: string
  anonKey: string
  /** The public domain under which the stores have their sub-domains; it may carry a port. */
  siteDomain: string
  sitePort: number | null
  restUrl: string
  authUrl: string
  /** The store that the address names, or the one remembered on this device. */
  tenantSlug: string | null
  /** Where people manage their store's account and draw new passwords; null where there is no such place. */
  portalUrl: string | null
  /** The page's host; empty inside a native shell. */
  host: string
  /** The page is served under a store's own domain. */
  customHost: boolean
}

export const storeSlugPattern = /^[a-z0-9][a-z0-9-]{0,62}$/

const configKey = 'vantu_pos_config'
const tenantKey = 'vantu_pos_tenant'
const cloudOriginKey = 'vantu_pos_cloud_origin'

const configDocument = z.object({
  anonKey: z.string().min(10),
  siteDomain: z.string().default(defaultSiteDomain),
  apiUrl: z.string().default(''),
  sitePort: z.int().nullish(),
  portalUrl: z
    .url({ protocol: /^https?$/ })
    .nullish()
    .catch(null),
})

const unavailable = 'إعداد المنصّة غير متاح (config.json)'

let loaded: PlatformConfig | null = null

/**
 * Where the server is, which key to show it and which store this page belongs to. Built once per page. With
 * `savedFirst` the copy of the last start is used at once, and what the network answers is written into the record.
 */
export async function loadPlatformConfig({ savedFirst = false } = {}): Promise<PlatformConfig> {
  if (loaded) return loaded
  const native = isNativeShell()
  const saved = savedFirst ? configDocument.safeParse(readJson(readStoredText(configKey) ?? '')).data : null
  const server = saved ? serverOf(saved) : await findServer(native)
  const store = resolveTenantFromHost(server.siteDomain)
  const config = {
    ...server,
    tenantSlug: store.slug,
    host: native ? '' : store.host,
    customHost: native ? false : store.customHost,
  }
  loaded = config
  if (saved) {
    findServer(native).then(
      (renewed) => Object.assign(config, renewed),
      () => undefined, // The copy is as good as before.
    )
  }
  return config
}

async function findServer(native: boolean) {
  const origin = native ? getCloudOrigin() : ''
  const found = await findDocument(native, origin)
  const parsed = configDocument.safeParse(found.document)
  if (!parsed.success) throw new Error(unavailable)
  const document = parsed.data
  if (native && document.apiUrl === '') document.apiUrl = origin
  // Only a document that reads well may take the place of the copy for offline starts.
  if (found.fresh) writeStoredText(configKey, JSON.stringify(document))
  return serverOf(document)
}

function serverOf({
  anonKey,
  siteDomain,
  sitePort,
  portalUrl,
  ...document
}: z.output<typeof configDocument>) {
  const apiUrl = document.apiUrl.replace(/\/$/, '')
  return {
    apiUrl,
    anonKey,
    siteDomain,
    sitePort: sitePort ?? null,
    portalUrl: portalUrl?.replace(/\/+$/, '') ?? null,
    restUrl: `${apiUrl}/rest/v1`,
    authUrl: `${apiUrl}/auth/v1`,
  }
}

/** From the network, else the last good copy, else (in a native shell) what the build carries. */
async function findDocument(native: boolean, origin: string): Promise<{ document: unknown; fresh: boolean }> {
  const sources = native ? [`${origin}/api/v1/mobile-config`, `${origin}/config.json`] : ['/config.json']
  let lastFailure: unknown
  for (const source of sources) {
    try {
      return { document: await fetchDocument(source), fresh: true }
    } catch (failure) {
      lastFailure = failure
    }
  }
  const saved = readStoredText(configKey)
  if (saved) return { document: readJson(saved), fresh: false }
  if (!native) throw new Error(unavailable, { cause: lastFailure })
  return {
    document: { anonKey: fallbackAnonKey, siteDomain: new URL(defaultCloudOrigin).host, apiUrl: origin },
    fresh: false,
  }
}

function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

async function fetchDocument(url: string): Promise<unknown> {
  const controller = new AbortController()
  const timer = setTimeout(() => controller.abort(), 4500)
  try {
    const response = await fetch(url, { cache: 'no-cache', signal: controller.signal })
    if (!response.ok) throw new Error(unavailable)
    return await response.json()
  } finally {
    clearTimeout(timer)
  }
}

/** True inside either native shell, also while it has not yet put its objects on the page. */
export function isNativeShell(): boolean {
  if (typeof window === 'undefined') return false
  if (desktopBridge() || isAndroidShell()) return true
  return ['app:', 'capacitor:', 'file:'].includes(window.location?.protocol)
}

/** The origin of the cloud service that a native shell talks to, without a trailing slash. */
export function getCloudOrigin(): string {
  return trimOrigin(readStoredText(cloudOriginKey) ?? '') || defaultCloudOrigin
}

/** Remembers the store that the user chose; the page is then loaded again. A blank origin keeps the present one. */
export function saveTenantSelection(slug: string, cloudOrigin: string): void {
  writeStoredText(tenantKey, storeSlugPattern.test(slug) ? slug : null)
  const origin = trimOrigin(cloudOrigin)
  if (origin) writeStoredText(cloudOriginKey, origin)
  loaded = null
}

const trimOrigin = (text: string) => text.trim().replace(/\/+$/, '')

export type StoreChoice = { slug: string; cloudOrigin: string }

/** Reads what a person types to name a store: its code, its address, or the address of its till. */
export function parseStoreAddress(
  text: string,
  defaultOrigin: string = defaultCloudOrigin,
): StoreChoice | null {
  const typed = text.trim()
  if (typed === '') return null
  const code = typed.toLowerCase()
  if (storeSlugPattern.test(code)) {
    return { slug: code, cloudOrigin: trimOrigin(defaultOrigin) || defaultCloudOrigin }
  }
  const isOwn = /^([a-z0-9-]+\.)?localhost\b/i.test(typed)
  const url = readUrl(
    /^[a-z][a-z0-9+.-]*:\/\//i.test(typed) ? typed : `${isOwn ? 'http' : 'https'}://${typed}`,
  )
  if (!url || !['http:', 'https:'].includes(url.protocol)) return null
  const origin = `${url.protocol}//${url.host}`

  const named = url.searchParams.get('tenant')?.trim().toLowerCase() ?? ''
  if (storeSlugPattern.test(named)) return { slug: named, cloudOrigin: origin }

  const host = url.hostname.toLowerCase()
  const [label = '', ...domain] = host.split('.')
  const isStoreLabel = storeSlugPattern.test(label) && !['www', 'api', 'admin', 'partner'].includes(label)
  // The numbers of an IP address are no labels: a till on the local network is named by its path.
  const hasDomain = domain.length >= 2 || domain[0] === 'localhost'
  if (hasDomain && isStoreLabel && !ipv4Pattern.test(host)) {
    const port = url.port ? `:${url.port}` : ''
    return { slug: label, cloudOrigin: `${url.protocol}//${domain.join('.')}${port}` }
  }

  const till = url.pathname.match(/^\/([a-z0-9-]+)pos(?:\/|$)/i)?.[1]?.toLowerCase() ?? ''
  return storeSlugPattern.test(till) ? { slug: till, cloudOrigin: origin } : null
}

function readUrl(text: string): URL | null {
  try {
    return new URL(text)
  } catch {
    return null
  }
}

const ipv4Pattern = /^\d{1,3}(\.\d{1,3}){3}$/

/** Which store the page's address names. Here a storage that cannot be used is a failure: without it no store is found. */
export function resolveTenantFromHost(siteDomain: string): {
  slug: string | null
  host: string
  customHost: boolean
} {
  const host = window.location.hostname.toLowerCase()
  const subdomain = subdomainStoreSlug(host, siteDomain)
  if (subdomain) return { slug: subdomain, host, customHost: false }
  // In a native shell the host is the shell's own and says nothing about the store.
  if (!isNativeShell() && isCustomStoreHost(host, siteDomain)) return { slug: null, host, customHost: true }

  const asked = new URLSearchParams(window.location.search).get('tenant')
  if (asked && storeSlugPattern.test(asked)) {
    window.localStorage.setItem(tenantKey, asked)
    return { slug: asked, host, customHost: false }
  }
  const remembered = window.localStorage.getItem(tenantKey)
  const slug = remembered && storeSlugPattern.test(remembered) ? remembered : null
  return { slug, host, customHost: false }
}

const siteHostOf = (siteDomain: string) => siteDomain.toLowerCase().split(':')[0] ?? ''

/** `noor` for noor.site-domain and for noor.localhost; null for the site's own labels and for deeper names. */
export function subdomainStoreSlug(host: string, siteDomain: string): string | null {
  const suffix = [siteHostOf(siteDomain), 'localhost'].find((domain) => domain && host.endsWith(`.${domain}`))
  if (!suffix) return null
  const label = host.slice(0, -suffix.length - 1)
  return label && !label.includes('.') && !['www', 'api', 'admin'].includes(label) ? label : null
}

/** Where a browser on this page finds the store: an address that names another one would win over what was chosen. */
export function storePage(page: string, slug: string, siteDomain: string): string {
  const { protocol, hostname, host } = new URL(page)
  const itsHost = subdomainStoreSlug(hostname, siteDomain) ? host.replace(/^[^.]+/, slug) : host
  return `${protocol}//${itsHost}/`
}

/** True for a domain that can only be a store's own. */
export function isCustomStoreHost(host: string, siteDomain: string): boolean {
  const name = host.toLowerCase().replace(/\.$/, '')
  if (!name.includes('.') || name.includes(':') || ipv4Pattern.test(name)) return false
  // The last two answer any name that holds an IP address: those are test installations.
  const ours = [siteHostOf(siteDomain), 'localhost', 'nip.io', 'sslip.io']
  return !ours.some((domain) => domain && (name === domain || name.endsWith(`.${domain}`)))
}
