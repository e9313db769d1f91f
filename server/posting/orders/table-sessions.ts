import {
  billableMinutes,
  type SessionDefaults,
  sessionAmount,
  sessionDefaults,
  type TablePrice,
} from '#src/domain/orders/table-time.ts'
import { recordActivity } from '../../activity.ts'
import type { Db } from '../../database/connection.ts'
import { notFound, Refusal } from '../../refusal.ts'
import { nextNumber } from '../books/numbers.ts'
import type { SaleInput } from '../sale-input.ts'
import { newOrder, openOrder } from './order-changes.ts'
import { isFinished, lockOrder, lockTable, ordersOnTable, refreshOrder } from './order-state.ts'

/*
 * Time at a table, from the moment its guests sit down until it stands on their order: as a line that is ready from the start
 * and has the session in its `meta`. What it costs, `src/domain/orders/table-time.ts` says to server and screens alike.
 * `order-changes.ts` takes a running session along when the guests move.
 */

export interface NewSession extends TablePrice {
  table_id: string
  notes: string | null
}

export async function startSession(db: Db, session: NewSession) {
  const { table_id: tableId, rate_per_hour, min_minutes, per_head, guests, notes } = session
  await lockTable(db, tableId)
  const table = await db.row<{ name: string; zone: string | null }>`
    select name, zone from dining_tables where id = ${tableId} for key share`
  if (!table) throw notFound('هذه الطاولة حُذفت')
  const running = await db.value<string>`
    select session_number from table_sessions where table_id = ${tableId} and status = 'active'`
  if (running) {
    throw new Refusal(`على الطاولة جلسة جارية (${running})`, { status: 409, code: 'session_running' })
  }
  const number = await nextNumber(db, 'SES')
  const started = await db.row<{ id: string }>`
    insert into table_sessions (session_number, table_id, rate_per_hour, min_minutes, per_head, guests, notes)
    values (${number}, ${tableId}, round(${rate_per_hour}::numeric, 4), ${min_minutes}, ${per_head}, ${guests}, ${notes})
    returning id, session_number, table_id, order_id, started_at, ended_at, rate_per_hour, min_minutes, per_head, guests,
              minutes, amount, status, notes, created_at`
  const cheaper = belowTerms(session, await storeTerms(db))
  if (cheaper.length > 0) {
    await recordActivity(db, {
      action: 'table_session_cheap',
      entityType: 'table_session',
      entityId: started?.id,
      details: [number, table.name, cheaper.join('، ')].join(' — '),
    })
  }
  return { ...started, dining_tables: table }
}

async function storeTerms(db: Db): Promise<SessionDefaults> {
  const stored = await db.value<Record<string, string>>`
    select coalesce(jsonb_object_agg(key, value), '{}') from settings where key like 'session_%'`
  return sessionDefaults(stored ?? {})
}

/** Lounges have tables at several rates, so nobody is stopped: the log has both. */
const belowTerms = (agreed: TablePrice, own: SessionDefaults): string[] =>
  // untranslated: stored in the log
  [
    agreed.rate_per_hour < own.ratePerHour && `سعر الساعة: ${own.ratePerHour} ← ${agreed.rate_per_hour}`,
    agreed.min_minutes < own.minMinutes && `الحد الأدنى (دقائق): ${own.minMinutes} ← ${agreed.min_minutes}`,
    own.perHead && !agreed.per_head && 'السعر لكل رأس: نعم ← لا',
  ].filter((fact) => fact !== false)

/** Ends a session. Its time goes onto the table's order as one line of the store's product for it; without one nobody is charged. */
export async function stopSession(db: Db, id: string) {
  const { productId } = await storeTerms(db)
  const tableId = await db.value<string | null>`select table_id from table_sessions where id = ${id}`
  const product = productId ? await timeProduct(db, productId) : null
  // Table, order, session: whoever moves guests takes them in the same order.
  if (tableId) await lockTable(db, tableId)
  const orderId = tableId && product ? await orderOnTable(db, id, tableId) : null
  const session = await lockRunning(db, id)
  if (session.table_id !== tableId) {
    const reason = 'انتقل ضيوف الجلسة إلى طاولة أخرى للتوّ — أعد المحاولة'
    throw new Refusal(reason, { status: 409, code: 'session_moved' })
  }
  const { minutes, decimals, started_at, ended_at, session_number } = session
  const { rate_per_hour, per_head, guests } = session
  const worth = sessionAmount(session, minutes, decimals)
  const amount = orderId ? worth : 0
  const billable = billableMinutes(minutes, session.min_minutes)
  await db.rows`
    update table_sessions set status = 'ended', ended_at = app.now(), minutes = ${minutes}, amount = ${amount},
           order_id = ${orderId} where id = ${id}`
  const times = { session_number, started_at, ended_at, minutes, billable_minutes: billable }
  const info = { ...times, rate_per_hour, per_head, guests, amount }
  let itemId: string | undefined
  if (orderId && product) {
    // Nobody has to cook it.
    itemId = await db.value<string>`
      insert into order_items (order_id, product_id, product_name, quantity, unit_price, status, meta)
      values (${orderId}, ${product.id}, ${product.name}, 1, ${amount}, 'ready', ${JSON.stringify({ session: info })}::jsonb)
      returning id`
    await refreshOrder(db, orderId)
  } else if (worth > 0) {
    await recordActivity(db, {
      action: 'table_session_free',
      entityType: 'table_session',
      entityId: id,
      // untranslated: stored in the log
      details: [session_number, `${minutes} د`, worth].join(' — '),
    })
  }
  return {
    id,
    session_number,
    minutes,
    billable_minutes: billable,
    amount,
    order_id: orderId,
    order_item_id: itemId ?? null,
    product_id: product?.id ?? null,
  }
}

