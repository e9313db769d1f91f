/*
 * Checks that mixed Arabic and Latin text is drawn in the order in which it is meant to be read.
 * The page answers with the horizontal middle of each letter, and the helpers here decide from
 * those numbers whether words and values follow each other from the right or from the left. Values
 * are first tested alone and then in pseudo-random lines, so a failure in a line points to the
 * neighbours and not to the value. Further tests cover copying and lines broken off for narrow
 * paper.
 */
import { expect, type Page, test } from '@playwright/test'

/** What stands in brackets runs from the left, all else from the right. */
const values = [
  '[Adol 500mg]',
  '2 حبة',
  '3 مرات يومياً',
  '[2 tabs]',
  '[½ tab]',
  '[q8h × 7d]',
  '[Panadol Extra 500 mg (24 tabs)]',
  '[1 tab with food; never drive, and wait 6 hours. Keep cool]',
  'Cheesecake',
  '3 كنافة',
  '[055 765 4321]',
  '[+966 50 123 4567]',
  '[011 - 4657788]',
  '٠٥٥ ٧٦٥ ٤٣٢١',
  '22:00–06:00',
  '[2026/12/19 14:05]',
  '[2026/12/01 – 2026/12/19]',
  'INV-1042',
  'محمد',
  '[John Smith]',
  'د. ريم',
  '5',
  '7',
  '-5%',
  '[2,500.00 ⃁]',
  '[Samsung 27" 4K]',
  'لابتوب [Dell XPS 13]',
  'كيبل [HDMI 2] متر',
  'حليب 1.5 لتر',
  '(رز)',
  'شاشة ([Samsung 27" 4K])',
  '[iPhone15 128GB أزرق]',
]

/** On paper these keep their order among Arabic words as well. */
const figures = [
  'قميص 38-42',
  'خصم 15%',
  'حليب 2% 1 لتر',
  'رصيد -5',
  'رصيد [− 12.500 د.ك] فقط',
  '[12.500 د.ك]',
  'موعد [2026/12/19 14:05] غداً',
  'هاتف [055 765 4321]',
  'و[1.5 L] عصير',
  'بنادول 500mg 24 قرص',
  'شاشة [Samsung 27"] سوداء',
  'شاشة 27" سوداء',
  'لابتوب [13 Dell XPS] أسود',
  'الدوام [9:00 - 22:00] يومياً',
  'كل يوم [9:00 AM - 10:30 PM]',
  'ماسورة 1/2" نحاس',
  'ماسورة [1 1/2"] نحاس',
  'يُحفظ تحت 25°C دائماً',
  'تحت 25° فقط',
]

const joints = [' — ', ' · ', ' | ', ' / ', ' - ', ': ', '، ', '؛ ']
const arrows = { ar: ' ← ', en: ' → ' }
/**
 * The brackets are notation for the checks; the page gets the text without them, so lengths and
 * positions must be counted on this form.
 */
const joined = (notation: string) => notation.replace(/[[\]]/g, '')

/** From the left, or with -1 from the right. */
const follow = (groups: readonly number[][], way = 1) =>
  groups.every((group, place) => {
    // The first group has nothing before it: the maximum of no numbers is -Infinity, so it passes.
    // Going left, [[3, 4], [1, 2]] becomes -2 > -3 and holds.
    const before = groups[place - 1] ?? []
    return Math.min(...group.map((x) => way * x)) > Math.max(...before.map((x) => way * x))
  })

/**
 * Takes one number for each UTF-16 unit of the text without brackets, spaces included. Units,
 * which are bracketed stretches or single words outside brackets, must follow from the right;
 * words inside a unit from the left; and so must the letters of a word without Arabic script.
 * Letters of Arabic words are not checked one by one.
 */
