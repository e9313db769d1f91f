import { afterEach, describe, expect, it, vi } from 'vitest'
import { defaultLang, languageFromCookie, languageFromUrl } from './language.ts'

describe('the language of a start', () => {
  // `%20EN%20` is decoded, trimmed and put in small letters before it is compared. “fr” counts as
  // no answer, so the fragment is asked next. `#/login?lang=en` is read as a single parameter
  // named `/login?lang`, which is why `lang` is not found in it.
  it.each([
    ['the query, whatever its letters', { search: '?lang=%20EN%20', hash: '' }, 'en'],
    [
      'the fragment when the query names no language of ours',
      { search: '?lang=fr', hash: '#a=1&lang=en' },
      'en',
    ],
    ['a fragment that is a path says nothing', { search: '', hash: '#/login?lang=en' }, undefined],
  ])('%s', (_rule, address, expected) => {
    expect(languageFromUrl(() => address)).toBe(expected)
  })

  // The name must stand at the start or after a semicolon, which rules out `my_vantu_lang`; the
  // value must be followed by a semicolon or the end, which rules out `english`.
  it.each([
    ['a=1; vantu_lang=En; b=2', 'en'],
    ['VANTU_LANG=ar', 'ar'],
    ['my_vantu_lang=en', undefined],
    ['vantu_lang=english', undefined],
  ])('the cookie %s', (cookie, expected) => {
    expect(languageFromCookie(cookie)).toBe(expected)
  })

  // A listed time zone or a listed tag is enough for Arabic. Cairo with `ar-EG` is on neither
  // list, and its zone has a slash, so it gives English. `UTC` has no slash, so there the tag
  // decides: `en-GB` gives English, `fr-FR` falls back to Arabic.
  it.each([
    ['Asia/Riyadh', 'en-US', 'ar'],
    ['Europe/London', 'ar-SA', 'ar'],
    ['Africa/Cairo', 'ar-EG', 'en'],
    ['UTC', 'fr-FR', 'ar'],
    ['UTC', 'en-GB', 'en'],
  ])('a device in %s that prefers %s', (timeZone, tag, expected) => {
    expect(defaultLang(() => ({ timeZone, tag }))).toBe(expected)
  })
})

describe('a switch', () => {
  afterEach(() => vi.unstubAllGlobals())

  // Starts the language module as a page load would. The globals must be in place before the
  // import, and `resetModules` must come before it too, or the module would come back with the
  // state of an earlier test. `stored` is written to directly, so a test can read afterwards what
  // was saved.
  async function startedWith(stored: Record<string, string>, search = '') {
    const root = { lang: 'ar', dir: 'rtl' }
    const device = { root, stored, cookie: '' }
    vi.stubGlobal('window', {
      location: { search, hash: '' },
      localStorage: {
        getItem: (key: string) => stored[key] ?? null,
        setItem: (key: string, value: string) => {
          stored[key] = value
        },
      },
    })
    vi.stubGlobal('document', {
      documentElement: root,
      get cookie() {
        return device.cookie
      },
      set cookie(value: string) {
        device.cookie = value
      },
    })
    vi.resetModules()
    return { device, language: await import('./language.ts') }
  }

  it('is stored, turns the page and is announced once, when the English texts are there', async () => {
    const { device, language } = await startedWith({ vantu_lang: 'ar' })
    // Imported only after the reset, so that this is the same instance the fresh language module
    // fills with English texts.
    const { translateUiText } = await import('./translate.ts')
    const heard: string[] = []
    // Translating inside the listener shows the order: “Cancel” can only be heard if the texts
    // were in place before the announcement.
    language.subscribe((value) => heard.push(`${value} ${translateUiText('إلغاء')}`))
    await language.setLanguage('en')
    // Neither this call nor the next announces anything: `en` is already wanted, and `fr` is
    // turned away as no known language.
    await language.setLanguage('en')
    await language.setLanguage('fr' as 'en')
    expect(heard).toEqual(['en Cancel'])
    expect(device.root).toEqual({ lang: 'en', dir: 'ltr' })
    expect(device.stored.vantu_lang).toBe('en')
    expect(device.cookie).toBe('vantu_lang=en; path=/; max-age=31536000; samesite=lax')
  })

  it('that is taken back while the texts load leaves everything Arabic', async () => {
    const { device, language } = await startedWith({ vantu_lang: 'ar' })
    // Not awaited on purpose. The call has already set the wanted language to English when it
    // pauses for the texts, so the toggle below asks for Arabic; once the texts arrive, the first
    // call sees that it is no longer wanted and stops.
    const switched = language.setLanguage('en')
    await language.toggleLanguage()
    await switched
    expect(language.getLanguage()).toBe('ar')
    expect(device.root.dir).toBe('rtl')
  })

  it('in the address is stored at once', async () => {
    // A language in the address beats the stored one, and is saved and applied to the page during
    // the import itself, without waiting for the English texts.
    const { device, language } = await startedWith({ vantu_lang: 'ar' }, '?lang=en')
    expect(language.getLanguage()).toBe('en')
    expect(device.stored.vantu_lang).toBe('en')
    expect(device.root.dir).toBe('ltr')
  })
})
