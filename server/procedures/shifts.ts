import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { arabicCountPhrase } from '#src/core/arabic-count.ts'
import { recordActivity } from '../activity.ts'
import { amount, clockBehind } from '../arguments.ts'
import { isManager, momentOf, toleratedMs } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { period } from '../period.ts'
import { letGoOfLater } from '../posting/money/late-closing.ts'
import { tellOfLooseCash } from '../posting/money/loose-cash.ts'
import {
  byServerClock,
  clockTolerance,
  correctClosedShift,
  settleShift,
  shiftFigures,
  tellShortage,
} from '../posting/money/shifts.ts'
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
  wanted: {
    id?: string
    userId?: string | null
    openOnly?: boolean
    /** Also those that sales have named, and that nobody has opened for an hour. */
    withUnopened?: boolean
    /** The days on which they were opened. */
    from?: string | null
    to?: string | null
    limit?: number
    offset?: number
  },
): Promise<Shift[]> {
  const shifts = await db.rows<Shift>`
    select s.id, s.user_id, coalesce(u.display_name, s.user_name) as user_name, s.opening_balance, s.closing_balance,
           s.total_sales, s.total_refunds, s.total_expenses, s.expected_balance, s.closing_balance as actual_balance,
           s.difference, s.status, s.opened_at, s.closed_at, s.notes
      from shifts s
      left join staff u on u.user_id = s.user_id
     where (not (s.is_placeholder and s.status = 'open')
            or ${wanted.withUnopened ?? false}::boolean and s.opened_at < app.now() - interval '1 hour')
       and (${wanted.id ?? null}::uuid is null or s.id = ${wanted.id ?? null}::uuid)
       and (${wanted.userId ?? null}::uuid is null or s.user_id = ${wanted.userId ?? null}::uuid)
       and (not ${wanted.openOnly ?? false}::boolean or s.status = 'open')
       and (${wanted.from ?? null}::date is null or s.opened_at >= (select app.day_start(${wanted.from ?? null}::date)))
       and (${wanted.to ?? null}::date is null or s.opened_at < (select app.day_start(${wanted.to ?? null}::date + 1)))
     order by s.opened_at desc, s.id
     limit ${wanted.limit ?? 1} offset ${wanted.offset ?? 0}`
  return Promise.all(
    shifts.map(async (shift) => {
      const figures = shift.status === 'open' ? await shiftFigures(db, shift.id) : undefined
      if (!figures) return shift
      const { expected_cash: expected_balance, known, ...others } = figures
      return { ...shift, ...others, expected_balance }
    }),
  )
}

export const shifts_list = procedure({
  may: 'shifts',
  args: z.object({
    ...period,
    p_limit: z.number().int().min(1).default(200),
    p_offset: z.number().int().min(0).default(0),
  }),
  run: (db, { p_from: from, p_to: to, p_limit, p_offset }, caller) =>
    readShifts(db, {
      from,
      to,
      userId: isManager(caller) ? null : caller.userId,
      withUnopened: isManager(caller),
      limit: p_limit,
      offset: p_offset,
    }),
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
    p_opening: amount.default(0),
    p_user_id: z.guid().nullish(),
    p_tenant_id: z.guid().nullish(),
    /** Made by the device: an opening that comes again, after a lost answer or from the queue, carries it again. */
    p_shift_id: z.guid().nullish(),
    /** Only of an opening that has waited on a device: it has happened, whatever else is open. */
    p_opened_at: z.iso.datetime({ offset: true }).nullish(),
    /** Of the same: see `TillShift`. */
    p_clock_behind: clockBehind,
  }),
  run: async (db, args, caller) => {
    if (args.p_tenant_id && args.p_tenant_id !== caller.storeId) throw forbidden('هذه الوردية تخص متجراً آخر')
    const userId = await postingFor(db, caller, args.p_user_id)
    await db.row`select pg_advisory_xact_lock(hashtextextended(${userId}, 1))`
    const id = await openShift(db, {
      id: args.p_shift_id ?? randomUUID(),
      userId,
      opening: args.p_opening,
      openedAt: args.p_opened_at
        ? byServerClock(momentOf(caller, args.p_opened_at), args.p_clock_behind ?? 0)
        : null,
    })
    return (await readShifts(db, { id }))[0]
  },
})