function isRead(value: string, letters: readonly number[]): boolean {
  const units = [...value.matchAll(/\[([^\]]*)\]|[^\s[\]]+/g)].map(({ 0: found, 1: text = found, index }) => {
    // Brackets before the unit are not in the drawn text and must not shift the position. In 'شاشة
    // ([Samsung 27" 4K])' the Latin unit starts at 6, after the word, the space and the round
    // bracket.
    const start = joined(value.slice(0, index)).length
    return [...text.matchAll(/\S+/g)].map((word) => ({
      isArabic: /\p{Script=Arabic}/u.test(word[0]),
      letters: letters.slice(start + word.index, start + word.index + word[0].length),
    }))
  })
  return (
    follow(
      units.map((words) => words.flatMap((word) => word.letters)),
      -1,
    ) &&
    units.every((words) => follow(words.map((word) => word.letters))) &&
    units.flat().every((word) => word.isArabic || follow(word.letters.map((x) => [x])))
  )
}

const drawn = (page: Page, texts: string[], on: 'paper' | 'screen') =>
  page.evaluate(([given, where]) => window.readingOrder.drawn(given, where), [texts, on] as const)

/** The same numbers in each run. */
function dice(seed: number): (sides: number) => number {
  // A multiplicative generator: the product stays far below 2^53 and is therefore exact. The seed
  // must not be 0, or each result would be 0. Seed 2000 gives 96,542,000 first, which is 2 for
  // three sides.
  let state = seed
  return (sides) => {
    state = (state * 48_271) % 2_147_483_647
    return state % sides
  }
}

/** Values with what joins them between each two. */
function randomLines(count: number, among: readonly string[], language: 'ar' | 'en' = 'ar'): string[][] {
  // The count is the seed too, so changing it changes the lines and not just their number. A line
  // has 3, 5 or 7 parts, with values at even places and joints at odd ones. Lines without an
  // Arabic letter are dropped afterwards, so fewer than count may come back.
  const roll = dice(count)
  const any = (list: readonly string[]) => list[roll(list.length)] ?? ''
  return Array.from({ length: count }, () =>
    Array.from({ length: 3 + 2 * roll(3) }, (_, place) =>
      any(place % 2 ? [...joints, arrows[language]] : among),
    ),
  ).filter((parts) => /[ء-ي]/.test(parts.join('')))
}

for (const language of ['ar', 'en'] as const) {
  test(`values of a line keep their order and follow each other, in ${language}`, async ({ page }) => {
    await page.goto(`reading-order.html?lang=${language}`)
    for (const [on, among] of [
      ['paper', [...values, ...figures]],
      ['screen', values],
    ] as const) {
      const alone = await drawn(page, among.map(joined), on)
      // Comparing a list with an empty one makes a failure print the misread values themselves.
      expect(among.filter((value, place) => !isRead(value, alone[place] ?? []))).toEqual([])

      const lines = randomLines(2000, among, language)
      const texts = lines.map((parts) => joined(parts.join('')))
      const places = await drawn(page, texts, on)
      const misread = lines.filter((parts, line) => {
        // A copy, because splice eats it up: each part takes as many numbers as it has letters
        // without brackets. '[2 tabs]', ' — ' and 'محمد' take 6, 3 and 4.
        const letters = [...(places[line] ?? [])]
        const groups = parts.map((part) => letters.splice(0, joined(part).length))
        // An Arabic sentence is read from the right in English surroundings as well.
        const fromLeft = language === 'en' && /[A-Za-z→]/.test(parts.join(''))
        return (
          !follow(groups, fromLeft ? 1 : -1) ||
          parts.some((part, place) => place % 2 === 0 && !isRead(part, groups[place] ?? []))
        )
      })
      expect(misread.map((parts) => parts.join(''))).toEqual([])
    }
  })
}

test('copied text holds what was typed and nothing else', async ({ page }) => {
  await page.goto('reading-order.html')
  // Direction marks added for display must not end up in the clipboard, hence an exact comparison.
  const text = 'Adol 500mg: 2 حبة — 3 مرات يومياً، 055 765 4321'
  expect(await page.evaluate((given) => window.readingOrder.copied(given), text)).toBe(text)
})

test('a line that was broken off a longer one runs as that does', async ({ page }) => {
  await page.goto('reading-order.html')
  const texts = randomLines(500, [...values, ...figures]).map((parts) => joined(parts.join('')))
  // 150 is the width in pixels at which the browser breaks the texts; the answer lists the lines
  // that read differently once they stand alone.
  expect(await page.evaluate((given) => window.readingOrder.tornApart(given, 150), texts)).toEqual([])
})
