import type { Page } from '@playwright/test'

/**
 * Types codes as a scanner does: it waits for nobody, and its keys come five milliseconds apart. The till tells it from
 * fingers by that pace, so each key carries its time: on a busy machine they would arrive like those of a slow hand.
 */
export async function scan(page: Page, ...codes: string[]): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  const began = Date.now() / 1_000
  const keys = codes.flatMap((code) => [...code, 'Enter'])
  await Promise.all(
    keys.flatMap((key, place) => {
      const timestamp = began + place * 0.005
      const typed = key === 'Enter' ? { text: '\r', windowsVirtualKeyCode: 13 } : { text: key }
      return [
        devtools.send('Input.dispatchKeyEvent', { type: 'keyDown', key, timestamp, ...typed }),
        devtools.send('Input.dispatchKeyEvent', { type: 'keyUp', key, timestamp }),
      ]
    }),
  )
  await devtools.detach()
}
