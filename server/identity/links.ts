import { recordActivity } from '../activity.ts'
import type { Database } from '../database/connection.ts'
import { notFound } from '../refusal.ts'
import { memberOf } from './members.ts'
import { callerFor } from './sessions.ts'
import { giveTicket } from './tickets.ts'
import { signToken } from './tokens.ts'

/** Seconds. A preview is not renewed: whoever needs longer asks for another. */
const previewLifetime = 3600

/**
 * What support adds to a store's address to look at it as its owner does: it can change nothing. The store's
 * activity log says who looked.
 */
export async function supportPreview(
  database: Database,
  slug: string,
  supporter: string,
  now = new Date(),
): Promise<string> {
  const owner = await database.platform(async (db) => {
    const found = await db.row<{ user_id: string; tenant_id: string }>`
      select m.user_id, m.tenant_id from staff m join stores s on s.id = m.tenant_id
       where s.slug = ${slug} and m.role = 'owner' and m.is_active order by m.created_at limit 1`
    if (!found) throw notFound('المتجر غير موجود')
    return memberOf(db, found.user_id, { id: found.tenant_id })
  })
  const displayName = 'معاينة الدعم الفني'
  const caller = callerFor({ ...owner, displayName }, null)
  await database.as(caller, 'platform', (db) =>
    recordActivity(db, { action: 'login', entityType: 'user', details: `${displayName} — ${supporter}` }),
  )
  const { email, storeSlug } = owner
  const bearer = { ...caller, email, storeSlug, impersonatedBy: supporter }
  return `#impersonate=${signToken(bearer, now.getTime(), previewLifetime)}`
}

/** What the owner's portal adds to a store's address to open its till already signed in: good once, for a minute. */
export async function singleSignOn(
  database: Database,
  accountId: string,
  storeId: string,
  now = new Date(),
): Promise<string> {
  const ticket = await database.platform((db) =>
    giveTicket(db, 'sso', { accountId, storeId }, { seconds: 60, now }),
  )
  return `#sso_ticket=${ticket}`
}
