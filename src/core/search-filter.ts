import type { Filters } from './api-client.ts'
import { arabicDigits, normalizeDigits } from './numbers.ts'
import { directionMarks } from './telephone.ts'

/**
 * What is looked for: the characters that have a meaning in a filter become blanks, and what comes along unseen when a text is
 * copied goes.
 */
export const searchTerm = (text: string): string =>
  text
    .replace(directionMarks, '')
    .replace(/[,()*\u00A0]/g, ' ')
    .trim()

/** The operator text for columns that hold the term, in which the signs of a pattern mean themselves. */
export const holdsTerm = (term: string): string => `ilike.*${term.replace(/[\\%_]/g, '\\$&')}*`

/**
 * A filter for rows that contain the text in one of the first columns, or equal it in one of the second, whose codes have
 * Latin digits; of several texts, any of them. A text without anything but characters that mean something in a filter
 * filters nothing.
 */
export function searchFilter(
  text: string | readonly string[],
  containing: readonly string[],
  equal: readonly string[] = [],
): Filters {
  const conditions = [...new Set([text].flat().map(searchTerm))]
    .filter(Boolean)
    .flatMap((term) => [
      ...containing.map((column) => `${column}.${holdsTerm(term)}`),
      ...equal.map((column) => `${column}.eq.${normalizeDigits(term)}`),
    ])
  return conditions.length > 0 ? { or: `(${conditions.join(',')})` } : {}
}

// untranslated: letters that people write for one another
const alike = ['اأإآ', 'هة', 'يىئ', 'وؤ']

// untranslated: tatweel and vowel marks. With a few more of them, words of three letters are too many for the text indexes.
const marks = '\u0640\u064B-\u0652\u0670'

/**
 * A blank, what `searchTerm` makes one of, and the tatweel that people write as a dash: «شاي ـ 100 كيس». It holds all the marks,
 * since the text indexes take ten times as long where two classes share only some of their characters.
 */
const gap = `[ \u00A0,()*${marks}]+`

/** Longer texts are found letter for letter: with all their spellings they are slow. */
const longest = 100

const anyMark = new RegExp(`[${marks}]`, 'g')
const spellings = alike.map((letters) => [new RegExp(`[${letters}]`, 'g'), `[${letters}]`] as const)

const number = /[\d\u0660-\u0669\u06F0-\u06F9]+/g

/**
 * A number is found in Latin and in Arabic digits. As a whole: with two ways to write each of its digits, the text indexes
 * would know nothing of it.
 */
function anyDigits(written: string): string {
  const latin = normalizeDigits(written)
  return `(?:${[...new Set([latin, arabicDigits(latin), written])].join('|')})`
}

/** One word in Latin letters and digits: it has one spelling, and hundreds of them in one request must stay quick to find. */
const isCode = (term: string) => /^[!-~]*$/.test(term)

/** A text of nothing but marks is looked for as it stands. */
const withoutMarks = (text: string) => text.replace(anyMark, '').trim() || text

/**
 * What was typed, as the regular expression of all texts that hold it in any spelling: «ارز» is also in «أَرُزّ». `RegExp` and
 * the database's `~*` read it alike, and no sign that somebody typed is more than itself.
 */
export function partExpression(typed: string): string {
  const term = searchTerm(typed)
  const isSpelled = term.length <= longest && !isCode(term)
  const words = (isSpelled ? withoutMarks(term) : term).split(/ +/)
  const expression = words.map((word) => word.replace(/[\\^$.+?[\]{}|]/g, '\\$&')).join(gap)
  if (!isSpelled) return expression
  return spellings
    .reduce(
      (text, [letter, anySpelling]) => text.replace(letter, anySpelling),
      // A gap has the marks in it. Were they looked for twice, a name of many of them would hold up whoever searches.
      expression.replace(/(?!\p{Nd})\p{Script=Arabic}(?=[^[])/gu, `$&[${marks}]*`),
    )
    .replace(number, anyDigits)
}

/**
 * Tells whether one of some texts holds what was typed, as the server finds it, or of several spellings any; all of them do
 * when nothing was typed.
 */
export function searched(
  typed: string | readonly string[],
): (...texts: readonly (string | null | undefined)[]) => boolean {
  const expression = new RegExp([typed].flat().map(partExpression).join('|'), 'i')
  return (...texts) => texts.some((text) => expression.test(text ?? ''))
}

const uncertain = new RegExp(`^[${alike.join('')}]+$`)

/**
 * Whether the database's text indexes can find it: they know texts by groups of three letters, and three that all have other
 * spellings are too many for them.
 */
export const isIndexed = (typed: string): boolean =>
  (withoutMarks(typed).match(/[\p{L}\p{N}]{3,}/gu) ?? []).some((word) => !uncertain.test(word))