async function openShift(
  db: Db,
  { id, userId, opening, openedAt }: { id: string; userId: string; opening: number; openedAt: string | null },
): Promise<string> {
  const known = await db.row<{ user_id: string; is_placeholder: boolean }>`
    select user_id, is_placeholder from shifts where id = ${id} for update`
  if (known && known.user_id !== userId) throw forbidden('هذه الوردية تخص مستخدماً آخر')
  if (known && !known.is_placeholder) return id
  if (!openedAt) await assertNoOpenShift(db, userId)
  // Counted cash is money: less than a coin nobody can put into a drawer.
  await db.query(
    `insert into shifts (id, user_id, user_name, opening_balance, opened_at, branch_id)
     select $1, user_id, display_name, app.money($3::numeric), coalesce($4::timestamptz, app.now()), app.main_branch() from staff where user_id = $2
     on conflict (tenant_id, id) do update
       set user_name = excluded.user_name, opening_balance = excluded.opening_balance, opened_at = excluded.opened_at,
           branch_id = excluded.branch_id, is_placeholder = false`,
    [id, userId, opening, openedAt],
  )
  if (openedAt) await takeLooseCash(db, id)
  // Its closing may have arrived before its opening.
  if (known) await correctClosedShift(db, id)
  await recordArrival(db, userId, openedAt)
  await recordActivity(db, {
    action: 'shift_opened',
    entityType: 'shift',
    entityId: id,
    details: `رصيد افتتاحي: ${opening}`,
  })
  return id
}

/**
 * What its cashier took online while the opening still waited on the device lies in this drawer, with what has been undone of it
 * since. What they have undone themselves came out of it, but for documents that no drawer had.
 */
