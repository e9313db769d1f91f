import { z } from 'zod'
import { isManager } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { correctClosedShift, settleShift, shiftFigures } from '../posting/shifts.ts'
import { procedure } from '../procedure.ts'
import { forbidden, notFound, Refusal } from '../refusal.ts'
import { postingFor } from '../rights.ts'

interface Shift {
  id: string
  user_id: string
  status: string
  total_sales: number
  total_refunds: number
  total_expenses: number
  expected_balance: number | null
}

/** A shift as every screen reads it. An open one shows its figures of this moment. */
async function readShifts(
  db: Db,
  wanted: { id?: string; userId?: string | null; openOnly?: boolean; limit?: number; offset?: number },
): Promise<Shift[]> {
  const shifts = await db.rows<Shift>`
    select s.id, s.user_id, coalesce(u.display_name, s.user_name) as user_name, s.opening_balance, s.closing_balance,
           s.total_sales, s.total_refunds, s.total_expenses, s.expected_balance, s.closing_balance as actual_balance,
           s.difference, s.status, s.opened_at, s.closed_at, s.notes
      from shifts s
      left join staff u on u.user_id = s.user_id
     where not (s.is_placeholder and s.status = 'open')
       and (${wanted.id ?? null}::uuid is null or s.id = ${wanted.id ?? null}::uuid)
       and (${wanted.userId ?? null}::uuid is null or s.user_id = ${wanted.userId ?? null}::uuid)
       and (not ${wanted.openOnly ?? false}::boolean or s.status = 'open')
     order by s.opened_at desc, s.id
     limit ${wanted.limit ?? 1} offset ${wanted.offset ?? 0}`
  return Promise.all(
    shifts.map(async (shift) => {
      const figures = shift.status === 'open' ? await shiftFigures(db, shift.id) : undefined
      if (!figures) return shift
      const { total_sales, total_refunds, total_expenses, expected_cash: expected_balance } = figures
      return { ...shift, total_sales, total_refunds, total_expenses, expected_balance }
    }),
  )
}

export const shifts_list = procedure({
  may: 'shifts',
  args: z.object({
    p_limit: z.number().int().min(1).default(200),
    p_offset: z.number().int().min(0).default(0),
  }),
  run: (db, { p_limit, p_offset }, caller) =>
    readShifts(db, { userId: isManager(caller) ? null : caller.userId, limit: p_limit, offset: p_offset }),
})

export const current_shift = procedure({
  may: 'staff',
  args: z.object({}),
  run: async (db, _args, caller) =>
    (await readShifts(db, { userId: caller.userId, openOnly: true }))[0] ?? null,
})

export const open_shift = procedure({
  may: ['shifts', 'pos'],
  args: z.object({
    p_opening: z.coerce.number().min(0).default(0),
    p_user_id: z.guid().nullish(),
    p_tenant_id: z.guid().nullish(),
    p_shift_id: z.guid().nullish(),
    p_opened_at: z.iso.datetime({ offset: true }).nullish(),
  }),
  run: async (db, args, caller) => {
    if (args.p_tenant_id && args.p_tenant_id !== caller.storeId) throw forbidden('هذه الوردية تخص متجراً آخر')
    const userId = await postingFor(db, caller, args.p_user_id)
    await db.row`select pg_advisory_xact_lock(hashtextextended(${userId}, 1))`
    // Counted cash is money: less than a coin nobody can put into a drawer.
    const opening = (await db.value<number>`select app.money(${args.p_opening}::numeric)`) ?? 0
    const id = await openShift(db, userId, opening, args.p_shift_id ?? null, args.p_opened_at ?? null)
    return (await readShifts(db, { id }))[0]
  },
})

async function openShift(
  db: Db,
  userId: string,
  opening: number,
  shiftId: string | null,
  openedAt: string | null,
): Promise<string> {
  const known = await db.row<{ is_placeholder: boolean }>`
    select is_placeholder from shifts where id = ${shiftId} for update`
  if (shiftId && known && !known.is_placeholder) return shiftId

  const unanswered = await unansweredOpening(db, userId, openedAt)
  if (shiftId && known) {
    if (unanswered) await db.query('delete from shifts where id = $1', [unanswered])
    await db.query(
      `update shifts set user_id = $2, opening_balance = $3, opened_at = coalesce($4, opened_at), is_placeholder = false,
              has_device_id = true where id = $1`,
      [shiftId, userId, opening, openedAt],
    )
    // Its closing may have arrived before its opening.
    await correctClosedShift(db, shiftId)
    await recordArrival(db, userId, openedAt)
    return shiftId
  }
  if (unanswered) {
    await db.query(
      `update shifts set id = coalesce($2, id), opening_balance = $3, opened_at = coalesce($4, opened_at),
              has_device_id = $2 is not null where id = $1`,
      [unanswered, shiftId, opening, openedAt],
    )
    return shiftId ?? unanswered
  }
  if (!shiftId) await assertNoOpenShift(db, userId)
  const id = await db.value<string>`
    insert into shifts (id, user_id, user_name, opening_balance, opened_at, branch_id, has_device_id)
    select coalesce(${shiftId}::uuid, gen_random_uuid()), ${userId}, display_name, ${opening},
           coalesce(${openedAt}::timestamptz, now()), app.main_branch(), ${shiftId !== null}
      from staff where user_id = ${userId}
    returning id`
  await recordArrival(db, userId, openedAt)
  return id as string
}

