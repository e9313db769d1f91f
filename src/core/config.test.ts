/*
 * Checks how the application finds its store and its configuration: from a typed address, the
 * page's address, the network's document, the copy saved on the device, or the cloud of a native
 * shell. The browser is replaced by stubs: openPage sets the page's address, serve decides which
 * addresses answer, and a storage in memory stands for the device. Order matters inside the cases
 * on configuration, because a first successful load leaves the copy on which a later one relies.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { insideDesktopShell } from '#tests/native-shell.ts'
import {
  isCustomStoreHost,
  loadPlatformConfig,
  parseStoreAddress,
  resolveTenantFromHost,
  saveTenantSelection,
  storePage,
  subdomainStoreSlug,
} from './config.ts'

/**
 * One storage for all cases, emptied before each, so what one case saves does not reach the next.
 */
const storage = new MemoryStorage()

/**
 * A URL has the host, path and query fields of a real location, so it can take its place. The
 * window gets the same storage as the global one.
 */
function openPage(address: string) {
  const location = new URL(address)
  vi.stubGlobal('window', { location, localStorage: storage })
}

/** Answers by address; everything else is out of reach. */
function serve(answers: Record<string, unknown>) {
  vi.stubGlobal('fetch', async (url: string) => {
    // A TypeError is what fetch throws when the network fails, as opposed to an answer with an
    // error status.
    if (!(url in answers)) throw new TypeError('Failed to fetch')
    return new Response(JSON.stringify(answers[url]))
  })
}

// The storage and the page are in place before the selection is reset, so the reset meets the
// stubs.
beforeEach(() => {
  storage.clear()
  vi.stubGlobal('localStorage', storage)
  openPage('https://noor.example.com/')
  saveTenantSelection('', '')
})
afterEach(() => vi.unstubAllGlobals())

describe('a typed store address', () => {
  // The base address is used only for a bare code, and loses its closing slash. In a till path the
  // slug is what stands before 'pos', in any case of letters. Without a scheme https is assumed,
  // but http for localhost.
  it.each([
    ['a code in any case', ' Noor ', 'noor', 'https://base.test'],
    ['a store host without scheme', 'noor.example.com', 'noor', 'https://example.com'],
    ['a store host with port', 'http://noor.example.com:8080/x', 'noor', 'http://example.com:8080'],
    ['a tenant parameter', 'https://example.com/?tenant=Noor', 'noor', 'https://example.com'],
    ['a till path', 'example.com/NoorPOS/sales', 'noor', 'https://example.com'],
    ['a till path under www', 'https://www.example.com/noorpos', 'noor', 'https://www.example.com'],
    ['what the server prints', 'http://noor.localhost:3000', 'noor', 'http://localhost:3000'],
    ['the same without its beginning', 'noor.localhost:3000', 'noor', 'http://localhost:3000'],
    ['a till on the local network', 'http://192.168.1.5:88/noorpos', 'noor', 'http://192.168.1.5:88'],
  ])('is %s', (_form, typed, slug, cloudOrigin) => {
    expect(parseStoreAddress(typed, 'https://base.test/')).toEqual({ slug, cloudOrigin })
  })

  // A bare domain, www and a numeric address carry no slug. The script address is refused for its
  // scheme, although its host looks like that of a store.
  it.each([
    '',
    'example.com',
    'https://www.example.com/',
    'https://192.168.1.5/',
    'javascript://noor.a.com',
    'a b',
  ])('names no store in %j', (typed) => {
    expect(parseStoreAddress(typed)).toBeNull()
  })
})

