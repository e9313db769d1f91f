import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'
import type { StoreAddress } from './addresses.ts'

/** An account in one of its stores, as it stands now. */
export interface Member {
  accountId: string
  email: string
  storeId: string
  storeSlug: string
  role: string
  permissions: Record<string, boolean>
  displayName: string
  /** One that opens this store. */
  hasPassword: boolean
  metadata: Record<string, unknown>
}

const banned = () =>
  new Refusal('هذا الحساب موقوف — تواصل مع مالك المتجر', { status: 403, code: 'user_banned' })

/**
 * Refuses whoever may not come into this store. The accounts are all that a person has proved to be theirs. Without a store
 * it is the only one that they open; one that was never entered doesn't count beside others.
 */
export async function memberOf(
  db: Db,
  accounts: string | readonly string[],
  store: Pick<StoreAddress, 'id'> | undefined,
): Promise<Member> {
  const [member, other] = await db.rows<Member & { isBanned: boolean; isActive: boolean; isUnused: boolean }>`
    select a.id as "accountId", m.email, m.tenant_id as "storeId", s.slug as "storeSlug", m.role, m.permissions,
           coalesce(nullif(m.display_name, ''), nullif(a.display_name, ''), m.email) as "displayName",
           a.password_hash is not null and coalesce(a.password_given_by = m.tenant_id, true) as "hasPassword", a.metadata,
           a.banned_at is not null as "isBanned",
           m.is_active as "isActive", m.last_sign_in_at is null as "isUnused"
      from platform.accounts a join staff m on m.user_id = a.id join stores s on s.id = m.tenant_id
     where a.id = any(${[accounts].flat()}::uuid[]) and s.status = 'active'
       and case when ${store?.id ?? null}::uuid is null then m.is_active else m.tenant_id = ${store?.id ?? null} end
     order by m.is_active desc, "isUnused" limit 2`
  if (!member) {
    throw new Refusal('هذا الحساب ليس من مستخدمي هذا المتجر', { status: 403, code: 'not_tenant_member' })
  }
  if (!store && other && (!other.isUnused || member.isUnused)) {
    throw new Refusal('حسابك في أكثر من متجر — افتح رابط المتجر الذي تريده ثم سجّل الدخول', {
      status: 403,
      code: 'login_scope_mismatch',
    })
  }
  const { isBanned, isActive, isUnused: _, ...facts } = member
  if (isBanned || !isActive) throw banned()
  return facts
}
