/// <reference lib="webworker" />

import { cacheNames, clientsClaim, setCacheNameDetails } from 'workbox-core'
import { ExpirationPlugin } from 'workbox-expiration'
import { createHandlerBoundToURL, precacheAndRoute } from 'workbox-precaching'
import { NavigationRoute, registerRoute } from 'workbox-routing'
import { CacheFirst, NetworkFirst, StaleWhileRevalidate } from 'workbox-strategies'
import { speaksEnglish } from './core/language/speaks-english.ts'

/**
 * Lets the application start without a network. It keeps the application's own files and the brand's pictures, never
 * the store's data: every request to the server passes it by.
 */
declare const self: ServiceWorkerGlobalScope

/** Written by the build: what an offline start needs, the remaining pages, and the texts of the English interface. */
declare const applicationFiles: {
  build: string
  start: { url: string; revision: string | null }[]
  rest: string[]
  english: string[]
}

const buildCaches = 'korvan-app'
setCacheNameDetails({ prefix: '', suffix: '', precache: `${buildCaches}-${applicationFiles.build}` })

void self.skipWaiting()
clientsClaim()

precacheAndRoute(applicationFiles.start, {
  directoryIndex: '',
  cleanURLs: false,
  ignoreURLParametersMatching: [],
})

// Other web pages of the same address: the store's website, files, the server itself.
const notOurs = [
  /^\/(?:\?(?!tenant=)|$)/,
  /^\/(?:s|p|cart|orders|wishlist|checkout|customer|account|partner|a|downloads|media|tools|track|menu)(?:[/?]|$)/,
  /^\/(?:rest|auth|api|_next)\//,
  /^\/(?:config\.json|manifest\.webmanifest)$/,
]
registerRoute(new NavigationRoute(createHandlerBoundToURL('/index.html'), { denylist: notOurs }))

// Their names change with their content. A page of the build before finds its own parts too, also without a network.
const thisBuild = new CacheFirst({
  cacheName: cacheNames.precache,
  plugins: [{ cacheWillUpdate: async ({ response }) => (isFile(response) ? response : null) }],
})
registerRoute(
  ({ url, sameOrigin }) => sameOrigin && url.pathname.startsWith('/assets/'),
  async (options) => (await caches.match(options.request)) ?? thisBuild.handle(options),
)

registerRoute(
  ({ url, sameOrigin }) => sameOrigin && url.pathname.endsWith('/rest/v1/rpc/brand_asset'),
  new StaleWhileRevalidate({
    cacheName: 'korvan-brand-assets',
    plugins: [new ExpirationPlugin({ maxEntries: 16, maxAgeSeconds: 7 * 24 * 60 * 60 })],
  }),
)

registerRoute(
  ({ url, sameOrigin }) => sameOrigin && url.href.endsWith('/manifest.webmanifest'),
  new NetworkFirst({ cacheName: 'korvan-manifest', networkTimeoutSeconds: 4 }),
)

/** The login page of a public network comes with status 200 in the place of any file, and must not stay there. */
function isFile({ ok, headers }: Response): boolean {
  return ok && !headers.get('Content-Type')?.startsWith('text/html')
}

self.addEventListener('activate', (event) => event.waitUntil(removeOldBuilds()))

/** The build before stays: pages of it may still be open, with a cart. */
async function removeOldBuilds(): Promise<void> {
  const builds = (await caches.keys()).filter(
    (name) => name.startsWith(buildCaches) && name !== cacheNames.precache,
  )
  await Promise.all(builds.slice(0, -1).map((name) => caches.delete(name)))
}

// A device that spoke English with the build before does so with this one too, from its first start without a line.
self.addEventListener('install', (event) => event.waitUntil(keepEnglish().catch(() => undefined)))

async function keepEnglish(): Promise<void> {
  const names = (await caches.keys()).filter((name) => name.startsWith(buildCaches))
  const kept = await Promise.all(names.map(async (name) => (await caches.open(name)).keys()))
  if (kept.flat().some(({ url }) => url.includes('/assets/english-texts-')))
    await store(applicationFiles.english)
}

self.addEventListener('message', ({ data }) => {
  if (data === speaksEnglish) void store(applicationFiles.english).catch(() => undefined)
})

let fetchingRest: Promise<void> | undefined

// Any request of a page keeps the worker awake until the remaining pages are on the device as well.
self.addEventListener('fetch', (event) => {
  fetchingRest ??= fetchRest()
  event.waitUntil(fetchingRest)
})

async function fetchRest(): Promise<void> {
  // The start that woke the worker goes first.
  await new Promise((resolve) => setTimeout(resolve, 10_000))
  // Offline, or the files of a newer build: the next start of the worker goes on.
  await store(applicationFiles.rest).catch(() => undefined)
}

async function store(urls: readonly string[]): Promise<void> {
  const cache = await caches.open(cacheNames.precache)
  for (const url of urls) {
    if (await cache.match(url)) continue
    const file = await fetch(url)
    if (isFile(file)) await cache.put(url, file)
  }
}
