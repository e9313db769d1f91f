/*
 * Measures in a real browser where letters land, and offers that to the tests as functions on
 * window. Texts go through the same helpers that paper and screens use, are laid out in the main
 * element, and are read back letter by letter with ranges. The functions share this one element,
 * so each has to finish with it before the next begins.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { getLanguage } from '#src/core/language/language.ts'
import { brokenOff, inReadingOrder } from '#src/core/reading-order.ts'
import { InOrder, Name } from '#src/ui/name.tsx'
import { printedText } from '#src/ui/report-print.ts'

/** Where the browser draws the letters of texts, as paper and screens show them; `?lang=en` turns both. */
const main = document.querySelector('main') as HTMLElement
const page = getLanguage() === 'en' ? 'ltr' : 'rtl'

type Place = { letter: string; x: number; y: number }

/**
 * These characters steer direction and are not drawn. Leaving them out keeps the positions in step
 * with the text that was passed in.
 */
const marks = /[\u200E\u200F\u2066-\u2069]/

/**
 * Goes through the text in its stored order, not as it looks, by UTF-16 units, which is also how
 * the tests cut their strings. Spaces are kept as entries.
 */
function lettersOf(element: Element): Place[] {
  const places: Place[] = []
  const range = document.createRange()
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  for (let text = texts.nextNode() as Text | null; text; text = texts.nextNode() as Text | null)
    for (const [at, letter] of text.data.split('').entries()) {
      if (marks.test(letter)) continue
      range.setStart(text, at)
      range.setEnd(text, at + 1)
      // If a letter has several boxes, the last one counts; without a box its place is 0.
      const { left = 0, right = 0, top = 0 } = [...range.getClientRects()].at(-1) ?? {}
      places.push({ letter, x: (left + right) / 2, y: Math.round(top) })
    }
  return places
}

/** The middle of each letter. */
function drawn(texts: readonly string[], on: 'paper' | 'screen'): number[][] {
  if (on === 'paper') main.innerHTML = texts.map((text) => `<div>${printedText(text, page)}</div>`).join('')
  const root = on === 'screen' ? createRoot(main) : null
  // Without flushSync React could render later, and the lines below would measure an empty
  // element. For paper there is no root and this does nothing.
  flushSync(() =>
    root?.render(
      texts.map((text, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: drawn once
        <div key={place}>
          <InOrder>{text}</InOrder>
        </div>
      )),
    ),
  )
  // One child for each text, in the same order, so the caller can match results by index.
  const places = [...main.children].map((line) => lettersOf(line).map(({ x }) => x))
  // Comes after measuring, since it empties main, and lets the next call create a root there
  // again.
  root?.unmount()
  return places
}

/** What somebody gets who copies it from the screen. */
function copied(text: string): string {
  const root = createRoot(main)
  flushSync(() => root.render(<Name joined>{text}</Name>))
  getSelection()?.selectAllChildren(main)
  // Has to be read before unmounting, which removes the selected nodes.
  const selected = String(getSelection())
  root.unmount()
  return selected
}

/** Lines that we, as for thermal printers, break off their text and that then read otherwise than where the browser does. */
function tornApart(texts: readonly string[], width: number): string[] {
  // Letters sorted by their place give the line as the eye meets it from left to right. Spaces at
  // the ends are trimmed, as they may hang on either side.
  const asRead = (places: readonly Place[]) =>
    [...places]
      .sort((a, b) => a.x - b.x)
      .map(({ letter }) => letter)
      .join('')
      .trim()
  return texts.flatMap((text) => {
    const ordered = inReadingOrder(text, page)
    main.style.cssText += `; width: ${width}px; white-space: pre-wrap`
    main.textContent = ordered
    // Letters of equal height form a line. The groups keep the order in which they first occur,
    // which is the order of the text.
    const lines = [...Map.groupBy(lettersOf(main), ({ y }) => y).values()]
    let rest = ordered
    const broken = lines.map((line) => {
      let end = 0
      // Recovers the stored text of a line, marks included: marks move end on but do not count as
      // letters. With three letters and a rest of mark, a, b, mark, c, d, the loop stops at 5 and
      // leaves d for the next line.
      for (let letters = 0; letters < line.length; end += 1) if (!marks.test(rest[end] ?? '')) letters += 1
      const own = rest.slice(0, end)
      rest = rest.slice(end)
      return own
    })
    // Browsers also break behind a hyphen.
    if (broken.slice(0, -1).some((line) => !line.endsWith(' '))) return []
    // Later declarations win over those added above. The line must now stay in one piece, with its
    // spaces, however wide it is.
    main.style.cssText += '; width: auto; white-space: pre'
    return brokenOff(broken).filter((line, place) => {
      main.textContent = line
      return asRead(lettersOf(main)) !== asRead(lines[place] ?? [])
    })
  })
}

/**
 * The tests call these through page.evaluate, so arguments and results have to be plain data that
 * can be passed between processes.
 */
const tools = { drawn, copied, tornApart }
declare global {
  interface Window {
    readingOrder: typeof tools
  }
}
window.readingOrder = tools