/**
 * A shift that was opened a moment ago and whose answer got lost: the same opening comes again, now perhaps under an
 * identifier that the device made. An older empty one is no such thing, its sales may still wait on a device; nor is one
 * that a device has named, since its documents carry that name.
 */
async function unansweredOpening(db: Db, userId: string, at: string | null): Promise<string | undefined> {
  const recent = await db.value<string>`
    select id from shifts
     where user_id = ${userId} and status = 'open' and not is_placeholder and not has_device_id
       and opened_at between coalesce(${at}::timestamptz, now()) - interval '5 minutes'
                         and coalesce(${at}::timestamptz, now()) + interval '5 minutes'
     order by opened_at desc limit 1 for update`
  if (!recent) return undefined
  const isUsed = await db.value<boolean>`
    select exists (select from sales where shift_id = ${recent}) or exists (select from refunds where shift_id = ${recent})
        or exists (select from tenders where shift_id = ${recent})`
  return isUsed ? undefined : recent
}

async function assertNoOpenShift(db: Db, userId: string): Promise<void> {
  const open = await db.value<boolean>`
    select exists (select from shifts where user_id = ${userId} and status = 'open' and not is_placeholder)`
  if (open) throw new Refusal('لديك وردية مفتوحة بالفعل — أغلقها أولاً', { status: 409, code: 'shift_open' })
}

/** Whoever opens a drawer is at work, unless that is already on record. */
async function recordArrival(db: Db, userId: string, at: string | null): Promise<void> {
  await db.query(
    `insert into employee_attendance (user_id, date, check_in, source)
     select $1, app.local_date(moment), moment, 'shift' from (select coalesce($2::timestamptz, now()) as moment) m
      where app.presence_under_way($1) is null
        and not exists (select from employee_attendance where user_id = $1 and date = app.local_date(moment))`,
    [userId, at],
  )
}

export const close_shift = procedure({
  may: ['shifts', 'pos'],
  args: z.object({
    p_shift_id: z.guid(),
    p_closing: z.number().min(0).nullish(),
    p_notes: z.string().nullish(),
    p_closed_at: z.iso.datetime({ offset: true }).nullish(),
  }),
  run: async (db, args, caller) => {
    const shift = await db.row<{ user_id: string; status: string }>`
      select user_id, status from shifts where id = ${args.p_shift_id} for update`
    if (!shift) throw notFound('الوردية غير موجودة')
    if (shift.user_id !== caller.userId && !isManager(caller)) throw forbidden('هذه الوردية تخص مستخدماً آخر')
    if (shift.status === 'open') {
      await db.query(
        `update shifts set status = 'closed', closing_balance = app.money($2::numeric), notes = coalesce(nullif(trim($3), ''), notes),
                closed_at = greatest(coalesce($4::timestamptz, now()), opened_at) where id = $1`,
        [args.p_shift_id, args.p_closing ?? null, args.p_notes ?? null, args.p_closed_at ?? null],
      )
      await settleShift(db, args.p_shift_id)
      await reportShortage(db, args.p_shift_id)
    }
    return (await readShifts(db, { id: args.p_shift_id }))[0]
  },
})

/** Less than one unit of the currency either way is counted as right. */
async function reportShortage(db: Db, shiftId: string): Promise<void> {
  await db.query(
    `insert into merchant_notifications (kind, source, severity, title, body)
     select 'shift_shortage', 'system', 'warning', 'عجز في وردية',
            coalesce(u.display_name, s.user_name, '') || ': ' || app.money(-s.difference)
       from shifts s left join staff u on u.user_id = s.user_id where s.id = $1 and s.difference < -1`,
    [shiftId],
  )
}

export const shift_live_stats = procedure({
  may: ['shifts', 'pos'],
  args: z.object({ p_shift_id: z.guid() }),
  run: async (db, { p_shift_id }, caller) => {
    const owner = await db.value<string>`select user_id from shifts where id = ${p_shift_id}`
    if (!owner) throw notFound('الوردية غير موجودة')
    if (owner !== caller.userId && !isManager(caller)) throw forbidden()
    return shiftFigures(db, p_shift_id)
  },
})
