import { verify } from 'node:crypto'
import { type Context, Hono } from 'hono'
import { z } from 'zod'
import type { Caller } from '../caller.ts'
import { clientAddress } from '../http/address.ts'
import { callProcedure } from '../procedure.ts'
import { loadProcedures } from '../procedures/registry.ts'
import { forbidden, Refusal } from '../refusal.ts'
import { parseTableRequest } from '../tables/request.ts'
import { insertRows } from '../tables/write.ts'
import { readKey } from './biometric-keys.ts'
import { memberOf } from './members.ts'
import { callerFor, signedIn } from './sessions.ts'
import { callerOf, type Identity, readBody } from './visit.ts'

const keyBody = z.object({ id: z.guid(), public_key: z.string().max(500) })

const signedBody = z.object({
  key_id: z.guid(),
  /** As large as a sale may be. */
  document: z.string().max(900_000),
  signature: z.string().max(200),
  /** The provisional number of a sale, which the device gives after the press. */
  offline_ref: z.string().max(60).nullish(),
})

/** All that a till makes without a connection, and the sales of a cashier who has gone. */
const signedDocument = z.object({
  path: z.enum([
    '/rpc/post_sale',
    '/rpc/open_shift',
    '/rpc/close_shift',
    '/rpc/post_expense',
    '/rpc/post_voucher',
    '/rpc/post_customer_payment',
    '/customers',
  ]),
  body: z.record(z.string(), z.unknown()),
})

/** Lets the next person at a till post what the last one made there, under the name of who made it. */
export function postingKeyRoutes(identity: Identity): Hono {
  const { database } = identity
  let procedures: ReturnType<typeof loadProcedures> | undefined

  return new Hono()
    .post('/posting-keys', async (c) => {
      const caller = await signedIn(identity, c)
      if (caller.readOnly) throw forbidden()
      const { id, public_key } = await readBody(c, keyBody)
      const key = readKey(Buffer.from(public_key, 'base64url'))
      if (!key) throw unreadable('public_key')
      await database.platform(
        (db) => db.rows`
          insert into platform.posting_keys (tenant_id, id, account_id, device_id, public_key)
          values (${caller.storeId}, ${id}, ${caller.userId}, ${caller.deviceId}, ${key.export({ type: 'spki', format: 'der' })})
          on conflict do nothing`,
      )
      return c.body(null, 204)
    })

    .post('/posting', async (c) => {
      const { document, offline_ref, ...proof } = await readBody(c, signedBody)
      const maker = await makerOf(c, document, proof)
      const { path, body } = readDocument(document)
      if (path === '/customers') {
        await insertRows(
          database,
          maker,
          { table: 'customers', rows: [body], merges: true },
          parseTableRequest([]),
        )
      } else {
        const name = path.slice('/rpc/'.length)
        procedures ??= loadProcedures()
        const called = (await procedures).get(name)
        if (!called) throw new Error(`No procedure is called ${name}`)
        const isSale = name === 'post_sale'
        const args = isSale ? { ...body, p_sale: { ...asRecord(body.p_sale), offline_ref } } : body
        const answer = await callProcedure(database, name, called, args, maker)
        if (isSale) return c.body(JSON.stringify(answer), 200, { 'Content-Type': 'application/json' })
      }
      return c.body(null, 204)
    })

  /**
   * Who signed the document, with the rights that they have at this moment. Their word is enough: the next person at the
   * till may not have given a password yet.
   */
  async function makerOf(
    c: Context,
    document: string,
    { key_id, signature }: { key_id: string; signature: string },
  ): Promise<Caller> {
    const sender = callerOf(identity, c) && (await signedIn(identity, c))
    if (sender?.readOnly) throw forbidden()
    return database.platform(async (db) => {
      const keys = await db.rows<{
        tenant_id: string
        account_id: string
        device_id: string | null
        public_key: Buffer
      }>`
        select tenant_id, account_id, device_id, public_key from platform.posting_keys
         where id = ${key_id} and (${sender?.storeId ?? null}::uuid is null or tenant_id = ${sender?.storeId ?? null})`
      // Devices make the ids: what another store calls its own proves nothing here.
      const key = keys.find(({ public_key }) => {
        const publicKey = readKey(public_key)
        const signedText = Buffer.from(document)
        const proof = Buffer.from(signature, 'base64url')
        return publicKey && verify('sha256', signedText, { key: publicKey, dsaEncoding: 'ieee-p1363' }, proof)
      })
      if (!key) throw forbidden()
      const member = await memberOf(db, key.account_id, { id: key.tenant_id })
      return { ...callerFor(member, clientAddress(c)), deviceId: key.device_id }
    })
  }
}

function readDocument(text: string): z.output<typeof signedDocument> {
  try {
    return signedDocument.parse(JSON.parse(text))
  } catch (error) {
    throw unreadable(String(error))
  }
}

const asRecord = (value: unknown) => (typeof value === 'object' ? value : null)

const unreadable = (details: string) =>
  new Refusal('البيانات المرسلة غير صالحة', { code: 'validation_failed', details })
