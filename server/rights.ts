import type { PermissionKey } from '#src/access/permissions.ts'
import { type Caller, can, isAdmin } from './caller.ts'
import type { Db } from './database/connection.ts'
import { forbidden, Refusal } from './refusal.ts'
import { settingsInForce } from './store-settings.ts'

export function assertCan(caller: Caller, permission: PermissionKey): void {
  if (!can(caller, permission)) throw forbidden()
}

/**
 * The member of staff that a document is for. A device's queue holds the work of several people; only an admin's token
 * posts somebody else's, any other sender is told to come back with that person's own.
 */
export async function postingFor(db: Db, caller: Caller, userId: string | null | undefined): Promise<string> {
  if (!userId || userId === caller.userId) return caller.userId
  if (!isAdmin(caller)) throw forbidden('هذا المستند يخص مستخدماً آخر')
  const isStaff = await db.value<boolean>`select exists (select from staff where user_id = ${userId})`
  if (!isStaff) throw forbidden('صاحب المستند ليس من موظفي المتجر')
  return userId
}

/** Where the store asks for it, a sensitive step needs a supervisor's word that nothing has used up yet. */
export async function spendApproval(db: Db, caller: Caller, actions: readonly string[]): Promise<void> {
  if (isAdmin(caller)) return
  const setting = await settingsInForce(db)
  if (!setting('require_supervisor_pin')) return
  const used = await db.row`
    update approvals set used_at = app.now()
     where id = (select id from approvals where cashier_id = ${caller.userId} and used_at is null
                    and action = any(${actions}::text[]) and created_at > app.now() - interval '1 hour'
                  order by created_at desc limit 1)
       and used_at is null
    returning id`
  if (!used) throw new Refusal('هذه العملية تحتاج موافقة مشرف', { status: 403, code: 'approval_needed' })
}
