/*
 * Drives the built till in a real browser and measures from a key event to the frame that answers
 * it. The till is opened, then slowed down, and a first round of scans fills the cart. The
 * listeners set by `watch` note the times inside the page, and `seen` takes them out after each
 * round, so that rounds do not mix. The same listeners run on a bare page for comparison.
 */
import { type Browser, chromium, type Page } from '@playwright/test'
import { findChromium } from '#tests/harness/chromium.ts'
import { openGateway } from '#tests/harness/gateway.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { buildPage } from '../../scripts/page.ts'

const products = 20_000
const linesInCart = 100

/** On a cheap till with a full catalogue: how soon a scanned product and a typed letter are seen. */
export async function bench(): Promise<Array<{ name: string; value: string; aim?: string }>> {
  buildPage('tests/journeys/till')
  const store = await newStore({ type: 'grocery' })
  await fillCatalogue(store)
  const gateway = await openGateway()
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--disable-gpu'] })
  try {
    const address = `http://${store.slug}.localhost:${gateway.port}`
    const till = await openTill(browser, { ...store, address })
    await slowDown(till)
    for (let line = 0; line < linesInCart; line += 1) await scan(till, line)
    // Throws away the times taken while the cart was filling.
    await seen(till)
    // Half of the scans are of products that are in the cart already. By the end it has twice as many lines.
    for (let count = 0; count < 200; count += 1) {
      // Count 2 scans place 74, which is in the cart; count 3 scans place 103, which is new. Even
      // counts walk through the fifty even places twice.
      await scan(till, count % 2 === 0 ? (count * 37) % linesInCart : linesInCart + count)
    }
    const scans = await seen(till)
    for (let word = 0; word < 10; word += 1) {
      for (const letter of 'صنف رقم 12') {
        await till.keyboard.insertText(letter)
        await till.waitForTimeout(90)
      }
      await till.waitForTimeout(500)
      await till.keyboard.press('Escape')
      await till.waitForTimeout(90)
    }
    const letters = await seen(till)
    const bare = await bareList(browser)
    return [
      {
        name: 'Enter of a scanned code to its line, four times slowed down, 100 lines (99 of 100)',
        value: beside(scans.lines, bare.lines),
        aim: 'under 50 ms',
      },
      {
        name: 'a letter in the search box, four times slowed down, 20,000 products (99 of 100)',
        value: beside(letters.letters, bare.letters),
        aim: 'under 33 ms: the next frame',
      },
    ]
  } finally {
    await browser.close()
    await gateway.close()
  }
}

/**
 * Catalogue and scans share this, so a scanned code is found: place 42 gives 6290000000042.
 */
const codeOf = (place: number) => String(6_290_000_000_000 + place)

async function fillCatalogue({ owner }: TestStore): Promise<void> {
  // Forty inserts of 500 rows; `products` has to stay a multiple of 500, or the last one would go
  // past it.
  for (let start = 0; start < products; start += 500) {
    const rows = Array.from({ length: 500 }, (_, place) => ({
      name: `صنف رقم ${start + place}`,
      barcode: codeOf(start + place),
      sell_price: 1 + (place % 90),
      stock_qty: 10_000,
    }))
    await owner.insert('products', rows)
  }
}

async function openTill(browser: Browser, store: TestStore): Promise<Page> {
  const page = await (
    await browser.newContext({ locale: 'ar-SA', viewport: { width: 1024, height: 768 } })
  ).newPage()
  await page.goto(`${store.address}/${store.slug}pos/pos`)
  await signIn(page, store)
  await page.waitForFunction(() => window.till, undefined, { timeout: 120_000 })
  // The copy of the catalogue is on the device, and the list comes from it.
  await page.reload()
  await page.waitForFunction(() => window.till, undefined, { timeout: 120_000 })
  await page.getByText('صنف رقم 0', { exact: true }).waitFor()
  // Has to follow the reload, which would take the listeners and `window.seen` with it.
  await watch(page, 'main')
  return page
}

async function slowDown(page: Page): Promise<void> {
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
}

async function scan(page: Page, place: number): Promise<void> {
  await page.keyboard.insertText(codeOf(place))
  await page.keyboard.press('Enter')
  await page.waitForTimeout(60)
}

declare global {
  interface Window {
    /** Milliseconds from a key to the picture that shows what it did. */
    seen: { lines: number[]; letters: number[] }
  }
}

const watch = (page: Page, place: string) =>
  page.evaluate((selector) => {
    // This function runs in the page and sees nothing of this module, so the selector comes in as
    // an argument.
    window.seen = { lines: [], letters: [] }
    let entered = 0
    // A frame callback runs before the picture is painted. The message it posts is handled as a
    // later task, so the time taken there includes layout and paint.
    const note = (list: number[], start: number) =>
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => list.push(performance.now() - start)
        port2.postMessage(null)
      })
    const onKey = ({ key, timeStamp }: KeyboardEvent) => {
      // Event time stamps and `performance.now()` count from the same origin, so the difference
      // includes any wait before the handler ran.
      if (key === 'Enter') entered = timeStamp
    }
    // Capturing on the window comes ahead of handlers further down the page, so the start is known
    // before they change a line.
    window.addEventListener('keydown', onKey, true)
    window.addEventListener('beforeinput', (event) => note(window.seen.letters, event.timeStamp), true)
    new MutationObserver((changes) => {
      const isLine = changes.some(
        ({ target }) => (target as Element).closest?.('table') ?? target.parentElement,
      )
      if (!entered || !isLine) return
      note(window.seen.lines, entered)
      // One Enter gives one time: later changes find 0 and are passed over.
      entered = 0
    }).observe(document.querySelector(selector) as Element, {
      subtree: true,
      childList: true,
      characterData: true,
    })
  }, place)

type Times = { slowest: number; usual: number }

const beside = (till: Times, bare: Times) =>
  `${till.slowest} ms, half under ${till.usual}; a bare page ${bare.slowest} and ${bare.usual}`

/** Since the last look: all but one in a hundred, and the middle one. */
async function seen(page: Page): Promise<{ lines: Times; letters: Times }> {
  // Reading and emptying happen in one call, so no key falls between them.
  const times = await page.evaluate(() => {
    const noted = window.seen
    window.seen = { lines: [], letters: [] }
    return noted
  })
  const ranked = (list: number[]): Times => {
    list.sort((a, b) => a - b)
    // Nearest rank: of 200 times the 99 % one is at index 197, the third slowest. An empty list
    // has no such index and gives NaN.
    const at = (share: number) => Math.round(list[Math.ceil(list.length * share) - 1] ?? Number.NaN)
    return { slowest: at(0.99), usual: at(0.5) }
  }
  return { lines: ranked(times.lines), letters: ranked(times.letters) }
}

/** The same keys on a page that has nothing but a field and a list: what this machine takes anyway. */
async function bareList(browser: Browser) {
  const page = await browser.newPage()
  await page.setContent('<main><input autofocus><table></table></main>')
  await page.evaluate((count) => {
    const [input, table] = [document.querySelector('input'), document.querySelector('table')]
    const add = () => {
      if (table) table.insertRow().insertCell().textContent = input?.value ?? ''
      if (input) input.value = ''
    }
    // Starts with a hundred rows, as the till's cart does, before the Enter listener and `watch`
    // are in place.
    for (let line = 0; line < count; line += 1) add()
    input?.addEventListener('keydown', ({ key }) => key === 'Enter' && add())
    input?.focus()
  }, linesInCart)
  await watch(page, 'main')
  await slowDown(page)
  for (let place = 0; place < 100; place += 1) await scan(page, place)
  return seen(page)
}
