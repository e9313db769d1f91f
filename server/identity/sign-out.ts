import { Hono } from 'hono'
import { z } from 'zod'
import { recordActivity } from '../activity.ts'
import type { Caller } from '../caller.ts'
import { type Identity, leavingCaller, readBody, visitOf } from './visit.ts'

const signOutBody = z.object({ session_ids: z.array(z.guid()).max(100).default([]) })

type Leaving = Pick<Caller, 'storeId' | 'userId' | 'deviceId' | 'displayName'>

/**
 * Ends the session of the token, and those that the body names: their people signed out while the device had no
 * connection, and it kept nothing but the identifiers. Those are random, and good for this alone.
 */
export function signOutRoutes(identity: Identity): Hono {
  const { database } = identity
  return new Hono().post('/logout', async (c) => {
    const { now, address } = visitOf(identity, c)
    const { session_ids } = await readBody(c, signOutBody)
    const ids = [...session_ids, leavingCaller(c)?.sessionId ?? null]
    const ended = await database.platform(
      (db) => db.rows<Leaving>`
        update platform.sessions s set revoked_at = ${now} from staff m
         where s.id = any(${ids}::uuid[]) and s.revoked_at is null
           and m.tenant_id = s.tenant_id and m.user_id = s.account_id
        returning s.tenant_id as "storeId", s.account_id as "userId", s.device_id as "deviceId",
                  coalesce(nullif(m.display_name, ''), m.email) as "displayName"`,
    )
    for (const person of ended) {
      const caller = { ...person, role: '', permissions: {}, sessionId: null, readOnly: false, address }
      await database.as(caller, 'platform', (db) =>
        recordActivity(db, { action: 'logout', entityType: 'user', entityId: person.userId }),
      )
    }
    return c.body(null, 204)
  })
}
