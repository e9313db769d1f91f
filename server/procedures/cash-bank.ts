import { z } from 'zod'
import { account } from '../posting/ledger.ts'
import { procedure } from '../procedure.ts'

/** The store's cash boxes and bank accounts, with what they hold and what went through them today. */
export const cash_bank_accounts = procedure({
  may: [
    'cash_bank',
    'bank_reconciliation',
    'cheques',
    'accounting_settings',
    'accounting_dashboard',
    'vouchers',
    'expenses',
    'payments',
  ],
  args: z.object({ p_active_only: z.boolean().default(true) }),
  run: (db, { p_active_only: activeOnly }) => db.rows`
    select a.id, a.code, a.name, a.type, a.parent_code, a.is_system, a.is_active, a.account_subtype, a.reconcile,
           coalesce(moved.balance, 0) as balance, coalesce(moved.today_in, 0) as today_in, coalesce(moved.today_out, 0) as today_out,
           coalesce(moved.lines, 0) - (select count(*) from journal_entry_lines l
             where l.account_code = a.code and l.reconciled_at is not null) as unreconciled_count,
           b.id as bank_id, b.name as bank_name, b.bank_name as bank_bank_name, b.account_number as bank_account_number, b.iban as bank_iban
      from accounts a left join bank_details b on b.account_code = a.code
      left join lateral (
        select sum(debit - credit) as balance, sum(lines) as lines, sum(debit) filter (where day = app.today()) as today_in,
               sum(credit) filter (where day = app.today()) as today_out
          from account_days where account_code = a.code) moved on true
     where a.type = 'asset'
       and (a.code in (${account.cash}, ${account.bank}) or a.code between '1110' and '1199' and length(a.code) = 4)
       and (a.is_active or not ${activeOnly})
     order by a.code`,
})

declare module './contract.ts' {
  interface Areas {
    cashBank: typeof import('./cash-bank.ts')
  }
}
