import type { EnglishData, Template } from './english-data.ts'
import { containsArabic, normaliseSpaces, splitAffixes } from './ui-text.ts'

const untranslatedElements = new Set<unknown>(['script', 'style', 'code', 'pre', 'bdi'])

/** What people typed is not a text of the interface: elements of this type keep their content in every language. */
export function leaveUntranslated(type: unknown): void {
  untranslatedElements.add(type)
}

export const translatedPropNames = [
  'placeholder',
  'title',
  'aria-label',
  'alt',
  'label',
  'heading',
  'subtitle',
  'description',
  'hint',
  'emptyTitle',
  'emptyDescription',
  'badge',
  'error',
  'confirmText',
  'cancelText',
  'tooltip',
] as const

type Props = Record<string, unknown>

const longestText = 2400
/** Anybody may have typed what is stored, and at each of its letters the value of a sentence could end. */
const longestStoredText = 500
const largestCache = 4000
const translationCache = new Map<string, string>()
let english: EnglishData | undefined

export function setEnglishData(data: EnglishData): void {
  if (data === english) return
  english = data
  translationCache.clear()
}

/** The same record when nothing in it needs translation, else a changed copy. Called only in English. */
export function translateProps<P>(type: unknown, props: P): P {
  if (!props || untranslatedElements.has(type)) return props
  const given = props as Props
  if (given.translate === 'no') return props
  let changed: Props | undefined
  const put = (name: string, value: unknown) => {
    changed ??= { ...given }
    changed[name] = value
  }
  if (type === 'option' && !('value' in given) && typeof given.children === 'string') {
    // The option reports the same value in both languages.
    put('value', given.children)
  }
  if ('children' in given) {
    const children = translateChildren(given.children, 0)
    if (children !== given.children) put('children', children)
  }
  for (const name of translatedPropNames) {
    const value = given[name]
    if (typeof value !== 'string' || value === '') continue
    const translated = translateUiText(value)
    if (translated !== value) put(name, translated)
  }
  return (changed ?? props) as P
}

/** The English of a name that new stores are given; any other name as it is. */
export function shippedNameInEnglish(name: string): string {
  return english?.names.get(name.trim()) ?? name
}

/** The English of a sentence that the system has stored, such as "مرتجع REF-7"; words of people's own stay as they are. */
export function storedTextInEnglish(text: string): string {
  if (text.length > longestStoredText) return text
  const whole = normaliseSpaces(text)
  const written = lookUp(whole) ?? fromTemplates(whole)
  if (written !== undefined && !containsArabic(written)) return written
  // A name in it keeps its letters. One word before a name may as well be somebody's own, but hardly "دفعة إلى".
  return fromTemplates(whole, ({ start }) => /\S \S/.test(start)) ?? text
}

export function translateChildren(value: unknown, depth: number): unknown {
  if (typeof value === 'string') return translateUiText(value)
  if (!Array.isArray(value) || depth >= 4) return value
  if (
    value.length >= 2 &&
    value.every((member) => typeof member === 'string' || typeof member === 'number')
  ) {
    const joined = value.join('')
    const written = translateTogether(value.map(String), joined)
    if (written !== joined) return written
  }
  let changed: unknown[] | undefined
  value.forEach((member, index) => {
    const translated = translateChildren(member, depth + 1)
    if (translated === member) return
    changed ??= value.slice()
    changed[index] = translated
  })
  return changed ?? value
}

/** The English of one whole text of the interface, or the text itself where there is none. */
export function translateUiText(text: string): string {
  if (text === '' || text.length > longestText || !containsArabic(text)) return text
  // A list of numbers has no words, but its commas are read all the same.
  if (!/\p{L}/u.test(text.replace(/[^\u0600-\u06FF]/g, ''))) return text.replaceAll('،', ',')
  return remembered(text, () => translateWholeText(text))
}

/** The same for texts that stand side by side, where somebody wrote the English of all of them together. */
function translateTogether(pieces: readonly string[], joined: string): string {
  if (joined.length > longestText || !containsArabic(joined)) return joined
  return remembered(pieces.join('\0'), () => writtenForAll(pieces, joined) ?? joined)
}

function remembered(text: string, translate: () => string): string {
  const known = translationCache.get(text)
  if (known !== undefined) return known
  const result = translate()
  if (translationCache.size >= largestCache) {
    for (const oldest of translationCache.keys()) {
      translationCache.delete(oldest)
      break
    }
  }
  translationCache.set(text, result)
  return result
}

/**
 * An entry that has taken the next sentence for a value was written for another text: it leaves more Arabic than the pieces
 * would by themselves, or drops what reaches over several of them.
 */
function writtenForAll(pieces: readonly string[], joined: string): string | undefined {
  const single = pieces.map(normaliseSpaces)
  const written = writtenFor(joined, ({ english }, values) =>
    values
      .slice(1)
      .every(
        (value, index) =>
          english.some((piece) => typeof piece === 'object' && piece.value === index + 1) ||
          single.some((piece) => piece.includes(value.trim())),
      ),
  )
  if (written === undefined || !containsArabic(written)) return written
  return arabicIn(written) <= arabicIn(pieces.map(translateUiText).join('')) ? written : undefined
}

const arabicIn = (text: string): number => text.match(/[\u0600-\u06FF]/g)?.length ?? 0

/** As somebody wrote it for exactly this text, values and the punctuation around it included. */
function writtenFor(text: string, isMeant: IsMeant): string | undefined {
  const whole = normaliseSpaces(text)
  const written = lookUp(whole) ?? fromTemplates(whole, isMeant)
  if (written !== undefined) return inPlaceOf(text, written)
  const { lead, core, trail } = splitAffixes(text)
  const bare = core === whole ? undefined : (lookUp(core) ?? fromTemplates(core, isMeant))
  return bare === undefined ? undefined : lead + bare + trail
}

