/*
 * Measures two small tasks of a quiet shop, first alone and then while another shop is asked for a
 * lot without a pause, and reports the ratio. The load comes from a worker thread, so that
 * handling its answers does not hold up the event loop on which the times are taken. Each burden
 * is ended before the next one starts.
 */
import { Worker } from 'node:worker_threads'
import { fillCatalogue } from '#tests/harness/full-catalogue.ts'
import { median } from '#tests/harness/median.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

const products = 3000

interface Burden {
  name: string
  path: string
  method: string
  /** So many ask at once, and again as soon as they have their answer. */
  width: number
}

const burdens: Burden[] = [
  { name: '30 long lists', path: '/rest/v1/products?select=*', method: 'GET', width: 30 },
  { name: '20 tills fetching', path: '/rest/v1/rpc/pos_offline_snapshot', method: 'POST', width: 20 },
]

/** What a shop notices of another one that asks for a lot at once. */
export async function bench() {
  const heavy = await newStore({ type: 'grocery' })
  await fillCatalogue(heavy, products)
  const quiet = await newStore({ type: 'grocery' })
  const product = await newProduct(quiet, { stock_qty: 1_000_000 })
  const works: [string, () => Promise<unknown>][] = [
    ['a short list', () => quiet.owner.select('products', { limit: 25 })],
    ['a sale', () => sell(quiet.owner, saleOf([{ product, quantity: 1 }]))],
  ]
  const rows = []
  for (const [name, work] of works) {
    // The result is thrown away: these runs only warm up connections and caches, so that the time
    // alone is not taken cold and the ratio flattered.
    await median(50, work)
    const alone = await median(40, work)
    for (const burden of burdens) {
      // Resolves only once the load is under way, so the 20 runs below never meet an idle server.
      const end = await burdenWith(heavy, burden)
      const beside = await median(20, work)
      await end()
      rows.push({
        name: `${name} beside another shop’s ${burden.name}`,
        value: `${(beside / alone).toFixed(1)} × (${beside.toFixed(1)} ms)`,
        aim: 'under 3 ×',
      })
    }
  }
  return rows
}

/**
 * Starts the load and answers the function that ends it. Worker data is copied, so the worker
 * keeps the headers of this moment for its whole life.
 */
async function burdenWith(shop: TestStore, { path, method, width }: Burden) {
  const url = shop.owner.cfg.apiUrl + path
  const worker = new Worker(askAgainAndAgain, {
    eval: true,
    workerData: { url, method, width, headers: shop.owner.headers() },
  })
  // The worker reports once, after as many answers as its width: with 30 at once, after the 30th.
  await new Promise((resolve) => worker.once('message', resolve))
  return () => worker.terminate()
}

/** In a thread of its own, which throws away what it hears: here the others' times are taken. */
const askAgainAndAgain = `
const { request } = require('node:http')
const { parentPort, workerData: { url, method, width, headers } } = require('node:worker_threads')
let answered = 0
const ask = () => request(url, { method, headers }, (answer) => {
  if (answer.statusCode !== 200) throw new Error('HTTP ' + answer.statusCode)
  answer.resume().once('end', () => {
    answered += 1
    if (answered === width) parentPort.postMessage('all of them have begun anew')
    ask()
  })
}).end()
for (let count = 0; count < width; count++) ask()
`
