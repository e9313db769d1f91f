import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { runServer, visitDatabase } from '#tests/harness/server.ts'
import { database, newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

/** One address for a database that moves. */
async function movingAddress() {
  const open = new Set<Socket>()
  let port = 0
  const server = createServer((till) => {
    const there = connect(port, '127.0.0.1')
    for (const socket of [till, there]) {
      open.add(socket)
      socket.on('error', () => undefined).on('close', () => open.delete(socket))
    }
    till.pipe(there).pipe(till)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    port: String((server.address() as AddressInfo).port),
    leadTo(url: string) {
      port = Number(new URL(url).port)
      for (const socket of open) socket.destroy()
    },
    close: () => server.close(),
  }
}

it('a standby that answers is an outage, until it takes over', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantu-standby-'))
  const files = join(folder, 'postgres')
  const address = await movingAddress()
  let running = await visitDatabase(folder)
  address.leadTo(running.url)
  const databaseUrl = Object.assign(new URL(running.url), { port: address.port }).href
  const server = await runServer({
    DATA_FOLDER: join(folder, 'server'),
    DATABASE_URL: databaseUrl,
    SERVER_SECRET: 'a secret of the tests, long enough to do',
  })
  process.env.TEST_SERVER = JSON.stringify({ origin: server.origin, databaseUrl })
  try {
    const shop = await newStore()
    const product = await newProduct(shop, { stock_qty: 10 })
    const sales = Array.from({ length: 3 }, () => saleOf([{ product, quantity: 1 }]))
    await sell(shop.owner, sales[0] as (typeof sales)[0])

    await running.stop()
    writeFileSync(join(files, 'standby.signal'), '')
    running = await visitDatabase(folder)
    address.leadTo(running.url)
    // To a till that is the same as no line.
    const away = { code: 'network' }
    for (const sale of sales.slice(1)) await expect(sell(shop.owner, sale)).rejects.toMatchObject(away)
    await expect(shop.owner.select('products')).rejects.toMatchObject(away)
    // By this devices learn whether they are online.
    expect((await fetch(`${server.origin}/config.json`)).status).toBe(503)

    writeFileSync(join(files, 'promote'), '')
    process.kill(Number(readFileSync(join(files, 'postmaster.pid'), 'utf8').split('\n')[0]), 'SIGUSR1')
    while (existsSync(join(files, 'standby.signal'))) await sleep(50)
    while (!(await fetch(`${server.origin}/config.json`)).ok) await sleep(50)
    for (const sale of sales) await sell(shop.owner, sale)
    expect(await shop.owner.select('sales', { select: 'id' })).toHaveLength(3)
  } finally {
    await database().close()
    await server.end('SIGTERM')
    await running.stop()
    address.close()
    rmSync(folder, { recursive: true, force: true })
  }
})
