/*
 * Drives createCodeEntry with fake timers and look-ups that stay open until the test answers them,
 * and checks the alternate readings of barcodes. The entry writes to the shared searchStore, so
 * the store is cleared before each test and read through box.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { useAppStore } from '#src/core/app-store.ts'
import type { Session } from '#src/core/session.ts'
import { keyRunOf } from '#src/ui/scan-watch.ts'
import { createCodeEntry, type ScanOutcome } from './code-entry.ts'
import { upcEanAlternates } from './scanned-codes.ts'
import { forgetSearch, searchStore } from './search-store.ts'

/** A till whose look-ups answer when the test says so. */
function slowTill(known: readonly string[] = []) {
  const begun: string[] = []
  const answers: ((outcome: ScanOutcome) => void)[] = []
  const entry = createCodeEntry({
    resolve: (code) =>
      new Promise((resolve) => {
        begun.push(code)
        answers.push(resolve)
      }),
    isKnown: async (code) => known.includes(code),
    focusInput: () => undefined,
  })
  return {
    entry,
    begun,
    async answer(outcome: ScanOutcome = 'done') {
      // Answers the oldest open look-up. Advancing by 0 ms then lets the promise callbacks run, so
      // the next code in the queue has begun by the time this returns.
      answers.shift()?.(outcome)
      await vi.advanceTimersByTimeAsync(0)
    },
  }
}

const box = () => searchStore.getState()

beforeEach(() => {
  vi.useFakeTimers()
  forgetSearch()
})

it('takes the next code while one is looked up, one after the other, and loses no key of it', async () => {
  const { entry, begun, answer } = slowTill()
  entry.submit('111')
  entry.submit('222')
  entry.type('33')
  await vi.advanceTimersByTimeAsync(0)
  // 222 is waiting, not begun, because look-ups run one at a time.
  expect(begun).toEqual(['111'])
  await answer()
  expect(begun).toEqual(['111', '222'])
  // The box held nothing when 222 was taken and now holds 33, so its 'keep' no longer applies and
  // the newer keys stay.
  await answer('keep')
  expect(box().text).toBe('33')
})

it('keeps a name with several matches in the box, and searches the catalogue for it', async () => {
  const { entry, answer } = slowTill()
  entry.type('حليب طازج')
  entry.submit('حليب طازج')
  // A name is not scannable, so submit leaves it in the box, where a code would have been cleared
  // at once.
  expect(box().text).toBe('حليب طازج')
  await vi.advanceTimersByTimeAsync(0)
  await answer('keep')
  expect(box()).toMatchObject({ text: 'حليب طازج', term: 'حليب طازج' })
  entry.submit('حليب طازج')
  await vi.advanceTimersByTimeAsync(0)
  await answer('done')
  expect(box()).toMatchObject({ text: '', term: '' })
})

it('sells a known code of six digits without Enter when the typing rests, and no other', async () => {
  // 12345 is known but has only five digits, and 654321 has six but is unknown. The Arabic digits
  // are cleaned to 123456, which meets both conditions.
  const { entry, begun } = slowTill(['123456', '12345'])
  for (const text of ['12345', '654321', '١٢٣٤٥٦']) {
    entry.type(text)
    await vi.advanceTimersByTimeAsync(299)
    expect(box().term).not.toBe(text)
    await vi.advanceTimersByTimeAsync(1)
  }
  expect(begun).toEqual(['123456'])
})

it.each([
  ['Tab', ['Tab']],
  ['nothing', []],
])(
  'sells what a scanner sends that ends with %s, also behind a code that nobody knew',
  async (_end, ends) => {
    const { entry, begun } = slowTill(['628100'])
    // The unknown 999999 stays in the box, so the second scan makes the text 999999628100. Its
    // keys come 8 ms apart after a gap of about four seconds.
    for (const [from, code] of [[1_000, '999999'] as const, [5_000, '628100'] as const]) {
      for (const [place, key] of [...code, ...ends].entries()) {
        // Feeds the key times to the scan watcher by hand, since no real key events occur here.
        // They are what tells the second code from the digits before it.
        keyRunOf({ key, timeStamp: from + place * 8 } as KeyboardEvent)
        if (key !== 'Tab') entry.type(box().text + key)
      }
      await vi.advanceTimersByTimeAsync(300)
    }
    expect(begun).toEqual(['628100'])
  },
)

it.each([
  ['628100000001', ['0628100000001']],
  ['0628100000001', ['628100000001']],
  ['6281000000017', []],
  ['62810000000A', []],
])('%s is also read as %j', (code, alternates) => {
  // Twelve digits gain a leading zero and thirteen that start with zero lose it. Another first
  // digit, or a letter, gives no alternate.
  expect(upcEanAlternates(code)).toEqual(alternates)
})

it('what waits for its turn when the next person signs in is not sold to their customer', async () => {
  const signIn = (id: string) => useAppStore.setState({ session: { user: { id } } as Session })
  const { entry, begun, answer } = slowTill()
  signIn('layla')
  entry.submit('111')
  entry.submit('222')
  await vi.advanceTimersByTimeAsync(0)
  signIn('omar')
  entry.submit('333')
  await answer()
  // 222 was submitted under layla, so when its turn comes under omar it ends as 'done' without a
  // look-up, and 333 follows.
  expect(begun).toEqual(['111', '333'])
  useAppStore.setState({ session: null })
})
