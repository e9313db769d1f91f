/*
 * Runs axe in the browser on each listed page in three combinations of language and window size,
 * and expects no violations.
 */
import { createRequire } from 'node:module'
import { expect, test } from '@playwright/test'
import type { AxeResults } from 'axe-core'

/**
 * The path of the script on disk, which is put into each page after it has loaded.
 */
const axe = createRequire(import.meta.url).resolve('axe-core/axe.min.js')

/**
 * Name, address and the selector that shows the content is there. Each address already has a
 * query, so the language can be appended with an ampersand.
 */
const pages = [
  ['the controls', 'index.html?x', 'main'],
  ['a list', 'lists.html?show=orders', 'tbody tr, li'],
  ['a dialog with a list', 'lists.html?show=dialog', '[role=dialog] tbody tr'],
  ['the shifts page', 'shifts.html?x', 'tbody tr, li'],
  ['the shifts page without a line', 'shifts.html?face=offline', '[data-testid=offline-banner]'],
] as const

for (const [name, address, ready] of pages) {
  for (const [language, width, height] of [
    ['ar', 1024, 768],
    ['en', 1440, 900],
    ['ar', 390, 844],
  ] as const) {
    test(`axe finds nothing on ${name}, ${language}, ${width} px wide`, async ({ page }) => {
      await page.setViewportSize({ width, height })
      await page.goto(`${address}&lang=${language}`)
      await page.locator(ready).first().waitFor()
      await page.addScriptTag({ path: axe })
      const { violations } = await page.evaluate(() =>
        (window as unknown as { axe: { run: () => Promise<AxeResults> } }).axe.run(),
      )
      // Up to three offending elements per rule go into the comparison, so a failure prints their
      // HTML.
      const found = violations.map(({ id, nodes }) => [id, ...nodes.slice(0, 3).map((node) => node.html)])
      expect(found).toEqual([])
    })
  }
}
