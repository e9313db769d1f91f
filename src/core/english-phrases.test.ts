/*
 * Runs `markEnglishPhrases` on samples whose expected marks are written as square brackets. The
 * brackets are removed to make the input and put back in place of the marks to compare; a sample
 * without brackets must come back unchanged.
 */
import { expect, it } from 'vitest'
import { markEnglishPhrases } from './english-phrases.ts'

it.each([
  ['[2 tabs — 3 times daily]'],
  ['[½ tab — q8h × 7d]'],
  ['لابتوب [Dell XPS 13]'],
  ['[1 tab with food; never drive, and wait 6 hours. Keep cool]'],
  ['لابتوب [13 Dell XPS] أسود'],
  ['بنادول [Panadol Extra 500 mg (24 tabs)]: [2 tabs] — ثلاث مرات'],
  ['[5 kg] (رز) و[1.5 L]'],
  ['شاشة ([Samsung 27" 4K])'],
  ['[iPhone15 128GB] أزرق'],
  // Each of these keeps its own place.
  ['فاتورة INV-1042'],
  ['[Dell XPS 13] INV-1042 2026/03/05 14:05'],
  ['[Dell XPS 13] 2,500.00 ⃁'],
  ['Al Noor — 2026/12/01 – 2026/12/19'],
  ['John Smith — 0551234567'],
  ['قميص - 42'],
  ['5 قطع'],
  ['Dell'],
])('%s', (marked) => {
  // U+2066 opens a left-to-right isolate and U+2069 closes it.
  const [opened, closed] = ['\u2066', '\u2069']
  const text = marked.replace(/[[\]]/g, '')
  expect(markEnglishPhrases(text).replaceAll(opened, '[').replaceAll(closed, ']')).toBe(marked)
})