const inPlaceOf = (text: string, english: string) =>
  /^\s*/.exec(text)?.[0] + english + (/\S(\s*)$/.exec(text)?.[1] ?? '')

function translateWholeText(text: string): string {
  if (text.includes('\n')) {
    const lines = text.split('\n')
    return writtenForAll(lines, text) ?? lines.map(translateUiText).join('\n')
  }
  const whole = normaliseSpaces(text)
  // A message written out for exactly this text, values and punctuation included, comes before the general rules,
  // unless it leaves Arabic where they leave none.
  const written = lookUp(whole) ?? fromTemplates(whole)
  if (written !== undefined && !containsArabic(written)) return inPlaceOf(text, written)
  const composed = translateCore(text)
  return written !== undefined && containsArabic(composed) ? inPlaceOf(text, written) : composed
}

function translateCore(text: string): string {
  const { lead, core, trail } = splitAffixes(text)
  const translated = translatePhrase(core)
  if (translated === core) return text
  // Some rules end their English in "…" or a period of their own.
  return lead + translated + (/[.…]$/.test(translated) ? trail.replace(/^[.…]+/, '') : trail)
}

export function translatePhrase(text: string): string {
  if (!english || text === '' || !containsArabic(text)) return text
  const phrase = normaliseSpaces(text)
  const found = lookUp(phrase)
  if (found !== undefined) return found
  for (const [pattern, produce] of english.rules) {
    const match = pattern.exec(phrase)
    if (match) return produce(match[0], match[1] ?? '', translateSubPhrase)
  }
  return fromTemplates(phrase) ?? partByPart(phrase) ?? wordByWord(phrase) ?? text
}

export function translateSubPhrase(text: string): string | undefined {
  const translated = translatePhrase(text)
  return translated === text && containsArabic(text) ? undefined : translated
}

function lookUp(phrase: string): string | undefined {
  return english?.curated.get(phrase) ?? english?.exact.get(phrase) ?? countedNoun(phrase)
}

const countOf = /^([-−]?[\d٠-٩][\d٠-٩.,٬٫]*) (.+)$/
const amountAfterUnit = /^(\S+) ([-−]?[\d.,]+)$/

/** "5 فواتير", "فاتورتان" and "5.00 ج.س"; the singular alone is a count only where `alone` says so. */
function countedNoun(phrase: string, alone = false): string | undefined {
  const [, count, word = phrase] = countOf.exec(phrase) ?? []
  const noun = english?.nouns.get(word)
  if (noun && count) return `${count} ${isOne(count) ? noun.one : noun.many}`
  if (noun?.form === 'dual') return `2 ${noun.many}`
  if (noun) return alone && noun.form === 'singular' ? `1 ${noun.one}` : undefined
  const [, unit = '', amount] = amountAfterUnit.exec(phrase) ?? []
  const named = english?.nouns.get(unit)
  return named?.form === 'unit' ? `${named.one} ${amount}` : undefined
}

const isOne = (value: string | undefined) => value?.trim() === '1' || value?.trim() === '١'

type IsMeant = (template: Template, values: readonly string[]) => boolean

function fromTemplates(phrase: string, isMeant: IsMeant = () => true): string | undefined {
  for (const template of english?.templates ?? []) {
    if (!phrase.startsWith(template.start) || !phrase.endsWith(template.end)) continue
    const values = template.pattern.exec(phrase)
    if (values && isMeant(template, values)) return fillTemplate(template, values)
  }
  return undefined
}

function fillTemplate(template: Template, values: RegExpExecArray): string {
  return template.english
    .map((piece) => {
      if (typeof piece === 'string') return piece
      const value = values[piece.value] ?? ''
      if (piece.words) return piece.words[isOne(value) ? 0 : 1]
      const trimmed = value.trim()
      if (piece.typed || !containsArabic(trimmed)) return value
      return (piece.count ? countedNoun(trimmed, true) : undefined) ?? lookUp(trimmed) ?? value
    })
    .join('')
}

/** "O — خارج النطاق": what stands on each side of a dash or dot has its own English. */
function partByPart(phrase: string): string | undefined {
  const parts = phrase.split(/( [—·•] )/)
  if (parts.length === 1) return undefined
  const translated = parts.map((part) => (containsArabic(part) ? lookUp(part) : part))
  return translated.includes(undefined) ? undefined : translated.join('')
}

/** The share of a phrase's Arabic words that must be known before their English may stand for it. */
const enoughWords = 0.78

function wordByWord(phrase: string): string | undefined {
  let arabic = 0
  let known = 0
  const pieces = phrase.split(/(\s+|[/|·—()-])/).map((token) => {
    if (!containsArabic(token)) return token
    arabic += 1
    const word = translateWord(token)
    if (word === undefined) return token
    known += 1
    return word
  })
  return arabic > 0 && known / arabic >= enoughWords ? normaliseSpaces(pieces.join('')) : undefined
}

function translateWord(token: string): string | undefined {
  const words = english?.words
  if (!words?.size) return undefined
  const whole = english?.curated.get(token) ?? english?.exact.get(token) ?? words.get(token)
  if (whole !== undefined) return whole
  const rest = token.slice(1)
  const joined: Array<[string, string, string | undefined]> = [
    ['و', '&', words.get(rest)],
    ['ب', 'by', words.get(rest)],
    ['ل', 'for', words.get(`ال${rest}`)],
  ]
  for (const [letter, link, word] of joined) {
    if (token.startsWith(letter) && word !== undefined) return `${link} ${word}`
  }
  return token.startsWith('ال') ? words.get(token.slice(2)) : undefined
}
