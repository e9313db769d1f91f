import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from '@playwright/test'
import { pause } from '#src/ui/scan-watch.ts'

/** Milliseconds from one key of a scanner to the next. */
const scannerPace = 5

/**
 * Types codes as a scanner does, which waits for nobody. The till tells it from fingers by its pace, so each key carries its
 * time: on a busy machine they would arrive like those of a slow hand. It ends when an Enter is a person's again: right
 * behind a code it would be the scanner's second one.
 */
export const scan = (page: Page, ...codes: string[]): Promise<void> => press(page, codes, (key) => ({ key }))

/** The same on a computer that writes Arabic: Windows makes its letters of the English keys that the scanner presses. */
export const scanInArabic = (page: Page, ...codes: string[]): Promise<void> => press(page, codes, arabicKey)

/** The same keys from fingers: `ahd500` writes شاي500. */
export const typeInArabic = (page: Page, keys: string): Promise<void> => press(page, [keys], arabicKey, 90)

function arabicKey(letter: string): Key {
  const text = arabicKeys[letter]
  if (!text) return { key: letter }
  // Chromium there names no key that writes two letters.
  const key = text.length > 1 ? 'Unidentified' : text
  const modifiers = /[A-Z]/.test(letter) ? shift : 0
  return { key, text, code: letter === '.' ? 'Period' : `Key${letter.toUpperCase()}`, modifiers }
}

const shift = 8
const arabicKeys: Partial<Record<string, string>> = Object.fromEntries(
  [
    ['qwertyuiop', 'ض ص ث ق ف غ ع ه خ ح'],
    ['asdfghjkl', 'ش س ي ب ل ا ت ن م'],
    ['zxcvbnm.', 'ئ ء ؤ ر لا ى ة ز'],
    ['QWERTYUIOP', '\u064E \u064B \u064F \u064C لإ إ ‘ ÷ × ؛'],
    ['ASDFGHJKL', '\u0650 \u064D ] [ لأ أ ـ ، /'],
    ['ZXCVBNM', '~ \u0652 } { لآ آ ’'],
  ].flatMap(([keys = '', texts = '']) => texts.split(' ').map((text, place) => [keys[place], text])),
)

type Key = { key: string; code?: string; text?: string; modifiers?: number }

async function press(
  page: Page,
  codes: string[],
  keyFor: (letter: string) => Key,
  pace = scannerPace,
): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  const began = Date.now()
  const keys = codes.flatMap((code) => [...[...code].map(keyFor), { key: 'Enter' }])
  await Promise.all(
    keys.flatMap((pressed, place) => {
      const timestamp = (began + place * pace) / 1_000
      const typed =
        pressed.key === 'Enter' ? { text: '\r', windowsVirtualKeyCode: 13 } : { text: pressed.key }
      return [
        devtools.send('Input.dispatchKeyEvent', { type: 'keyDown', timestamp, ...typed, ...pressed }),
        devtools.send('Input.dispatchKeyEvent', { type: 'keyUp', timestamp, key: pressed.key }),
      ]
    }),
  )
  await devtools.detach()
  await sleep(Math.max(0, began + keys.length * pace + pause - Date.now()))
}
