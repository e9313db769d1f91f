import { setEnglishData, translateUiText } from './translate.ts'

export type Language = 'ar' | 'en'

const storageKey = 'vantu_lang'
const arabicTimeZones = ['Asia/Riyadh', 'Asia/Aden', 'Africa/Khartoum', 'Africa/Juba']
const arabicTags = ['ar', 'ar-sa', 'ar-ye', 'ar-sd']
const languageListeners = new Set<(language: Language) => void>()
const shownPlaces = new Set<string>()

let textsLoaded = false
let current = initialLanguage()
let wanted = current
applyDocumentLanguage(current)
if (current === 'en') void loadEnglish().then(announce, fallBackToArabic)

export const getLanguage = (): Language => current

/**
 * Switches the interface. The first switch to English loads its texts before anything changes on the screen;
 * when they cannot be had, the interface stays Arabic. The promise is there for those who need to wait.
 */
export async function setLanguage(language: Language): Promise<void> {
  if ((language !== 'ar' && language !== 'en') || language === wanted) return
  wanted = language
  if (language === 'en' && !textsLoaded) {
    try {
      await loadEnglish()
    } catch (error) {
      console.warn('The English texts could not be loaded', error)
      if (wanted === 'en') wanted = current
      return
    }
    if (wanted !== language) return
  }
  if (current === language) return
  current = language
  persistLanguage(language)
  applyDocumentLanguage(language)
  announce()
}

/** For a word that means two things («دفعة» is a payment and a batch): said with its English where it is shown. */
export const withEnglish = (arabic: string, english: string): string =>
  current === 'en' && textsLoaded ? english : arabic

/** For a text that is put together with what people typed, which must not be translated with it. */
export const inLanguage = (arabic: string): string =>
  current === 'en' && textsLoaded ? translateUiText(arabic) : arabic

/** Sentences that one message tells together: each has its own English. */
export const toldTogether = (...sentences: (string | false | null | undefined)[]): string =>
  sentences.flatMap((sentence) => (sentence ? inLanguage(sentence) : [])).join(' — ')

export const toggleLanguage = (): Promise<void> => setLanguage(wanted === 'ar' ? 'en' : 'ar')

/** The language whose texts can be shown; nothing while the English ones of the first screen are loading. */
export const shownLanguage = (): Language | undefined =>
  current === 'ar' || textsLoaded ? current : undefined

export function subscribe(listener: (language: Language) => void): () => void {
  languageListeners.add(listener)
  return () => languageListeners.delete(listener)
}

function announce(): void {
  for (const listener of languageListeners) listener(current)
}

/** A failed attempt can be repeated. */
async function loadEnglish(): Promise<void> {
  const { englishOf } = await import('./english-texts.ts')
  setEnglishData(await englishOf(shownPlaces))
  textsLoaded = true
}

/**
 * Has the texts of a group of pages or an extension ready before it is shown: `pages-sales`, `capabilities-kitchen`.
 * Without them it is shown all the same, in Arabic where it must be.
 */
export async function prepareTexts(place: string): Promise<void> {
  shownPlaces.add(place)
  if (wanted === 'en') await loadEnglish().catch(() => undefined)
}

/** A start without the English texts: Arabic for this run, with the choice kept for the next one. */
function fallBackToArabic(error: unknown): void {
  console.warn('The English texts could not be loaded', error)
  current = wanted = 'ar'
  applyDocumentLanguage(current)
  announce()
}

function initialLanguage(): Language {
  if (typeof window === 'undefined') return 'ar'
  const asked = languageFromUrl(() => window.location)
  if (asked) {
    persistLanguage(asked)
    return asked
  }
  return (
    languageOf(attempt(() => window.localStorage.getItem(storageKey))) ??
    languageFromCookie(attempt(() => document.cookie) ?? '') ??
    defaultLang(() => ({
      timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone ?? '',
      tag: navigator.language ?? '',
    }))
  )
}

export function languageFromUrl(readAddress: () => { search: string; hash: string }): Language | undefined {
  return attempt(() => {
    const { search, hash } = readAddress()
    return (
      languageOf(new URLSearchParams(search).get('lang')) ??
      languageOf(new URLSearchParams(hash.replace(/^#/, '')).get('lang'))
    )
  })
}

export function languageFromCookie(cookie: string): Language | undefined {
  const value = /(?:^|;\s*)vantu_lang=(ar|en)\s*(?:;|$)/i.exec(cookie)?.[1]
  return languageOf(value)
}

export function defaultLang(readDevice: () => { timeZone: string; tag: string }): Language {
  const device = attempt(readDevice)
  if (!device) return 'ar'
  const tag = device.tag.trim().toLowerCase()
  if (arabicTimeZones.includes(device.timeZone) || arabicTags.includes(tag)) return 'ar'
  return device.timeZone.includes('/') || tag.startsWith('en') ? 'en' : 'ar'
}

function languageOf(value: string | null | undefined): Language | undefined {
  const language = value?.trim().toLowerCase()
  return language === 'ar' || language === 'en' ? language : undefined
}

function persistLanguage(language: Language): void {
  attempt(() => window.localStorage.setItem(storageKey, language))
  attempt(() => {
    // biome-ignore lint/suspicious/noDocumentCookie: the asynchronous cookie store is missing in many browsers
    document.cookie = `${storageKey}=${language}; path=/; max-age=31536000; samesite=lax`
  })
}

export function applyDocumentLanguage(language: Language): void {
  if (typeof document === 'undefined') return
  document.documentElement.lang = language
  document.documentElement.dir = language === 'en' ? 'ltr' : 'rtl'
}

/** Browsers can refuse storage and cookies altogether: the language is then chosen anew at each start. */
function attempt<T>(read: () => T): T | undefined {
  try {
    return read()
  } catch {
    return undefined
  }
}
