/*
 * In an Arabic line a number takes the place that Arabic gives it: `2 tabs` would read `tabs 2`, and `Dell XPS 13` loses its
 * 13 as soon as the number is set apart.
 */

const letter = String.raw`\p{Script=Latin}`
/** Also the ½ of a dose. */
const digit = String.raw`\d\p{No}`
/** Dates, times, numbers of documents, long codes, and amounts with their currency: they are no part of a phrase. */
const ownPiece = String.raw`\d{4}[/-]\d\d[/-]\d\d|\d{1,2}:\d\d|[A-Z]{1,6}-\d{4,}|\d{7,}|\d[\d.,]*\s?(?:[\u20C1$]|\p{L}\.\p{L}(?!\p{L}))`
const word = String.raw`(?!(?:${ownPiece})(?![${letter}\d]))[${letter}${digit}](?:[${letter}${digit}]|[.,'’/+&*×-](?=[${letter}${digit}]))*["%]?`
const gap = String.raw`[,;.!?]?\s+(?:[—–+&*×/-]\s+)?`
const words = `${word}(?:${gap}${word})*`
const phrase = new RegExp(String.raw`(?<![${letter}\d.,:/-])${word}(?:${gap}(?:${word}|\(${words}\)))+`, 'gu')
const englishWord = new RegExp(String.raw`(?<![${letter}\d])${letter}+(?![${letter}\d])|\p{Ll}{2}`, 'u')

const hasDigit = new RegExp(`[${digit}]`, 'u')

/** Marks English words with the numbers among and beside them, so that they are read from left to right as one piece. */
export const markEnglishPhrases = (text: string): string =>
  text.replace(phrase, (found) =>
    hasDigit.test(found) && englishWord.test(found) ? `\u2066${found}\u2069` : found,
  )