async function takeLooseCash(db: Db, shiftId: string): Promise<void> {
  await db.rows`
    with shift as (select s as own, s.* from shifts s where id = ${shiftId}),
    loose as (
      select t.id from shift join tenders t on t.shift_id is null and t.day >= app.local_date(shift.opened_at)
       cross join lateral (
         select shift_id, user_id, coalesce(made_at, created_at) >= shift.opened_at as is_later
           from tenders where source_id = t.source_id order by coalesce(made_at, created_at) limit 1) first
       where coalesce(t.made_at, t.created_at) >= shift.opened_at
         and (first.shift_id is null and first.user_id = shift.user_id and first.is_later
              or t.user_id = shift.user_id and (t.source_type = 'void' or first.shift_id is not null))
         and (shift.closed_at is null or app.was_in_count(own, t.device, coalesce(t.unnamed_at, t.created_at), t.made_at))
         -- A sale that somebody else only said was theirs stays in nobody's drawer.
         and not exists (select from sales s where s.id = t.source_id and s.posted_by is distinct from s.user_id)
    ), taken as (
      update tenders t set shift_id = ${shiftId} from loose where t.tenant_id = app.store_id() and t.id = loose.id
      returning t.source_id, t.source_type
    ), refunded as (
      update refunds r set shift_id = ${shiftId} from taken where r.tenant_id = app.store_id() and r.id = taken.source_id
    )
    update sales s set shift_id = ${shiftId} from taken
     where s.tenant_id = app.store_id() and s.id = taken.source_id and taken.source_type = 'sale'`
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
     select $1, day, moment, 'shift'
       from (select coalesce($2::timestamptz, app.now()) as moment) m cross join lateral app.working_day($1, moment) day
      where app.presence_under_way($1) is null
        and not exists (select from employee_attendance where user_id = $1 and date = day)`,
    [userId, at],
  )
}

export const close_shift = procedure({
  may: ['shifts', 'pos'],
  args: z.object({
    p_shift_id: z.guid(),
    p_closing: amount.nullish(),
    p_notes: z.string().nullish(),
    p_closed_at: z.iso.datetime({ offset: true }).nullish(),
    /** Of a closing that has waited on its till: see `TillShift`. */
    p_clock_behind: clockBehind,
  }),
  run: async (db, args, caller) => {
    const shift = await db.row<{ user_id: string; status: string }>`
      select user_id, status from shifts where id = ${args.p_shift_id} for update`
    if (!shift) throw notFound('الوردية غير موجودة')
    const isOwn = shift.user_id === caller.userId
    if (!isOwn && !isManager(caller)) throw forbidden('هذه الوردية تخص مستخدماً آخر')
    // Whoever knew the former password may have made it: nobody answers for a sum that only they have seen.
    const isDoubted = !isOwn && caller.isDoubted === true
    const count: Count = {
      shiftId: args.p_shift_id,
      closing: isDoubted ? null : (args.p_closing ?? null),
      notes: args.p_notes ?? null,
      closedAt: args.p_closed_at ? momentOf(caller, args.p_closed_at) : null,
      behind: args.p_clock_behind ?? toleratedMs,
    }
    if (shift.status === 'open') {
      const others = await takeCount(db, count)
      await settleShift(db, count.shiftId)
      await recordClosing(db, count.shiftId, isDoubted ? (args.p_closing ?? null) : null)
      await recordOverlap(db, count.shiftId)
      for (const other of others) await correctClosedShift(db, other)
    } else if (args.p_closing != null) {
      const later = isOwn ? await laterCount(db, count) : undefined
      if (later === undefined) {
        await recordOtherCount(db, count.shiftId, args.p_closing)
      } else {
        const others = await takeCount(db, count)
        for (const changed of [count.shiftId, ...others]) await correctClosedShift(db, changed)
        await recordOtherCount(db, count.shiftId, later)
      }
    }
    return (await readShifts(db, { id: args.p_shift_id }))[0]
  },
})

interface Count {
  shiftId: string
  closing: number | null
  notes: string | null
  /** By the clock of its till, which is `behind` by so many milliseconds at most; null: now. */
  closedAt: string | null
  behind: number
}

/**
 * By the server's clock. None was made after it arrived. One that was made long before its shift was opened says nothing but
 * that its clock is wrong.
 */
const countedAt = `(select case when said < opened_at - interval '${clockTolerance}' then app.clock()
                                else least(greatest(said, opened_at), app.clock()) end
  from (select coalesce($2::timestamptz + make_interval(secs => $3::float / 1000), app.clock()) as said) c)`

/** Answers the other shifts that have changed by it. */
async function takeCount(db: Db, { shiftId, closing, notes, closedAt, behind }: Count): Promise<string[]> {
  await db.query(
    `update shifts set status = 'closed', closing_balance = app.money($4::numeric), notes = coalesce(nullif(trim($5), ''), notes),
            closed_at = greatest(coalesce($2::timestamptz, app.now()), opened_at), counted_at = ${countedAt},
            closed_on = case when coalesce($2::timestamptz, app.now()) >= opened_at then nullif(current_setting('vantu.device', true), '') end,
            counted_by = app.user_id(),
            charges_cashier = case when status = 'closed' then charges_cashier
              else exists (select from settings where key = 'hr_auto_deduct_shortage' and value = '1') end
      where id = $1`,
    [shiftId, closedAt, behind, closing, notes],
  )
  return letGoOfLater(db, shiftId)
}

/**
 * Whoever has sold at two tills in one shift, each without a word of the other, has counted two drawers. The earlier count is
 * the shift's, whichever arrives first. Answers the other one where that stands now.
 */
async function laterCount(db: Db, { shiftId, closedAt, behind }: Count): Promise<number | undefined> {
  const [later] = await db.query<{ closing_balance: number }>(
    `select closing_balance from shifts s
      where id = $1 and counted_by = user_id and closing_balance is not null and counted_at > ${countedAt}
        and closed_on <> current_setting('vantu.device', true)
        and (select count(distinct device) from tenders
              where shift_id = s.id and source_type = 'sale' and device in (closed_on, current_setting('vantu.device', true))) = 2`,
    [shiftId, closedAt, behind],
  )
  return later?.closing_balance
}

async function recordClosing(db: Db, shiftId: string, doubted: number | null): Promise<void> {
  const closed = await db.row<{
    name: string
    total_sales: number
    expected: number
    missing: number | null
  }>`
    select coalesce(u.display_name, s.user_name, '') as name, s.total_sales, app.money(s.expected_balance) as expected,
           app.money(-s.difference) as missing
      from shifts s left join staff u on u.user_id = s.user_id where s.id = ${shiftId}`
  if (!closed) return
  const { name, total_sales, expected, missing } = closed
  const shift = { entityType: 'shift', entityId: shiftId }
  await recordActivity(db, {
    ...shift,
    action: 'shift_closed',
    details: `${name} — إجمالي المبيعات: ${total_sales}`,
  })
  if (missing === null) {
    const sums = [`${name} — المتوقع في الدرج: ${expected}`]
    if (doubted !== null) sums.push(`عدد بكلمة مرور سابقة لم يُحتسب: ${doubted}`)
    await recordActivity(db, {
      ...shift,
      action: 'shift_uncounted',
      details: sums.join(' — '),
    })
  }
  await tellShortage(db, shiftId)
}

/**
 * A device opens its next shift without a connection before it can close the last one, so a second one is never refused.
 * Two drawers of one person at the same time are something else: each could be counted without the other's money. It is
 * said once, when the first of them is closed.
 */
async function recordOverlap(db: Db, shiftId: string): Promise<void> {
  const other = await db.row<{ user_id: string; name: string; minutes: number; counted: number | null }>`
    select s.user_id, coalesce(s.user_name, '') as name, s.closing_balance as counted,
           floor(extract(epoch from least(s.closed_at, coalesce(o.closed_at, app.now())) - greatest(s.opened_at, o.opened_at)) / 60)
             as minutes
      from shifts s join shifts o on o.user_id = s.user_id and o.id <> s.id and not o.is_placeholder
     where s.id = ${shiftId} and not s.is_placeholder and o.opened_at < s.closed_at
       and least(s.closed_at, coalesce(o.closed_at, app.now())) - greatest(s.opened_at, o.opened_at) > ${clockTolerance}::interval
       and not exists (select from activity_log where action = 'shifts_overlapped' and entity_id = o.id::text)
     order by minutes desc limit 1`
  if (!other) return
  await recordActivity(db, {
    action: 'shifts_overlapped',
    entityType: 'shift',
    entityId: shiftId,
    details: `${other.name} — ورديتان مفتوحتان معاً ${arabicCountPhrase(other.minutes, 'دقيقة', 'دقيقتين', 'دقائق')}`,
  })
  // Where nobody counted, the notice has the drawer already.
  if (other.counted !== null) await tellOfLooseCash(db, { userId: other.user_id, amount: other.counted })
}

/** The first count stands. Another one is not lost without a word: the money was in somebody's hands. */
async function recordOtherCount(db: Db, shiftId: string, counted: number): Promise<void> {
  const first = await db.value<string>`
    select coalesce(closing_balance::text, '—') from shifts
     where id = ${shiftId} and closing_balance is distinct from app.money(${counted}::numeric)`
  if (first === undefined) return
  await recordActivity(db, {
    action: 'sync',
    entityType: 'shift',
    entityId: shiftId,
    details: `الوردية مغلقة من قبل بعدد ${first} — لم يُحتسب العدد ${counted}`,
  })
}

export const shift_live_stats = procedure({
  may: ['shifts', 'pos'],
  args: z.object({
    p_shift_id: z.guid(),
    /** Documents that wait on the device, or were sent from it lately: the answer says which of them are counted. */
    p_waiting: z.array(z.guid()).max(10_000).default([]),
  }),
  run: async (db, { p_shift_id, p_waiting }, caller) => {
    const owner = await db.value<string>`select user_id from shifts where id = ${p_shift_id}`
    if (!owner) throw notFound('الوردية غير موجودة')
    if (owner !== caller.userId && !isManager(caller)) throw forbidden()
    return shiftFigures(db, p_shift_id, p_waiting)
  },
})

declare module './contract.ts' {
  interface Areas {
    shifts: typeof import('./shifts.ts')
  }
}
