/*
 * Runs a real server on a temporary data folder and kills its database four times while six tills
 * sell at once, in two of the rounds together with the server. The tills write into one shared
 * list of postings, which remembers for each sale whether an answer came. After each kill the list
 * is compared with the stored sales, and stock, invoices and books are checked against the number
 * of sales that were kept. At the end the unanswered sales are posted again, and the server has to
 * complete the invoices. The shop is opened once and used through every restart, so the server
 * must come back on the same port.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, expect, it } from 'vitest'
import { openDatabase } from '#server/database/connection.ts'
import { zatcaService } from '#src/domain/einvoice/zatca-service.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { connectToAuthority } from '#tests/harness/e-invoicing.ts'
import { type ChainedInvoice, faultsInChain } from '#tests/harness/read-invoice.ts'
import { type RunningServer, runServer, visitDatabase } from '#tests/harness/server.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

/**
 * The stock must outlast all rounds. Since a sale takes one piece, the expected stock is this
 * number less the sales kept: after 25 of them, 99,975.
 */
const opening = 100_000
const folder = mkdtempSync(join(tmpdir(), 'vantu-crash-'))
/**
 * Replaced at each restart, so the clean-up ends whichever server runs last. It stays undefined if
 * the first start fails.
 */
let server: RunningServer

afterAll(async () => {
  // The server ends first because it still works in the folder that is then removed.
  await server?.end('SIGTERM')
  rmSync(folder, { recursive: true, force: true })
})

it('loses no sale that was answered and shows none half-done, whatever is killed', async () => {
  const settings: Record<string, string> = { DATA_FOLDER: folder }
  server = await runServer(settings)
  // Later starts get the port of the first one, as the shop's clients were made for that origin.
  settings.PORT = new URL(server.origin).port
  const shop = await openShop(server)
  const product = await newProduct(shop, { stock_qty: opening })
  // Grows over all rounds and is not emptied between them, which makes the final count the number
  // of all sales ever tried.
  const sales: Posting[] = []
  const answered = () => sales.filter((posting) => posting.answered)

  // The thresholds are running totals. If 13 sales were answered in the first round, the second
  // needs 12 more to reach 25 before it kills.
  const kills = [
    { enough: 10, withServer: true },
    { enough: 25, withServer: false },
    { enough: 45, withServer: true },
    { enough: 60, withServer: false },
  ]
  for (const { enough, withServer } of kills) {
    // Not awaited here, so that the kill falls while postings are under way.
    const tills = Promise.all(Array.from({ length: 6 }, () => sellUntilItBreaks(shop, product, sales)))
    while (answered().length < enough) await sleep(1)
    // SIGKILL can't be caught, so the database gets no chance to finish or tidy up. Its process id
    // is looked up in each round because a restarted database has a new one.
    process.kill(databaseProcess(), 'SIGKILL')
    if (withServer) await server.end('SIGKILL')
    // A till stops at its first failure. Only when all six have stopped is the number of stored
    // sales steady enough to compare.
    await tills
    // A killed server is started anew with the same folder and port. One that was left running is
    // asked until its configuration page answers well again.
    if (withServer) server = await runServer(settings)
    // The server has outlived its database and starts it again by itself.
    else while (!(await fetch(`${server.origin}/config.json`)).ok) await sleep(10)
    const rows = (await shop.owner.select('sales', { select: 'id' })) as { id: string }[]
    const kept = new Set(rows.map(({ id }) => id))
    // Checked in one direction only: a sale may have been stored just before its answer was lost.
    // With 12 answered, 13 kept is fine and 11 is not. The id can be compared because it is in the
    // sale before it is sent.
    expect(answered().filter(({ sale }) => !kept.has(sale.p_sale.id))).toEqual([])
    await expectWhole(shop, product, kept.size)
  }

  // The tills send again what they had no answer to, and nothing is sold twice.
  for (const posting of sales) if (!posting.answered) await sell(shop.owner, posting.sale)
  // Some of the sales sent again were already stored. Had their ids not been recognised, there
  // would be more traces than postings and less stock than expected.
  await expectWhole(shop, product, sales.length)
  // Nobody asks for the invoices that were lost with the tills: the server makes them by itself.
  await expect.poll(async () => (await invoicesOf(shop)).length, { timeout: 60_000 }).toBe(sales.length)
  expect(faultsInChain(await invoicesOf(shop))).toEqual([])
}, 180_000)

