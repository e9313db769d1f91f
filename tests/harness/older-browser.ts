/*
 * Deletes newer built-ins inside the page, so that code which leans on one without a fallback
 * fails here as it would there.
 */
import type { Page } from '@playwright/test'

/** Takes away what tablets with iOS 16 or Chrome 111 lack, before the page starts. */
export const asOnOlderTablets = (page: Page): Promise<unknown> =>
  page.addInitScript(() => {
    const lacking: [owner: object, names: string[]][] = [
      [globalThis, ['Iterator', 'navigation', 'scheduler']],
      [Object, ['groupBy']],
      [Map, ['groupBy']],
      [Promise, ['try', 'withResolvers']],
      [Array, ['fromAsync']],
      [URL, ['canParse', 'parse']],
      [AbortSignal, ['any']],
      [ArrayBuffer.prototype, ['transfer', 'transferToFixedLength']],
      [
        Set.prototype,
        ['union', 'intersection', 'difference', 'isSubsetOf', 'isSupersetOf', 'isDisjointFrom'],
      ],
      [Element.prototype, ['checkVisibility', 'moveBefore']],
      [HTMLElement.prototype, ['showPopover', 'hidePopover', 'togglePopover']],
      [Document.prototype, ['startViewTransition']],
    ]
    // A name that this browser lacks itself does no harm: `Reflect.deleteProperty` does not throw.
    for (const [owner, names] of lacking) for (const name of names) Reflect.deleteProperty(owner, name)
    // Two steps up from an array's iterator is the prototype that built-in iterators share, where
    // helpers like `map` live. Symbols are not among its names, so `for...of` keeps working.
    const iterator = Object.getPrototypeOf(Object.getPrototypeOf([].values()))
    for (const name of Object.getOwnPropertyNames(iterator)) Reflect.deleteProperty(iterator, name)
  })
