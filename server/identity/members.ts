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
  hasPassword: boolean
  metadata: Record<string, unknown>
}

const banned = () =>
  new Refusal('هذا الحساب موقوف — تواصل مع مالك المتجر', { status: 403, code: 'user_banned' })

/** Whoever made an account for somebody knows its password: it opens no store but theirs. */
const givenElsewhere = () =>
  new Refusal(
    'أنشأ هذا الحساب متجر آخر، ولا يفتح هذا المتجر إلا بكلمة مرور اخترتها بنفسك — اخترها هناك من صفحة «الأمان»',
    { status: 403, code: 'login_scope_denied' },
  )

/**
 * Refuses whoever may not come into this store. Without a store it is the account's only one; a store that linked the
 * account and was never entered doesn't count beside others. `givenBy` is the store that gave the person what they signed
 * in with, if one did.
 */
export async function memberOf(
  db: Db,
  accountId: string,
  store: Pick<StoreAddress, 'id'> | undefined,
  givenBy: string | null = null,
): Promise<Member> {
  const [member, other] = await db.rows<Member & { isBanned: boolean; isActive: boolean; isUnused: boolean }>`
    select a.id as "accountId", a.email, m.tenant_id as "storeId", s.slug as "storeSlug", m.role, m.permissions,
           coalesce(nullif(m.display_name, ''), nullif(a.display_name, ''), a.email) as "displayName",
           a.password_hash is not null as "hasPassword", a.metadata, a.banned_at is not null as "isBanned",
           m.is_active as "isActive", m.is_shared_account and m.last_sign_in_at is null as "isUnused"
      from platform.accounts a join staff m on m.user_id = a.id join stores s on s.id = m.tenant_id
     where a.id = ${accountId} and s.status = 'active'
       and case when ${store?.id ?? null}::uuid is null then m.is_active else m.tenant_id = ${store?.id ?? null} end
     order by "isUnused" limit 2`
  if (!member) {
    throw new Refusal('هذا الحساب ليس من مستخدمي هذا المتجر', { status: 403, code: 'not_tenant_member' })
  }
  if (other && (!other.isUnused || member.isUnused)) {
    throw new Refusal('حسابك في أكثر من متجر — افتح رابط المتجر الذي تريده ثم سجّل الدخول', {
      status: 403,
      code: 'login_scope_mismatch',
    })
  }
  const { isBanned, isActive, isUnused: _, ...facts } = member
  if (isBanned || !isActive) throw banned()
  if (givenBy && givenBy !== facts.storeId) throw givenElsewhere()
  return facts
}
