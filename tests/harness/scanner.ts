import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from '@playwright/test'
import { pause } from '#src/ui/scan-watch.ts'

/** Milliseconds from one key of a scanner to the next. */
const pace = 5

/**
 * Types codes as a scanner does, which waits for nobody. The till tells it from fingers by its pace, so each key carries its
 * time: on a busy machine they would arrive like those of a slow hand. It ends when an Enter is a person's again: right
 * behind a code it would be the scanner's second one.
 */
export async function scan(page: Page, ...codes: string[]): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  const began = Date.now()
  const keys = codes.flatMap((code) => [...code, 'Enter'])
  await Promise.all(
    keys.flatMap((key, place) => {
      const timestamp = (began + place * pace) / 1_000
      const typed = key === 'Enter' ? { text: '\r', windowsVirtualKeyCode: 13 } : { text: key }
      return [
        devtools.send('Input.dispatchKeyEvent', { type: 'keyDown', key, timestamp, ...typed }),
        devtools.send('Input.dispatchKeyEvent', { type: 'keyUp', key, timestamp }),
      ]
    }),
  )
  await devtools.detach()
  await sleep(Math.max(0, began + keys.length * pace + pause - Date.now()))
}
