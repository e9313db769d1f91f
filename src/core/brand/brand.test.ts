/*
 * Checks that brand rows become readable themes, that wrong or missing rows fall back to the
 * platform's brand, and that the last look outlives a lost network. Rows go through the real
 * parser and the theme is computed from its result, so both are tested together. The look-up cases
 * use a fake client and a localStorage in memory. The store and the raw row in brand.ts are module
 * state that passes from case to case, so each look-up case begins with a successful answer of its
 * own.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ApiClient } from '../api-client.ts'
import { ApiError } from '../api-error.ts'
import type { PlatformConfig } from '../config.ts'
import {
  accountPortalUrl,
  applyCachedBrand,
  lookupBrand,
  parseBrand,
  platformBrand,
  setBrandPlatformSettings,
  useBrandStore,
} from './brand.ts'
import { contrastRatio, parseHexColor } from './colors.ts'
import { brandCssVariables, brandLogoUrl, letterIcon } from './theme.ts'

/**
 * The identifier is what makes parseBrand answer a reseller's brand; the row is spread last, so a
 * case may overwrite it.
 */
const reseller = (row: object = {}) => parseBrand({ reseller_id: 'r1', ...row })

describe('the theme of a reseller', () => {
  // Throws when either colour cannot be parsed, so a variable missing from the theme fails with
  // its value in the message.
  const contrast = (a: string | undefined, b: string | undefined) => {
    const [one, other] = [parseHexColor(a), parseHexColor(b)]
    if (!one || !other) throw new Error(`No colour: ${a} ${b}`)
    return contrastRatio(one, other)
  }

  // The short form '#0f0' is read as '#00ff00', and 'no colour' gives way to the platform's
  // primary.
  it.each(['#ffe600', '#ffffff', '#2f9be8', '#37c871', '#000000', '#e8590c', '#0f0', 'no colour'])(
    'can be read, whatever the primary colour is: %s',
    (primary) => {
      const theme = brandCssVariables(reseller({ colors: { primary, accent: primary } }))
      expect(contrast(theme['--color-on-primary'], theme['--color-primary'])).toBeGreaterThanOrEqual(4.5)
      // The theme holds a text colour for the primary only, so these three are measured against
      // plain white.
      for (const name of ['--color-primary-light', '--color-primary-dark', '--color-accent'] as const) {
        expect(contrast(theme[name], '#ffffff')).toBeGreaterThanOrEqual(4.5)
      }
    },
  )

  it('darkens a light primary for the page and keeps it in the record', () => {
    const brand = reseller({ colors: { primary: '#FFE600' } })
    expect(brand.colors).toMatchObject({ primary: '#ffe600', accent: '#ffe600' })
    // White on '#ffe600' reaches a contrast of only about 1.27, so the page must get a darker
    // shade, and the letter icon the same one.
    const shown = brandCssVariables(brand)['--color-primary'] ?? ''
    expect(shown).not.toBe('#ffe600')
    expect(decodeURIComponent(letterIcon(brand))).toContain(`fill="${shown}"`)
  })

  // The first is the platform's own ground in capitals, which needs no variable; the second is too
  // dark for dark text; the third is taken over in lower case.
  it.each([
    ['#F3F7F7', undefined],
    ['#101010', undefined],
    ['#FFF8F0', '#fff8f0'],
  ])('takes the page colour %s as %s', (bg, shown) => {
    expect(brandCssVariables(reseller({ colors: { bg } }))['--color-background']).toBe(shown)
  })
})

