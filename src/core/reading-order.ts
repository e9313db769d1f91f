/*
 * Where Arabic, English and numbers meet in one line, a browser moves them past each other: of `Adol 500mg: 2 حبة` the 2 would
 * stand beside the 500. So a line is cut where values were joined, each value runs its own way, and they follow each other as
 * the paper or the screen does.
 */

import { directionMarks } from './telephone.ts'

export type Direction = 'rtl' | 'ltr'

export interface ReadingLine {
  /** In which its values follow each other. */
  direction: Direction
  /** The values, and between each two of them what joins them. */
  parts: string[]
}

const arabicLetter = String.raw`(?=\p{L})\p{Script=Arabic}`
const hasArabic = new RegExp(arabicLetter, 'u')
const startsInArabic = new RegExp(String.raw`^\P{L}*${arabicLetter}`, 'u')

/** `011 - 4657788` is one number. */
const hyphen = String.raw`(?<!(?<!\S|\d\s)\(?[+0]\d{1,4}\)?(?: - \d{1,3})?) - | - (?!\d[\d -]{3})`
const clock = String.raw`\d{1,2}:\d\d(?: ?[AaPp][Mm])?`
/** `9:00 - 22:00` is one value, unless a day or another time stands beside it. */
const notInHours = String.raw`(?!(?<=(?<!\d|/\d{1,4} |[–-] ?)${clock}) - ${clock}(?! ?[–-]))`
const joints: Record<Direction, RegExp> = {
  rtl: new RegExp(`(${notInHours}(?: [—·|←] |:? / |${hyphen}|[:،؛] ))`),
  ltr: new RegExp(`(${notInHours}(?: [—·|→] |:? / |${hyphen}|[:،؛,] ))`),
}
/** One whose other half stands in another value, as in `Cheese (5 ← 7)`. */
const halfBracket = /( ?\((?=[^()]*$)|(?<=^[^()]*)\)$)/

/** A value runs as its first letter does, without letters from the left. */
export const directionOf = (value: string): Direction => (startsInArabic.test(value) ? 'rtl' : 'ltr')

/** How one line, without breaks, is read on a page that runs so. */
export function readingLine(line: string, page: Direction): ReadingLine {
  const isMixed = hasArabic.test(line) || (page === 'rtl' && line.includes(' ← '))
  const cut = isMixed ? line.split(joints[page]) : [line]
  if (cut.length === 1) return { direction: directionOf(line), parts: cut }
  // On an English page an Arabic sentence would otherwise be read from its end.
  const fromRight = page === 'rtl' || !/\p{Script=Latin}| → /u.test(line)
  return {
    direction: fromRight ? 'rtl' : 'ltr',
    parts: cut.flatMap((part, place) => (place % 2 ? part : part.split(halfBracket))),
  }
}

const isolates: Record<Direction, string> = { ltr: '\u2066', rtl: '\u2067' }
const isolateEnd = '\u2069'

/** The same with invisible marks, for paper and for what holds no elements, as a `title`. Nothing keeps or sends such a text. */
export const inReadingOrder = (text: string, page: Direction = 'rtl'): string =>
  text
    .replace(directionMarks, '')
    .split('\n')
    .map((line) => markedLine(line, page))
    .join('\n')

function markedLine(line: string, page: Direction): string {
  const { direction, parts } = readingLine(line, page)
  if (parts.length === 1) return isolated(line, direction, page)
  const marked = parts
    .map((part, place) => isolated(part, place % 2 ? direction : directionOf(part), direction))
    .join('')
  return direction === page ? marked : isolates[direction] + marked + isolateEnd
}

/** What would not keep its place on a page that runs so. */
const unsteady: Record<Direction, RegExp> = {
  rtl: new RegExp(String.raw`(?!${arabicLetter})\p{L}|\p{N}`, 'u'),
  ltr: /\p{Script=Arabic}|؛/u,
}

function isolated(value: string, direction: Direction, page: Direction): string {
  if (!unsteady[page].test(value)) return value
  return isolates[direction] + (hasArabic.test(value) ? withFigures(value) : value) + isolateEnd
}

const number = String.raw`[\d\p{No}](?:[\d\p{No}.,]*[\d\p{No}])?`
const sign = String.raw`(?:(?<!\S)[+−] ?|(?<![^\s(])[+-])`
const currency = String.raw`(?:[\u20C1$]|${arabicLetter}\.${arabicLetter}(?!\p{L}))`
const dayWithTime = String.raw`\d+/\d+/\d+ \d{1,2}:\d\d`
const telephone = String.raw`\(?\d+\)?(?:[ -]\d{2,})+(?<=(?:\d[ ()-]*){7})`
const span = String.raw`${clock} - ${clock}|\d[\d.,:/]*(?:[-–—]| – )\d[\d.,:/]*`
const percentage = `${number} ?[%٪]`
const withUnit = String.raw`${number} ?(?:(?:° ?)?\p{Script=Latin}+|°)`
/** `1 1/2` as well. */
const length = String.raw`(?:\d+[ -](?=\d+/|\p{No}))?(?:\d+/\d+|${number})`

const figures = new RegExp(
  String.raw`(?<![\p{Script=Latin}\d\p{No}.,:/-])(?:` +
    `(?<amount>${sign}?${number} ?${currency})|` +
    `(?<inches>(?<!["”″])${length}["”″])|` +
    `${sign}?(?:${dayWithTime}|${telephone}|${span}|${percentage}|${withUnit})|${sign}${number}` +
    `)(?=(?<next> ${number} ?${arabicLetter})|)`,
  'gu',
)

/** Among Arabic words a figure of several parts runs from the left; the number behind it belongs to the word that follows. */
const withFigures = (value: string): string =>
  value.replace(figures, (found, amount?: string, inches?: string, next?: string) =>
    amount
      ? isolates.ltr + amount + isolateEnd
      : `\u200E${unbroken(found)}${inches ? '\u200E' : ''}${next ? '\u200F' : ''}`,
  )

/** Lines that a marked text was broken into: each runs as the whole does, whatever it begins with. */
export function brokenOff(lines: readonly string[]): string[] {
  let before = ''
  return lines.map((line) => {
    before = stillOpen(before) + line
    return before
  })
}

/** The isolates that a text leaves open, and a mark that runs as its last letter in them does. */
function stillOpen(text: string): string {
  const rest = text.replace(/[\u2066\u2067][^\u2066\u2067\u2069]*\u2069/g, '')
  if (rest !== text) return stillOpen(rest)
  const [letter] = /[\p{L}\u200E\u200F](?=[^\p{L}\u200E\u200F\u2066\u2067]*$)/u.exec(text) ?? []
  const open = text.replace(/[^\u2066\u2067]/g, '')
  if (!letter) return open
  return open + (letter === '\u200F' || hasArabic.test(letter) ? '\u200F' : '\u200E')
}

/** Hours would lose their order at the end of a line. */
const unbroken = (figure: string): string =>
  figure.includes(' - ') ? figure.replaceAll(' ', '\u00A0') : figure
