import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import { account } from './ledger.ts'

/**
 * What people type goes to active accounts without active sub-accounts, or to any account of the system but the stock's,
 * which only goods that move may change. `postableAccounts` offers the same on the page.
 */
export async function assertTypedAccounts(db: Db, codes: readonly string[]): Promise<void> {
  if (codes.includes(account.inventory)) {
    throw new Refusal('حساب المخزون تحرّكه مستندات المخزون وحدها — اختر حساباً آخر', { code: 'stock_account' })
  }
  const refused = await db.row<{ code: string; name: string; is_active: boolean }>`
    select code, name, is_active from accounts a
     where code = any(${codes}::text[]) and not is_system
       and (not is_active or exists (select from accounts c where c.parent_code = a.code and c.is_active))
     limit 1`
  if (!refused) return
  const reason = refused.is_active ? 'له حسابات فرعية — اختر أحدها' : 'معطّل — اختر حساباً آخر'
  throw new Refusal(`الحساب ${refused.code} ${refused.name} ${reason}`, { code: 'account_not_postable' })
}
