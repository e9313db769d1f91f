import { verify } from 'node:crypto'
import { Hono } from 'hono'
import { z } from 'zod'
import type { Caller } from '../caller.ts'
import { largestBody, readInnerJson } from '../http/read-json.ts'
import { callProcedure } from '../procedure.ts'
import { loadProcedures } from '../procedures/registry.ts'
import { forbidden, Refusal } from '../refusal.ts'
import { parseTableRequest } from '../tables/request.ts'
import { insertRows } from '../tables/write.ts'
import { readKey } from './biometric-keys.ts'
import { memberOf } from './members.ts'
import { callerFor, signedIn } from './sessions.ts'
import { type Identity, readBody } from './visit.ts'

const keyBody = z.object({ id: z.guid(), public_key: z.string().max(500) })

const signedBody = z.object({
  key_id: z.guid(),
  document: z.string(),
  signature: z.string().max(200),
  /** The number that a sale got in the queue, after it was signed. */
  offline_ref: z.string().max(100).nullish(),
})
/** As large as the largest sale. */
const bodySize: Parameters<typeof readBody>[2] = {
  largest: largestBody.staff,
  isLong: (_record, key) => key === 'document',
}

/** All that a till makes without a connection. */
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
      const sender = await signedIn(identity, c)
      if (sender.readOnly) throw forbidden()
      const { document, offline_ref, ...proof } = await readBody(c, signedBody, bodySize)
      const { path, body } = readDocument(document)
      const maker = await makerOf(sender, document, { ...proof, isSale: path === '/rpc/post_sale' })
      if (path === '/customers') {
        await insertRows(
          database,
          maker,
          { table: 'customers', rows: [body], merges: true },
          parseTableRequest([]),
        )
        return c.body(null, 204)
      }
      const name = path.slice('/rpc/'.length)
      procedures ??= loadProcedures()
      const called = (await procedures).get(name)
      if (!called) throw new Error(`No procedure is called ${name}`)
      const args = path === '/rpc/post_sale' ? asQueued(body, offline_ref) : body
      return c.json((await callProcedure(database, name, called, args, maker)) ?? null)
    })

  /** Who signed the document, with the rights that they have at this moment. */
  async function makerOf(
    sender: Caller,
    document: string,
    { key_id, signature, isSale }: { key_id: string; signature: string; isSale: boolean },
  ): Promise<Caller> {
    return database.platform(async (db) => {
      const key = await db.row<{
        account_id: string
        device_id: string | null
        public_key: Buffer
        is_ended: boolean
        name: string | null
      }>`
        select account_id, device_id, public_key, is_ended,
               (select display_name from staff m where m.tenant_id = k.tenant_id and m.user_id = k.account_id) as name
          from platform.posting_keys k where tenant_id = ${sender.storeId} and id = ${key_id}`
      const publicKey = key && readKey(key.public_key)
      const isGenuine =
        publicKey &&
        verify(
          'sha256',
          Buffer.from(document),
          { key: publicKey, dsaEncoding: 'ieee-p1363' },
          Buffer.from(signature, 'base64url'),
        )
      if (!isGenuine) throw forbidden()
      const { account_id: accountId, device_id: deviceId } = key
      const member = key.is_ended
        ? null
        : await memberOf(db, accountId, { id: sender.storeId }).catch(onlyIf(isSale))
      if (member) return { ...callerFor(member, sender.address), deviceId }
      if (!isSale) throw forbidden()
      const nothingElse = { role: 'cashier', permissions: {}, displayName: key.name ?? '' }
      return { ...sender, ...nothingElse, userId: accountId, deviceId, sessionId: null }
    })
  }
}

/** Nobody for a person who may not come in any more; every other failure stays one. */
const onlyIf = (isSale: boolean) => (error: unknown) => {
  if (isSale && error instanceof Refusal) return null
  throw error
}

/** The sale has happened, whoever sends it now. */
function asQueued(body: Record<string, unknown>, offlineRef: string | null | undefined) {
  const sale = typeof body.p_sale === 'object' ? (body.p_sale as Record<string, unknown> | null) : null
  return {
    ...body,
    p_sale: { ...sale, offline_ref: sale?.offline_ref ?? offlineRef ?? null, offline_synced: true },
  }
}

function readDocument(text: string): z.output<typeof signedDocument> {
  try {
    return signedDocument.parse(readInnerJson(text))
  } catch (error) {
    throw unreadable(String(error))
  }
}

const unreadable = (details: string) =>
  new Refusal('البيانات المرسلة غير صالحة', { code: 'validation_failed', details })
