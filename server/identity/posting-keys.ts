import { verify } from 'node:crypto'
import { Hono } from 'hono'
import { z } from 'zod'
import type { Caller } from '../caller.ts'
import { clientAddress } from '../http/address.ts'
import { largestBody, readInnerJson } from '../http/read-json.ts'
import { callProcedure } from '../procedure.ts'
import { loadProcedures } from '../procedures/registry.ts'
import { forbidden, Refusal } from '../refusal.ts'
import { parseTableRequest } from '../tables/request.ts'
import { insertRows } from '../tables/write.ts'
import { credentialId, keyIdOf, keyInTouch, readKey, touchBody, vouchByFinger } from './biometric-keys.ts'
import { memberOf } from './members.ts'
import { callerFor, holdSession, signedIn } from './sessions.ts'
import { callerOf, type Identity, readBody } from './visit.ts'

const keyBody = z.object({
  id: z.guid(),
  public_key: z.string().max(500),
  /** The person's finger on this device, if they have one there. */
  credential_id: credentialId.nullish().catch(null),
})

const signedBody = z.object({
  key_id: z.guid(),
  document: z.string(),
  signature: z.string().max(200),
  touch: touchBody.nullish(),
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
      // Ending a device ends its keys; one of no device would outlive them all.
      if (caller.readOnly || !caller.deviceId) throw forbidden()
      const { id, public_key, credential_id } = await readBody(c, keyBody)
      const key = readKey(Buffer.from(public_key, 'base64url'))
      if (!key) throw unreadable('public_key')
      const isFingerKnown = await database.platform(async (db) => {
        await holdSession(db, caller)
        await db.rows`
          insert into platform.posting_keys (tenant_id, id, account_id, device_id, public_key)
          values (${caller.storeId}, ${id}, ${caller.userId}, ${caller.deviceId}, ${key.export({ type: 'spki', format: 'der' })})
          on conflict do nothing`
        return credential_id ? vouchByFinger(db, caller, credential_id) : null
      })
      return isFingerKnown === null ? c.body(null, 204) : c.json({ finger_known: isFingerKnown })
    })

    .post('/posting', async (c) => {
      const sender = callerOf(identity, c) && (await signedIn(identity, c))
      if (sender?.readOnly) throw forbidden()
      const { document, offline_ref, ...proof } = await readBody(c, signedBody, bodySize)
      const { path, body } = readDocument(document)
      const maker = await makerOf(sender, document, { ...proof, path, address: clientAddress(c) })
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

  /**
   * Who signed the document, with the rights that they have at this moment. Their word is enough: the next person at the
   * till may not have given a password yet. The word of somebody dismissed, or from before their present password, counts
   * only where somebody has signed in. A sale is then theirs with a cashier's usual rights, and a closing of somebody else's
   * shift counts without its sum: whoever knew the old password may have made it.
   */
  async function makerOf(
    sender: Caller | null,
    document: string,
    {
      key_id,
      signature,
      touch,
      path,
      address,
    }: Omit<z.output<typeof signedBody>, 'document'> & { path: string; address: string | null },
  ): Promise<Caller> {
    const isSale = path === '/rpc/post_sale'
    const finger = touch ? keyIdOf(touch.credential_id) : null
    return database.platform(async (db) => {
      const keys = await db.rows<{
        tenant_id: string
        account_id: string
        device_id: string | null
        public_key: Buffer
        is_ended: boolean
        is_former: boolean
        /** It has signed the key in place of the service. */
        is_finger: boolean | null
        name: string | null
      }>`
        select tenant_id, account_id, device_id, public_key, is_ended, id = ${finger} as is_finger,
               -- A finger counts for as long as it opens the store, whatever password its person has chosen since.
               case when id = ${finger}
                    then not exists (select from platform.passkeys p
                                      where credential_id = ${touch?.credential_id} and (p.account_id, p.public_key) = (k.account_id, k.public_key))
                    else is_former end as is_former,
               (select display_name from staff m where m.tenant_id = k.tenant_id and m.user_id = k.account_id) as name
          from platform.posting_keys k
         where id in (${key_id}, ${finger})
           and (${sender?.storeId ?? null}::uuid is null or tenant_id = ${sender?.storeId ?? null})`
      const [signedText, proof] = [Buffer.from(document), Buffer.from(signature, 'base64url')]
      // Devices make the ids: what another store calls its own proves nothing here.
      const key = keys.find(({ tenant_id: storeId, public_key, is_finger }) => {
        const known = is_finger ? keyInTouch(touch, { id: key_id, storeId, finger: public_key }) : public_key
        const publicKey = known && readKey(known)
        return publicKey && verify('sha256', signedText, { key: publicKey, dsaEncoding: 'ieee-p1363' }, proof)
      })
      if (!key) throw forbidden()
      const { tenant_id: storeId, account_id: accountId, device_id: deviceId } = key
      if (key.is_former && !key.is_ended) {
        const waits = ownMoney.includes(path) && sender?.userId !== accountId
        if (!sender || waits) throw makerNeeded()
      }
      const member = key.is_ended
        ? null
        : await memberOf(db, accountId, { id: storeId }).catch(onlyIf(isSale))
      const isDoubted = key.is_former && sender?.userId !== accountId
      if (member && !(isSale && isDoubted)) return { ...callerFor(member, address), deviceId, isDoubted }
      if (!isSale || !sender) throw forbidden()
      const nothingElse = { role: 'cashier', permissions: {}, displayName: key.name ?? '' }
      return { ...sender, ...nothingElse, userId: accountId, deviceId, sessionId: null }
    })
  }
}

/** What leaves the store on its maker's word alone. */
const ownMoney = ['/rpc/post_expense', '/rpc/post_voucher']

/** Nobody else can post it either: it waits for the next sign-in of whoever made it. */
const makerNeeded = () =>
  new Refusal('غيّر صاحب هذا المستند كلمة مروره بعد توقيعه — يُرحَّل عند دخوله', {
    status: 403,
    code: 'maker_needed',
  })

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
