import { normaliseSpaces, splitAffixes } from './ui-text.ts'

/** What one file of `english/` holds; its README describes the form. */
export interface AreaTexts {
  texts?: Record<string, string>
  counts?: string[][]
  names?: Record<string, string>
}

type SubPhrase = (text: string) => string | undefined
/** A pattern over the whole phrase, and what makes the English of the match and its captured part. */
export type TranslationRule = [RegExp, (whole: string, part: string, translate: SubPhrase) => string]

export interface Template {
  pattern: RegExp
  /** The words before the first and after the last value: a quick test before the pattern. */
  start: string
  end: string
  english: Array<string | { value: number; count?: boolean; typed?: boolean; words?: [string, string] }>
}

interface CountedNoun {
  form: 'singular' | 'dual' | 'plural' | 'unit'
  one: string
  many: string
}

export interface EnglishData {
  curated: Map<string, string>
  exact: Map<string, string>
  rules: TranslationRule[]
  templates: Template[]
  words: Map<string, string>
  nouns: Map<string, CountedNoun>
  names: Map<string, string>
}

export interface EnglishSources {
  areas: AreaTexts[]
  curated?: Record<string, string>
  rules?: TranslationRule[]
  words?: Record<string, string>
}

export function prepareEnglish({ areas, curated = {}, rules = [], words = {} }: EnglishSources): EnglishData {
  const written = new Map(areas.flatMap(({ texts }) => Object.entries(texts ?? {})))
  const all = new Map(written)
  for (const [key, english] of written) {
    const bare = withoutAffixes(key, english)
    if (bare && !all.has(bare[0])) all.set(...bare)
  }
  const nouns = countedNouns(areas.flatMap(({ counts }) => counts ?? []))
  for (const [noun, { form, one, many }] of nouns) {
    if (form === 'dual' || all.has(noun)) continue
    all.set(noun, form === 'unit' ? one : capitalised(form === 'plural' ? many : one))
  }
  const entries = [...all]
  return {
    curated: new Map(Object.entries(curated)),
    exact: new Map(entries.filter(([key]) => !key.includes('{}'))),
    rules,
    templates: entries
      .filter(([key]) => key.includes('{}'))
      // The one with the most words of its own first: «خصم {}%» before «خصم {}», whatever file holds them.
      .sort(([a], [b]) => b.replaceAll('{}', '').length - a.replaceAll('{}', '').length)
      .map(([key, english]) => template(key, english)),
    words: new Map(Object.entries(words)),
    nouns,
    names: new Map(areas.flatMap(({ names }) => Object.entries(names ?? {}))),
  }
}

/**
 * The same text without the punctuation around it, for places that show it with another ending.
 * Nothing when there is none, or when the English is not punctuated alike.
 */
function withoutAffixes(key: string, english: string): [string, string] | undefined {
  const arabic = splitAffixes(key)
  if (arabic.core === normaliseSpaces(key) || arabic.core === '' || arabic.core === '{}') return undefined
  const latin = splitAffixes(english)
  if (arabic.trail !== latin.trail || arabic.lead !== latin.lead) return undefined
  return [arabic.core, latin.core]
}

function template(key: string, english: string): Template {
  const words = key.split('{}')
  let next = 0
  const pieces = english.split(/(\{[^}]*\})/).map((piece) => {
    const place = /^\{([#!]?)(\d*)(?::([^|]*)\|(.*))?\}$/.exec(piece)
    if (!place) return piece
    const [, kind, number, one, many] = place
    if (!number) next += 1
    const value = number ? Number(number) : next
    return one === undefined || many === undefined
      ? { value, count: kind === '#', typed: kind === '!' }
      : { value, words: [one, many] }
  }) as Template['english']
  // What chooses between "invoice" and "invoices" is a number; any other value can be any text.
  const numbers = new Set(pieces.map((piece) => typeof piece === 'object' && piece.words && piece.value))
  const groups = words
    .slice(1)
    .map((_, index) => (numbers.has(index + 1) ? '([\\d٠-٩.,٬٫]+?)' : '([\\s\\S]+?)'))
  return {
    pattern: new RegExp(`^${words.map((word, index) => escaped(word) + (groups[index] ?? '')).join('')}$`),
    start: words[0] ?? '',
    end: words.at(-1) ?? '',
    english: pieces,
  }
}

const escaped = (text: string) => text.replace(/[\\^$.*+?()[\]{}|/-]/g, '\\$&')

function countedNouns(rows: string[][]): Map<string, CountedNoun> {
  const nouns = new Map<string, CountedNoun>()
  for (const [singular = '', ...rest] of rows) {
    if (rest.length === 1) {
      const [unit = ''] = rest
      nouns.set(singular, { form: 'unit', one: unit, many: unit })
      continue
    }
    const [dual = '', plural = '', one = '', many = ''] = rest
    for (const ending of ['ان', 'ين']) {
      nouns.set(dual.replace(/(ان|ين)$/, ending), { form: 'dual', one, many })
    }
    nouns.set(plural, { form: 'plural', one, many })
    nouns.set(singular, { form: 'singular', one, many })
  }
  return nouns
}

const capitalised = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)