describe('a brand row', () => {
  // A short name is cut to 12 characters, the space included. A trimmed code stands in for a
  // missing name. Without a portal_url the site_url gives the portal, reduced to its origin: the
  // host in lower case, the port kept, the path dropped.
  it.each([
    [{ short_name: 'الأنظمة الذكية للمتاجر' }, { name: 'الكاشير', shortName: 'الأنظمة الذك' }],
    [{ code: ' sun ' }, { name: 'sun', code: 'sun', companyName: 'sun' }],
    [{ logo_url: '//other.example/x.png' }, { logoUrl: null }],
    [{ logo_url: '/\\other.example/x.png' }, { logoUrl: null }],
    [{ logo_url: 'javascript:alert(1)' }, { logoUrl: null }],
    [{ logo_url: '/rest/v1/rpc/brand_asset?p=1' }, { logoUrl: '/rest/v1/rpc/brand_asset?p=1' }],
    [{ site_url: 'https://Sun.example:8443/start' }, { portalUrl: 'https://sun.example:8443' }],
  ])('%j gives %j', (row, expected) => {
    expect(reseller(row)).toMatchObject(expected)
  })

  it('of another form, or without a reseller, leaves the platform brand', () => {
    const settings = { support_phone: ' 920 ', site_domain: 'localhost' }
    // The number in name fails the whole row, although its reseller_id is good.
    expect(parseBrand({ reseller_id: 'r1', name: 5 }, settings)).toEqual(platformBrand(settings))
    // The first row of a list counts. Support is merged field by field: the e-mail comes from the
    // row, the phone from the settings, and 'localhost' gives no address.
    const managed = parseBrand([{ support: { email: 'a@b.c' }, billing_managed_by: 'reseller' }], settings)
    expect(managed).toMatchObject({ kind: 'platform', billingManagedBy: 'reseller' })
    expect(managed.support).toMatchObject({ phone: '920', email: 'a@b.c', url: '' })
  })

  it('without pictures gets a letter, escaped', () => {
    expect(decodeURIComponent(brandLogoUrl(reseller({ name: '<b>' })))).toContain('>&lt;</text>')
  })
})

describe('the look-up', () => {
  const cfg = { tenantSlug: 'noor', host: 'noor.example' } as PlatformConfig
  // An Error becomes a rejected call, anything else the resolved answer.
  const answering = (answer: unknown) =>
    ({
      rpc: () => (answer instanceof Error ? Promise.reject(answer) : Promise.resolve(answer)),
    }) as unknown as ApiClient

  beforeEach(() => {
    const stored = new Map<string, string>()
    vi.stubGlobal('localStorage', {
      getItem: (key: string) => stored.get(key) ?? null,
      setItem: (key: string, text: string) => void stored.set(key, text),
      removeItem: (key: string) => void stored.delete(key),
    })
  })
  afterEach(() => vi.unstubAllGlobals())

  it('keeps the look for the next start and while the network is gone', async () => {
    await lookupBrand(cfg, answering({ reseller_id: 'r1', name: 'شمس' }))
    // The null status says that no answer came, so the saved row is used again.
    expect((await lookupBrand(cfg, answering(new ApiError('', null, 'network')))).name).toBe('شمس')
    expect(useBrandStore.getState().source).toBe('cache')
    // New settings parse the same raw row again, so the reseller stays.
    expect(setBrandPlatformSettings({ company_name: 'x' }).name).toBe('شمس')
    expect(applyCachedBrand(cfg)?.name).toBe('شمس')
    // The entry is kept under 'slug:noor', which does not match 'slug:other'.
    expect(applyCachedBrand({ ...cfg, tenantSlug: 'other' })).toBeNull()
  })

  // Null is an answer without a brand, so the source is still 'server'; a 403 is a failure with a
  // status, which also removes the entry but ends at 'default'.
  it.each([
    ['no brand', null, 'server'],
    ['a refusal', new ApiError('', 403), 'default'],
  ])('%s ends the kept look', async (_case, answer, source) => {
    await lookupBrand(cfg, answering({ reseller_id: 'r1', name: 'شمس' }))
    expect((await lookupBrand(cfg, answering(answer))).kind).toBe('platform')
    expect(useBrandStore.getState().source).toBe(source)
    expect(applyCachedBrand(cfg)).toBeNull()
  })
})

// A reseller without a portal gives null even though the platform has one: its customers are not
// sent to the platform.
it.each([
  [
    'that a setting names',
    platformBrand(),
    'https://id.korvan.example',
    'https://id.korvan.example/account?store=noor',
  ],
  ['that nobody has named', platformBrand(), null, null],
  [
    'of a reseller',
    reseller({ portal_url: 'https://sun.example/x' }),
    'https://id.korvan.example',
    'https://sun.example/account?store=noor',
  ],
  ['of a reseller without one', reseller(), 'https://id.korvan.example', null],
])('the account portal %s', (_whose, brand, portalUrl, address) => {
  expect(accountPortalUrl(brand, { portalUrl }, 'noor')).toBe(address)
})
