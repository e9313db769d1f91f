/*
 * Asks a server to end with SIGTERM while six tills are selling, then starts it again on the same
 * folder and compares its sales with the answers the tills received. The tills note the id of
 * every answered sale in one shared list and stop at their first failure. The two sets must be
 * equal: an orderly end may neither lose an answered sale nor store one without answering it.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, expect, it } from 'vitest'
import { type RunningServer, runServer, visitDatabase } from '#tests/harness/server.ts'
import { database, newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

const folder = mkdtempSync(join(tmpdir(), 'vantu-ending-'))
/**
 * Holds the server that was started last, which is the one the clean-up ends.
 */
let server: RunningServer

afterAll(async () => {
  await server?.end('SIGTERM')
  rmSync(folder, { recursive: true, force: true })
})

it('answers every sale that it posts before it ends', async () => {
  const settings: Record<string, string> = { DATA_FOLDER: folder }
  server = await runServer(settings)
  // The second start must listen where the first did, because the shop's client keeps its origin.
  settings.PORT = new URL(server.origin).port
  const visit = await visitDatabase(folder)
  process.env.TEST_SERVER = JSON.stringify({ origin: server.origin, databaseUrl: visit.url })
  const shop = await newStore()
  // The harness's own connection is closed before the visit ends, and so long before the server is
  // told to stop.
  await database().close()
  await visit.stop()
  const product = await newProduct(shop, { stock_qty: 100_000 })

  const answered: string[] = []
  // Each goes on for as long as it is answered.
  const till = async (): Promise<void> => {
    // A failed sale becomes null instead of a rejection, so a till just stops and Promise.all
    // still waits for the others.
    const id = await sell(shop.owner, saleOf([{ product, quantity: 1 }])).then(
      (sale) => sale.id,
      () => null,
    )
    if (id === null) return
    answered.push(id)
    // Calls itself for the next sale, so one till has no more than one sale under way.
    await till()
  }
  const tills = Promise.all(Array.from({ length: 6 }, till))
  // Twelve answers show that selling is in full swing. The tills aren't paused, so sales are under
  // way when the signal comes.
  while (answered.length < 12) await sleep(1)
  await server.end('SIGTERM')
  // An answer may arrive while the server is ending. The list is complete only when all tills have
  // stopped.
  await tills
  server = await runServer(settings)
  const rows = (await shop.owner.select('sales', { select: 'id' })) as { id: string }[]
  // Both sides are sorted because answers may come in another order than rows. With 14 answers, 15
  // stored sales fail the test just as 13 do.
  expect(rows.map(({ id }) => id).sort()).toEqual(answered.sort())
})
