/*
 * Compares two pairs of runs on one shop with 50,000 products: the active ones through the server
 * against a like query sent straight to the database, and a tiny table request against an
 * `OPTIONS` request. Products and statistics come first, then `medians` times each pair, and
 * `ratio` divides one middle time by the other. Both ways hand over pieces of text, so neither run
 * parses the JSON here.
 */
import { Agent, request } from 'node:http'
import pg from 'pg'
import { connectionSettings } from '#server/database/connection.ts'
import { catalogueOf } from '#server/tables/catalogue.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { testServer } from '#tests/harness/run.ts'
import { database, newStore } from '#tests/harness/store.ts'

const productCount = 50_000

/** What the way through the server costs, against the database alone and against a route that does nothing. */
export async function bench() {
  const store = await newStore()
  await database().platform(async (db) => {
    await db.value`select set_config('vantu.store', ${store.id}, true)`
    const category = await db.value<string>`insert into categories (name) values ('قسم') returning id`
    await db.rows`
      insert into products (name, barcode, category_id, sell_price, cost_price, attrs)
      select 'منتج رقم ' || n, '628' || n, ${category}::uuid, n % 100 + 0.5, n % 80, '{"brand": "علامة"}'
        from generate_series(1, ${productCount}::int) n`
  })
  const client = new pg.Client(connectionSettings(testServer().databaseUrl))
  await client.connect()
  await client.query('analyze store.products')
  const products = (await catalogueOf(database())).get('products')
  // The columns come from the server's own catalogue, less `tenant_id`, so a column added there
  // enters the direct query by itself.
  const columns = [...(products?.columns.keys() ?? [])].filter((name) => name !== 'tenant_id').join(', ')
  try {
    const [straight, served] = await medians(9, [
      () => productsFromDatabase(client, store.id, columns),
      () => read(store.owner, 'products?is_active=is.true&order=name.asc'),
    ])
    const [nothing, smallest] = await medians(600, [
      () => read(store.owner, 'settings', 'OPTIONS'),
      () => read(store.owner, 'settings?select=value&key=eq.tax_rate'),
    ])
    return [
      {
        name: '50,000 products over HTTP, against the database alone',
        value: ratio(served, straight),
        aim: 'at most 1.25×',
      },
      { name: 'the smallest table request, against an empty route', value: ratio(smallest, nothing) },
    ]
  } finally {
    await client.end()
  }
}

/** Reads a whole answer as text, in the pieces in which it comes: putting 40 MB together takes longer than either way. */
const read = (api: ApiClient, path: string, method = 'GET') =>
  new Promise<string[]>((resolve, reject) => {
    const options = { method, agent, headers: api.headers() }
    const sent = request(`${api.cfg.restUrl}/${path}`, options, (reply) => {
      const pieces: string[] = []
      // Keeps an Arabic letter whole when its bytes fall into two pieces.
      reply.setEncoding('utf8')
      reply.on('data', (piece: string) => pieces.push(piece))
      reply.on('end', () => resolve(pieces))
      reply.on('error', reject)
    })
    // Failures before the reply come here; those during it reach the handler above.
    sent.on('error', reject)
    sent.end()
  })

/**
 * Keeps connections open between requests, so that the small ones don't each pay for a new
 * connection.
 */
const agent = new Agent({ keepAlive: true })

/** The same rows as JSON text, read by a program that has the database for itself. */
async function productsFromDatabase(
  client: pg.Client,
  storeId: string,
  columns: string,
): Promise<string[][]> {
  // Role and shop setting last until the commit, so both are set anew in each round, inside the
  // transaction that reads.
  await client.query('begin; set local role vantu_tables')
  await client.query(`select set_config('vantu.store', $1, true)`, [storeId])
  // The database makes the JSON text, and each row arrives as an array of one string.
  const { rows } = await client.query<string[]>({
    rowMode: 'array',
    text: `select row_to_json(r)::text from (select ${columns} from products where is_active order by name) r`,
  })
  await client.query('commit')
  return rows
}

/** The runs take turns, so that a busy machine slows them alike. Milliseconds. */
async function medians(rounds: number, runs: Array<() => Promise<unknown>>): Promise<number[]> {
  const times: number[][] = runs.map(() => [])
  for (let round = 0; round < rounds; round++) {
    for (const [index, run] of runs.entries()) {
      const began = performance.now()
      await run()
      times[index]?.push(performance.now() - began)
    }
  }
  // Results stand in the order of `runs`. Of nine times the fifth is taken, of 600 the 301st.
  return times.map((taken) => taken.sort((a, b) => a - b)[Math.floor(taken.length / 2)] ?? 0)
}

const ratio = (measured = 0, baseline = 1) => `${(measured / baseline).toFixed(2)}×`