/**
 * Sorted by icv, so that the chain is read in the order in which its invoices follow one another.
 */
const invoicesOf = (shop: TestStore) =>
  shop.owner.select('zatca_invoices', { order: 'icv.asc' }) as Promise<ChainedInvoice[]>

interface Posting {
  sale: ReturnType<typeof saleOf>
  /**
   * Turns true once the sale itself is answered, whatever becomes of its invoice afterwards.
   */
  answered: boolean
}

async function openShop({ origin }: RunningServer): Promise<TestStore> {
  const visit = await visitDatabase(folder)
  // Set before the harness makes the store, which has to be created on this server and in this
  // database.
  process.env.TEST_SERVER = JSON.stringify({ origin, databaseUrl: visit.url })
  const shop = await newStore({ type: 'grocery' })
  await connectToAuthority(shop)
  // Closes the harness's connection before the visit that provided its address ends. Later checks
  // of the books must therefore open their own.
  await database().close()
  await visit.stop()
  return shop
}

async function sellUntilItBreaks(shop: TestStore, product: TestProduct, sales: Posting[]): Promise<void> {
  // Left only by the return below or by a failed expectation.
  for (;;) {
    const posting = { sale: saleOf([{ product, quantity: 1 }]), answered: false }
    // Listed before it is sent: a sale whose answer gets lost must still be known, to be sent
    // again under the same id.
    sales.push(posting)
    try {
      const { id } = await sell(shop.owner, posting.sale)
      // Marked before signing, so a kill during signing still leaves a sale that must not be lost.
      posting.answered = true
      await zatcaService.sign(shop.owner, 'sale', id)
    } catch (error) {
      // No answer, or the server's word that its database is gone: such a sale is sent again later.
      expect((error as { status: number | null }).status ?? 503).toBe(503)
      // An error without a status counts as 503. Any other status fails the test, since a kill
      // must not look like a refusal of the sale.
      return
    }
  }
}

/** Every sale took its piece from the shelf and stands in all books, or left no trace at all. */
async function expectWhole(shop: TestStore, product: TestProduct, count: number): Promise<void> {
  const [row] = await shop.owner.select('products', { filters: { id: `eq.${product.id}` } })
  expect(row).toMatchObject({ stock_qty: opening - count })
  // Tells nothing about how many invoices there are: a sale may still lack its own here, but those
  // that exist must form an unbroken chain.
  expect(faultsInChain(await invoicesOf(shop))).toEqual([])
  const visit = await visitDatabase(folder)
  // Handed to faultsInBooks in place of its default, the harness's connection, which openShop has
  // closed.
  const books = openDatabase(visit.url, 1)
  // A sale here has one line, one tender and one journal entry. If one of 25 sales had lost its
  // tender, this would give 25, 24 and 25.
  const traces = await books.platform(
    (db) => db.row`
      select (select count(*) from store.sale_items where tenant_id = ${shop.id}) as lines,
             (select count(*) from store.tenders where tenant_id = ${shop.id}) as tenders,
             (select count(*) from store.journal_entries where tenant_id = ${shop.id} and source_type = 'sale') as entries`,
  )
  expect(traces).toEqual({ lines: count, tenders: count, entries: count })
  expect(await faultsInBooks(shop.id, books)).toEqual([])
  await books.close()
  await visit.stop()
}

/**
 * PostgreSQL writes the id of its main process on the first line of this file. It is read at every
 * call, never remembered.
 */
const databaseProcess = () =>
  Number(readFileSync(join(folder, 'postgres/postmaster.pid'), 'utf8').split('\n')[0])
