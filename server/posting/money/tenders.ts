import type { Db } from '../../database/connection.ts'

export type TenderMethod = 'cash' | 'card' | 'bankak' | 'wallet' | 'transfer' | 'bank' | 'cheque'

export interface Tender {
  method: TenderMethod
  /** Above zero the money came in. */
  amount: number
  /** Where it is known: money goes back as it came, whatever the settings say by now. */
  account?: string
}

/** What a till says of itself with a document. */
export interface TillShift {
  /** The shift that it had open, or null; absent in what older pages send. */
  shift_id?: string | null | undefined
  /**
   * For what may have waited on it: by how many milliseconds its clock is behind the server's, null when it can't tell. Absent
   * in what older pages send; of everything but sales also in what comes at once.
   */
  clock_behind?: number | null | undefined
}

/** When the money of a document changed hands. */
export interface Made {
  /** By the clock of its till; null where the server dates it. */
  tillAt: string | null
  /** Of what has waited on its till: by the server's clock, no sooner than this. Null for what came at once. */
  waitedSince: string | null
}

export const madeNow: Made = { tillAt: null, waitedSince: null }

export interface TenderSource {
  sourceType: string
  sourceId: string
  userId: string | null
  /** Cash counts in this shift; null when nobody's drawer was open. */
  shiftId: string | null
  till?: TillShift | undefined
  /** Absent where the money belongs to a document that has counted already. */
  made?: Made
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
    const { made, till, shiftId } = source
    const isNamed = shiftId !== null && till?.shift_id === shiftId
    const isTills = isNamed || (made?.tillAt ?? null) !== null
    const rows = JSON.stringify(taken.map((tender) => ({ account: accounts.get(tender.method), ...tender })))
    await db.rows`
      insert into tenders (source_type, source_id, shift_id, user_id, day, created_at, device, unnamed_at, made_at, method,
             account_code, amount)
      select ${source.sourceType}, ${source.sourceId}::uuid, ${shiftId}::uuid, ${source.userId}::uuid, ${source.day}::date,
             coalesce(${source.at ?? null}::timestamptz, app.now()),
             case when ${isTills} then nullif(current_setting('vantu.device', true), '') end,
             case when ${made !== undefined && !isNamed} then coalesce(${made?.tillAt ?? null}::timestamptz, app.clock()) end,
             case when ${made !== undefined} then coalesce(${made?.waitedSince ?? null}::timestamptz, app.clock()) end,
             t.method, t.account, app.money(t.amount)
        from jsonb_to_recordset(${rows}::jsonb) as t (method text, account text, amount numeric)`
  }
  return accounts
}

export interface MovedTender {
  sourceType: string
  sourceId: string
  shiftId: string | null
  /** Whose hands it went through, if not the caller's. */
  userId?: string | null
  method: TenderMethod
  account: string
  amount: number
}

/** Money of documents that comes back, or changes its drawer, by the hand of the caller. Dated as it is written: who was first counts. */
export const moveTenders = (db: Db, moved: readonly MovedTender[]) => db.rows`
  insert into tenders (source_type, source_id, shift_id, user_id, day, created_at, unnamed_at, made_at, method, account_code, amount)
  select "sourceType", "sourceId", "shiftId", coalesce("userId", app.user_id()), app.today(), now, now, now, method, account, amount
    from app.clock() now cross join jsonb_to_recordset(${JSON.stringify(moved)}::jsonb)
      as m ("sourceType" text, "sourceId" uuid, "shiftId" uuid, "userId" uuid, method text, account text, amount numeric)`

/** Where each way to pay leads: the accounting settings decide, else the cash box and the bank. */
export async function moneyAccounts(db: Db): Promise<Map<TenderMethod, string>> {
  const rows = await db.rows<{ method: TenderMethod; code: string }>`
    select m.method, coalesce(a.code, case m.method when 'cash' then '1101' else '1102' end) as code
      from (values ('cash', 'cash'), ('card', 'card'), ('wallet', 'wallet'), ('transfer', 'transfer'), ('bankak', 'transfer'),
                   ('bank', 'bank'), ('cheque', 'bank')) as m (method, setting)
      left join accounts a on a.code = app.setting('acct.method.' || m.setting)`
  return new Map(rows.map(({ method, code }) => [method, code]))
}
