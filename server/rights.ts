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

/**
 * Where the store asks for it, goods come back on a supervisor's word alone: one for this very sale and for no smaller sum,
 * that nothing has used up yet.
 */
export async function spendRefundApproval(
  db: Db,
  caller: Caller,
  refund: { saleId: string; total: number },
): Promise<void> {
  if (isAdmin(caller)) return
  const setting = await settingsInForce(db)
  if (!setting('require_supervisor_pin')) return
  const used = await db.row`
    update approvals set used_at = app.now()
     where id = (select id from approvals where cashier_id = ${caller.userId} and used_at is null
                    and action in ('pos_refund', 'pos_exchange') and created_at > app.now() - interval '1 hour'
                    and document_id = ${refund.saleId} and amount >= ${refund.total}::numeric - 0.00005
                  order by amount, created_at desc limit 1)
       and used_at is null
    returning id`
  if (used) return
  const reason = `إرجاع ${refund.total} من هذه الفاتورة يحتاج موافقة مشرف عليه`
  const details = { needs_approval: refund.total }
  throw new Refusal(reason, { status: 403, code: 'approval_needed', details })
}
