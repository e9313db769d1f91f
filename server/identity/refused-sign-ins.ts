import { recordActivity } from '../activity.ts'
import type { Caller } from '../caller.ts'
import { Refusal } from '../refusal.ts'
import type { StoreAddress } from './addresses.ts'
import { type Member, memberOf } from './members.ts'
import type { Identity, Visit } from './visit.ts'

export interface RefusedSignIn {
  store: Pick<StoreAddress, 'id'>
  /** Those that were tried. */
  accounts: readonly string[]
  /** As the device calls itself. */
  deviceKey: string | undefined
  /** Absent when the password was wrong. */
  reason?: string
  /** The account is locked by it for a while. */
  locks?: boolean
  /** Who sits there already, as at a locked screen. */
  by?: Caller | null
}

/**
 * Stands in the log under whoever sits there already, else under the person whose account was tried. Only the address of
 * a member of staff is written down: anything else that was typed may be a password.
 */
export function recordRefusedSignIn(
  database: Identity['database'],
  { store, accounts, deviceKey, reason, locks = false, by }: RefusedSignIn,
  visit: Visit,
): Promise<void> {
  const isKnown = by?.storeId === store.id
  const caller: Caller = {
    storeId: store.id,
    userId: isKnown ? by.userId : '',
    role: '',
    permissions: {},
    displayName: isKnown ? by.displayName : '',
    sessionId: null,
    deviceId: isKnown ? by.deviceId : null,
    readOnly: false,
    address: visit.address,
  }
  return database.as(caller, 'platform', async (db) => {
    const tried = await db.row<{ email: string }>`
      select email, set_config('vantu.user', coalesce(nullif(${caller.userId}, ''), user_id::text), true),
             set_config('vantu.user_name', coalesce(nullif(${caller.displayName}, ''), display_name), true)
        from staff where tenant_id = ${store.id} and user_id = any(${accounts}::uuid[])`
    await db.rows`
      select set_config('vantu.device', id::text, true) from platform.devices
       where tenant_id = ${store.id} and device_key = ${deviceKey}`
    const who = tried?.email ?? 'بريد لا يخص أحداً من موظفي المتجر'
    const details = reason ? `${who} — ${reason}` : who
    await recordActivity(db, { action: 'login_failed', entityType: 'user', details })
    if (locks) await recordActivity(db, { action: 'user_locked', entityType: 'user', details: who })
  })
}

/** An account that somebody has proved to be theirs. */
export interface Proof {
  accountId: string
  /** The store that gave them what they signed in with, if one did. */
  givenBy: string | null
}

interface Arrival {
  proofs: readonly Proof[]
  store: Pick<StoreAddress, 'id'> | undefined
  deviceKey: string | undefined
}

/** Who has proved their account and now comes in; a store keeps on record whom it turns away. */
export async function admit(
  { database }: Identity,
  { proofs, store, deviceKey }: Arrival,
  visit: Visit,
): Promise<Member> {
  const accounts = proofs.map(({ accountId }) => accountId)
  try {
    const member = await database.platform((db) => memberOf(db, accounts, store))
    const givenBy = proofs.find(({ accountId }) => accountId === member.accountId)?.givenBy
    if (givenBy && givenBy !== member.storeId) throw givenElsewhere()
    return member
  } catch (refusal) {
    if (store && refusal instanceof Refusal) {
      await recordRefusedSignIn(database, { store, accounts, deviceKey, reason: refusal.message }, visit)
    }
    throw refusal
  }
}

/** Of an account that two stores have shared since they still could: what one of them gave opens the other no more. */
const givenElsewhere = () =>
  new Refusal(
    'ما دخلت به من متجر آخر ولا يفتح غيره — ادخل هنا بحساب Google أو Microsoft، ثم عيّن كلمة مرورك من صفحة «الأمان»',
    { status: 403, code: 'login_scope_denied' },
  )
