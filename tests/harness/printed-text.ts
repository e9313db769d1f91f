import type { Page } from '@playwright/test'

/** Keeps the text of what goes to the printer; answers how to read it. */
export async function printedText(page: Page): Promise<() => Promise<string>> {
  await page.addInitScript(() => {
    window.print = () => {
      Object.assign(window.top ?? window, { printed: document.body.textContent })
      window.dispatchEvent(new Event('afterprint'))
    }
  })
  return () => page.evaluate(() => String((window as { printed?: string }).printed))
}