describe('the page address', () => {
  // The port of the site domain plays no part in the comparison. Exactly one label may stand
  // before the domain, www is none, and localhost works beside the configured domain.
  it.each([
    ['noor.example.com', 'noor'],
    ['noor.localhost', 'noor'],
    ['www.example.com', null],
    ['a.b.example.com', null],
    ['example.com', null],
  ])('%s gives the slug %s', (host, slug) => {
    expect(subdomainStoreSlug(host, 'example.com:88')).toBe(slug)
  })

  // A closing dot does not change the answer. Numeric addresses, nip.io names and localhost are
  // ways to reach a server, not domains of a store.
  it.each([
    ['shop.sa', true],
    ['shop.sa.', true],
    ['www.example.com', false],
    ['localhost', false],
    ['192.168.1.5', false],
    ['10.0.0.1.nip.io', false],
    ['[::1]', false],
  ])('%s is a store’s own domain: %s', (host, own) => {
    expect(isCustomStoreHost(host, 'example.com:88')).toBe(own)
  })

  // Under the site domain the wrong sub-domain is replaced and the path dropped, with the port
  // kept. A numeric address can have no sub-domain, so only the mistaken parameter goes.
  it.each([
    ['https://typo.example.com:88/typopos/login', 'https://noor.example.com:88/'],
    ['http://192.168.1.5:3000/?tenant=typo', 'http://192.168.1.5:3000/'],
  ])('from %s the store noor is found at %s', (page, expected) => {
    expect(storePage(page, 'noor', 'example.com:88')).toBe(expected)
  })

  it('remembers the store of a parameter, and reads none on a store’s own domain', () => {
    openPage('https://example.com/?tenant=noor')
    expect(resolveTenantFromHost('example.com').slug).toBe('noor')
    // Capitals are not accepted in the parameter, unlike in a typed address, so the remembered
    // store stays.
    openPage('https://example.com/?tenant=Upper')
    expect(resolveTenantFromHost('example.com').slug).toBe('noor')
    // On a store's own domain neither the parameter nor the remembered store counts; the host
    // alone tells which store it is.
    openPage('https://shop.sa/?tenant=noor')
    expect(resolveTenantFromHost('example.com')).toEqual({ slug: null, host: 'shop.sa', customHost: true })
  })
})

describe('the configuration', () => {
  const document = { anonKey: 'anon-key-1234', siteDomain: 'example.com', apiUrl: 'https://api.test//' }

  it('loses one slash, and serves the next start without a network', async () => {
    serve({ '/config.json': document })
    expect(await loadPlatformConfig()).toMatchObject({
      restUrl: 'https://api.test//rest/v1',
      tenantSlug: 'noor',
    })
    saveTenantSelection('', '')
    // With every address out of reach, the second load can only succeed from the saved copy.
    serve({})
    expect(await loadPlatformConfig()).toMatchObject({ anonKey: 'anon-key-1234' })
  })

  it('starts with the last copy when it is asked to, and takes over what the network says', async () => {
    serve({ '/config.json': document })
    await loadPlatformConfig()
    saveTenantSelection('', '')
    serve({ '/config.json': { ...document, apiUrl: 'https://moved.test' } })
    // The saved copy is returned at once, still with the old address. The same object is then
    // updated when the network answers, so whoever holds it sees the new address, and the case has
    // to wait for that.
    const config = await loadPlatformConfig({ savedFirst: true })
    expect(config.apiUrl).toBe('https://api.test/')
    await vi.waitFor(() => expect(config.restUrl).toBe('https://moved.test/rest/v1'))
  })

  it('keeps the last good copy when a broken document arrives', async () => {
    serve({ '/config.json': document })
    await loadPlatformConfig()
    saveTenantSelection('', '')
    // A document that arrives but is refused makes the load fail instead of falling back, and it
    // must not replace the saved copy, which the last load proves.
    serve({ '/config.json': { anonKey: 'short' } })
    await expect(loadPlatformConfig()).rejects.toThrow()
    serve({})
    expect(await loadPlatformConfig()).toMatchObject({ anonKey: 'anon-key-1234' })
  })

  it('comes from the cloud in a native shell, which has no host of its own', async () => {
    const leaveShell = insideDesktopShell()
    openPage('app://pos/')
    // A native shell's page has no host to tell the store, so slug and cloud come from the
    // selection, which must be saved before loading.
    saveTenantSelection('noor', 'https://cloud.test/')
    // The document names no apiUrl, so the cloud's origin takes its place, without the closing
    // slash.
    serve({ 'https://cloud.test/config.json': { anonKey: 'anon-key-1234' } })
    expect(await loadPlatformConfig()).toMatchObject({
      apiUrl: 'https://cloud.test',
      tenantSlug: 'noor',
      host: '',
      customHost: false,
    })
    leaveShell()
  })
})
