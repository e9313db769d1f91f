import type { Db } from '../../database/connection.ts'

export type TenderMethod = 'cash' | 'card' | 'bankak' | 'wallet' | 'transfer' | 'bank' | 'cheque'

export interface Tender {
  method: TenderMethod
  /** Above zero the money came in. */
  amount: number
  /** Where it is known: money goes back as it came, whatever the settings say by now. */
  account?: string
}

export interface TenderSource {
  sourceType: string
  sourceId: string
  userId: string | null
  /** Cash counts in this shift; null when nobody's drawer was open. */
  shiftId: string | null
  /** When the money changed hands, where the document doesn't name that shift: see `unnamedAt`. */
  unnamedAt?: string | null | undefined
  day: string
  at?: string | null
}

/** The names that screens use for one and the same way to pay. */
export const tenderMethod = (method: string | null | undefined): TenderMethod => {
  if (method === 'bank_transfer') return 'transfer'
  if (method === 'check') return 'cheque'
  return (method as TenderMethod) || 'cash'
}

/**
 * Records money that changed hands and answers the account that each method leads to. A shift that was closed before
 * the document arrived gets its totals and its difference corrected.
 */
export async function takeTender(
  db: Db,
  source: TenderSource,
  tenders: readonly Tender[],
): Promise<Map<TenderMethod, string>> {
  const accounts = await moneyAccounts(db)
  const taken = tenders.filter((tender) => tender.amount !== 0)
  if (taken.length > 0) {
    const rows = JSON.stringify(taken.map((tender) => ({ account: accounts.get(tender.method), ...tender })))
    await db.rows`
      insert into tenders (source_type, source_id, shift_id, user_id, day, created_at, unnamed_at, method, account_code,
             amount)
      select ${source.sourceType}, ${source.sourceId}::uuid, ${source.shiftId}::uuid, ${source.userId}::uuid, ${source.day}::date,
             coalesce(${source.at ?? null}::timestamptz, app.now()), ${source.unnamedAt ?? null}::timestamptz,
             t.method, t.account, app.money(t.amount)
        from jsonb_to_recordset(${rows}::jsonb) as t (method text, account text, amount numeric)`
  }
  return accounts
}

/** Where each way to pay leads: the accounting settings decide, else the cash box and the bank. */
export async function moneyAccounts(db: Db): Promise<Map<TenderMethod, string>> {
  const rows = await db.rows<{ method: TenderMethod; code: string }>`
    select m.method, coalesce(a.code, case m.method when 'cash' then '1101' else '1102' end) as code
      from (values ('cash', 'cash'), ('card', 'card'), ('wallet', 'wallet'), ('transfer', 'transfer'), ('bankak', 'transfer'),
                   ('bank', 'bank'), ('cheque', 'bank')) as m (method, setting)
      left join accounts a on a.code = app.setting('acct.method.' || m.setting)`
  return new Map(rows.map(({ method, code }) => [method, code]))
}
