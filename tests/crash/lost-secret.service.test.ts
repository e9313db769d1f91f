/*
 * Follows a store through the loss of the secret that seals its data. First it signs a sale and
 * sets a supervisor's PIN, then it tries to start the server with a wrong, a missing and an empty
 * secret, all of which must be refused. Putting the right file back restores everything. After a
 * new secret is taken on purpose, the server starts again, but the store must be connected and the
 * PIN set anew. Server and direct database work take turns on one folder, so each must have ended
 * before the other begins.
 */
import { existsSync, mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import type { Database } from '#server/database/connection.ts'
import { readyDatabase } from '#server/database/ready.ts'
import { takeNewSecret } from '#server/identity/known-secret.ts'
import { ApiClient } from '#src/core/api-client.ts'
import { zatcaService } from '#src/domain/einvoice/zatca-service.ts'
import { connectToAuthority } from '#tests/harness/e-invoicing.ts'
import { type ChainedInvoice, faultsInChain } from '#tests/harness/read-invoice.ts'
import { type RunningServer, runServer, visitDatabase } from '#tests/harness/server.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

const folder = mkdtempSync(join(tmpdir(), 'vantu-secret-'))
let server: RunningServer

afterAll(async () => {
  await server?.end('SIGTERM')
  rmSync(folder, { recursive: true, force: true })
})

it('starts under no other secret; when the right one is lost, the pages ask for what it opened', async () => {
  const settings: Record<string, string> = { DATA_FOLDER: folder }
  server = await runServer(settings)
  // All later starts use this port, since the clients made further down copy the configuration of
  // the first owner.
  settings.PORT = new URL(server.origin).port
  const visit = await visitDatabase(folder)
  process.env.TEST_SERVER = JSON.stringify({ origin: server.origin, databaseUrl: visit.url })
  const shop = await newStore()
  const product = await newProduct(shop)
  await connectToAuthority(shop)
  // Takes the client as an argument because the sale after the loss is made by a newly signed-in
  // owner.
  const signSale = async (by: ApiClient) => {
    const { id } = await sell(by, saleOf([{ product, quantity: 1 }]))
    return zatcaService.sign(by, 'sale', id)
  }
  expect(await signSale(shop.owner)).toMatchObject({ status: 'reported' })
  // The id is needed twice: for the PIN set now and for setting it again under the new secret.
  const { id: p_user_id } = (await shop.owner.auth('/user', undefined, { method: 'GET' })) as { id: string }
  await shop.owner.rpc('set_supervisor_pin', { p_user_id, p_pin: '4711' })
  await database().close()
  await visit.stop()
  // The folder must be free before other servers are tried on it and before onDatabase opens it.
  await server.end('SIGTERM')

  const secret = join(folder, 'secret')
  // Gives the secret through the settings, while the right one still lies in the folder's file.
  const startWith = (SERVER_SECRET: string) => runServer({ ...settings, SERVER_SECRET })
  await expect(startWith('x'.repeat(40))).rejects.toThrow('is not the secret')

  // As the last release has left it, which wrote down no secret: what it sealed tells the right one.
  await onDatabase((own) => own.platform((db) => db.rows`delete from platform.server_secret`))
  // The written record of the secret is gone now, so this refusal has to come from the sealed data
  // itself.
  await expect(startWith('x'.repeat(40))).rejects.toThrow('is not the secret')
  // Renamed and not deleted, as the same file is put back below.
  renameSync(secret, `${secret}.kept`)
  await expect(runServer(settings)).rejects.toThrow('npm run store -- new-secret')
  // A freshly drawn secret would open nothing that is stored, and its file would hide that the
  // right one is missing.
  expect(existsSync(secret), 'none is drawn').toBe(false)
  renameSync(`${secret}.kept`, secret)
  server = await runServer(settings)
  // The refused starts must have changed nothing: with the right file back, the connection to the
  // authority is still there.
  expect((await zatcaService.statusSummary(await signIn(shop))).onboarded).toBe(true)
  await server.end('SIGTERM')

  // As a full disk leaves it.
  writeFileSync(secret, '')
  // An empty file must be refused like a missing one, not taken for a secret and not filled with a
  // new one.
  await expect(runServer(settings)).rejects.toThrow('npm run store -- new-secret')
  // The deliberate way out. The server may start after this, at the price of what the old secret
  // had sealed.
  await onDatabase((own) => takeNewSecret(own, folder))

  server = await runServer(settings)
  // Signs in again instead of using shop.owner, whose session dates from before the change of
  // secret.
  const owner = await signIn(shop)
  expect((await zatcaService.statusSummary(owner)).onboarded).toBe(false)
  const notices = await owner.select('merchant_notifications', { select: 'title' })
  // The owner is told exactly once; the title says that electronic invoicing has stopped.
  expect(notices).toEqual([{ title: 'توقفت الفوترة الإلكترونية' }])
  expect(await owner.rpc('has_supervisor_pin')).toBe(false)
  // Connecting and setting the PIN again must work with no other repair.
  await zatcaService.onboard(owner, '123456')
  await owner.rpc('set_supervisor_pin', { p_user_id, p_pin: '4711' })
  expect(await signSale(owner)).toMatchObject({ status: 'reported' })
  const invoices = (await owner.select('zatca_invoices', { order: 'icv.asc' })) as ChainedInvoice[]
  // One invoice from before the loss and one from after it. They must form a single chain, so the
  // new connection continues the old numbering and hashes.
  expect(invoices).toHaveLength(2)
  expect(faultsInChain(invoices)).toEqual([])
})

/** While no server runs. */
async function onDatabase(work: (own: Database) => Promise<unknown>): Promise<void> {
  // With no database address, the data folder alone says which database is meant.
  const place = { dataFolder: folder, databaseUrl: undefined }
  // If the database is lost during the work, the error is thrown on and not passed over.
  const { database: own, close } = await readyDatabase(place, {
    onLost(error) {
      throw error
    },
  })
  await work(own)
  // Closed before returning, because the next step usually starts a server on the same folder.
  await close()
}

/**
 * Makes a client of its own and leaves the store's owner client as it was.
 */
async function signIn({ slug, signIn: person, owner }: TestStore): Promise<ApiClient> {
  let token: string | null = null
  // The client is given a function and not the token, so the same client that signs in without one
  // carries it afterwards.
  const client = new ApiClient(owner.cfg, () => token)
  // The slug goes along with the person's credentials to say which store the sign-in is for.
  const answer = (await client.auth('/token?grant_type=password', { ...person, tenant_slug: slug })) as {
    access_token: string
  }
  token = answer.access_token
  return client
}