async function timeProduct(db: Db, id: string) {
  const product = await db.row<{ id: string; name: string }>`select id, name from products where id = ${id}`
  if (product) return product
  // Ended without it, the time would be charged to nobody.
  const reason = 'صنف بند الجلسة لم يعد موجوداً — اختر غيره من الإعدادات ثم أعد المحاولة'
  throw new Refusal(reason, { status: 409, code: 'no_session_product' })
}

/** The oldest open order of the table, locked, or a new one: guests who have paid their meal still owe the time. */
async function orderOnTable(db: Db, sessionId: string, tableId: string): Promise<string> {
  const [first] = await ordersOnTable(db, tableId)
  if (!first) {
    const guests = await db.value<number>`select guests from table_sessions where id = ${sessionId}`
    return (await openOrder(db, newOrder.parse({ table_id: tableId, guests }))).order_id
  }
  const order = await lockOrder(db, first.id)
  // Whoever had its lock may have closed it.
  return order && !isFinished(order) ? order.id : orderOnTable(db, sessionId, tableId)
}

interface RunningSession extends TablePrice {
  session_number: string
  table_id: string | null
  status: string
  started_at: string
  ended_at: string
  minutes: number
  decimals: number
}

async function lockRunning(db: Db, id: string): Promise<RunningSession> {
  const session = await db.row<RunningSession>`
    select session_number, table_id, status, rate_per_hour, min_minutes, per_head, guests, app.decimals() as decimals,
           to_json(started_at) #>> '{}' as started_at, to_json(app.now()) #>> '{}' as ended_at,
           greatest(0, ceil(extract(epoch from app.now() - started_at) / 60))::int as minutes
      from table_sessions where id = ${id} for update`
  if (!session) throw notFound('الجلسة غير موجودة')
  if (session.status === 'active') return session
  const number = session.session_number
  const reason =
    session.status === 'cancelled'
      ? `الجلسة ${number} أُلغيت من جهاز آخر`
      : `الجلسة ${number} أُوقفت من جهاز آخر`
  throw new Refusal(reason, { status: 409, code: 'session_over' })
}

/**
 * The guests have paid: nobody is charged for a clock that runs on, or those who sit down next are. One that has begun since a
 * queued sale was made is already theirs.
 */
export async function runningClock(
  db: Db,
  tableId: string,
  { offline_synced: isQueued, created_at: madeAt }: Pick<SaleInput, 'offline_synced' | 'created_at'>,
): Promise<string | null> {
  const session = await db.row<{ number: string; name: string }>`
    select s.session_number as number, t.name from table_sessions s join dining_tables t on t.id = s.table_id
     where s.table_id = ${tableId} and s.status = 'active'
       and s.started_at <= coalesce(${(isQueued && madeAt) || null}::timestamptz, app.now())`
  return session
    ? `ما زالت الجلسة ${session.number} جارية على الطاولة «${session.name}» — أوقفها ليُدفع وقتها قبل أن يغادر الضيوف`
    : null
}

/** Ends it without charging anybody, and says so in the activity log. */
export async function cancelSession(db: Db, id: string): Promise<{ id: string; status: string }> {
  const session = await lockRunning(db, id)
  const { minutes, session_number: number, table_id: tableId } = session
  await db.rows`
    update table_sessions set status = 'cancelled', ended_at = app.now(), minutes = ${minutes} where id = ${id}`
  const table = tableId && (await db.value<string>`select name from dining_tables where id = ${tableId}`)
  await recordActivity(db, {
    action: 'table_session_cancelled',
    entityType: 'table_session',
    entityId: id,
    // untranslated: stored in the log
    details: [number, table, `${minutes} د`, sessionAmount(session, minutes, session.decimals)]
      .filter(Boolean)
      .join(' — '),
  })
  return { id, status: 'cancelled' }
}
