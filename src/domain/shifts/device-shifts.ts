import { type CurrentShift, useAppStore } from '#src/core/app-store.ts'
import { isOfflineDbAvailable, openDurableDb, openOfflineDb } from '#src/offline/database.ts'
import type { OutboxOp } from '#src/offline/outbox-op.ts'
import {
  baseShiftStats,
  type Moved,
  movedIn,
  type QueuedWork,
  readQueuedWork,
  shiftStatsWithQueues,
  withChanges,
  withoutDocuments,
} from './queued-figures.ts'
import {
  cashDifference,
  expectedCash,
  isShiftOpen,
  noCash,
  type Shift,
  type ShiftLiveStats,
  toCurrentShift,
} from './shift.ts'
import { closedShiftId, type ListedShift, shiftsWithQueued } from './shift-list.ts'

/**
 * A shift as this device last heard of it: the answers to its openings and closings, and the server's figures. What waits
 * here lies in the outbox, in the same database; `shownShifts` puts the two together for every screen.
 */
export type KnownShift = {
  shift: Shift
  /** The server's figures, as they last came after `shift` itself. */
  figures?: ShiftLiveStats | undefined
  /** Documents that still wait here and are in the server's figures: their answers were lost. */
  counted?: readonly string[] | undefined
  /** Posted from this device, and not in the server's figures yet. */
  since: readonly Moved[]
  /** Closed here, without the server's answer. */
  ended?: Pick<Shift, 'closed_at' | 'closing_balance' | 'notes'> | undefined
}

const storeId = () => useAppStore.getState().tenant?.id ?? ''
const prefixOf = (tenantId: string) => `${tenantId}:shift:`
/** Stands there once the server has shown its shifts, however few. */
const listedKey = (tenantId: string) => `${tenantId}:shifts_listed`

type Change = (known: KnownShift | undefined) => KnownShift | null

/** Null leaves it as it is. Never fails: the server has the shift as well. */
async function change(shiftId: string, by: Change, { durable = false } = {}): Promise<void> {
  const tenantId = storeId()
  if (!tenantId || !isOfflineDbAvailable()) return
  const key = prefixOf(tenantId) + shiftId
  try {
    const db = await (durable ? openDurableDb() : openOfflineDb())
    await db.transaction('rw', db.kv, async () => {
      const value = by((await db.kv.get(key))?.value as KnownShift | undefined)
      if (value) await db.kv.put({ key, value })
    })
  } catch (failure) {
    console.warn('The shift was not written down on this device', failure)
  }
}

/** An answer to an opening or a closing. On the disk before anybody is told. */
export const keepShift = (shift: Shift): Promise<void> =>
  change(shift.id, () => ({ shift, since: [] }), { durable: true })

/** Closed without the server's answer: the closing itself waits in the outbox. */
export const endShift = (shift: Shift, ended: KnownShift['ended']): Promise<void> =>
  change(shift.id, (known) => ({ since: [], shift, ...known, ended }), { durable: true })

/**
 * The documents of this device that are in the server's figures: `sent` before these were asked for, or still waiting. `sent`
 * also holds the shifts that had been closed here by then.
 */
export type InFigures = { sent: readonly string[]; counted: readonly string[] }

const notIn =
  ({ sent, counted }: InFigures) =>
  ({ id }: Moved) =>
    !sent.includes(id) && !counted.includes(id)

export const keepFigures = (shiftId: string, figures: ShiftLiveStats, known: InFigures): Promise<void> =>
  change(shiftId, (shift) =>
    shift ? { ...shift, figures, counted: known.counted, since: shift.since.filter(notIn(known)) } : null,
  )

/**
 * A document that the server has just answered. Answers how many there are since its last figures. A shift that was closed
 * here has only what names it: until the closing arrives, the server counts more into it.
 */
export async function countMoved(
  shiftId: string,
  moved: Moved,
  { isNamed = true }: { isNamed?: boolean } = {},
): Promise<number> {
  let count = 0
  await change(shiftId, (known) => {
    if (!known || (known.ended && !isNamed)) return null
    if (known.since.some(({ id }) => id === moved.id) || known.counted?.includes(moved.id)) return null
    count = known.since.length + 1
    return { ...known, since: [...known.since, moved] }
  })
  return count
}

/** Documents that this page has sent and not counted yet: whether the server's figures hold them, only the server knows. */
const underway = new Set<string>()
let begun = 0

export const documentsUnderway = (): { ids: string[]; begun: number } => ({ ids: [...underway], begun })

export function beginDocument(id: string): void {
  underway.add(id)
  begun += 1
}

/** It has been counted, or changes no drawer of this device. */
export const endDocument = (id: string): void => void underway.delete(id)

/** The server's list as it was when `waiting` had been read; of the caller it holds every shift. */
export async function keepShifts(
  rows: readonly Shift[],
  waiting: readonly OutboxOp[],
  figures: InFigures,
): Promise<void> {
  const tenantId = storeId()
  if (!tenantId || !isOfflineDbAvailable()) return
  const closing = new Set(waiting.filter((op) => op.kind === 'shift_close').map(closedShiftId))
  const keyOf = ({ id }: Shift) => prefixOf(tenantId) + id
  try {
    const db = await openOfflineDb()
    await db.transaction('rw', db.kv, async () => {
      await db.kv.put({ key: listedKey(tenantId), value: true })
      const before = await db.kv.bulkGet(rows.map(keyOf))
      await db.kv.bulkPut(
        rows.map((listed, index) => {
          const known = before[index]?.value as KnownShift | undefined
          // None that was closed is ever open again: this row was read before.
          const row = known && !isShiftOpen(known.shift) && isShiftOpen(listed) ? known.shift : listed
          // Closed here while the server was being asked: its answer is older.
          const isNewer = closing.has(row.id) || !figures.sent.includes(row.id)
          const ended = isNewer ? known?.ended : undefined
          // Its figures are those of the row.
          const since = known?.since.filter(notIn(figures)) ?? []
          const made = known && figuresOfClosed(known, row)
          const value: KnownShift = { shift: row, counted: figures.counted, since, ended }
          if (made) return { key: keyOf(row), value: { ...value, figures: made, since: [] } }
          return { key: keyOf(row), value }
        }),
      )
    })
  } catch (failure) {
    console.warn('The shifts were not written down on this device', failure)
  }
}

/** An empty list is then the truth. */
export async function hasListedShifts(): Promise<boolean> {
  if (!isOfflineDbAvailable()) return false
  const db = await openOfflineDb()
  return (await db.kv.get(listedKey(storeId()))) !== undefined
}

/**
 * The server had none of these shifts open: those that this device took for open `before` it was asked were closed
 * elsewhere, but for one whose opening was still `waiting`.
 */
export async function forgetOpenShifts(
  userId: string,
  before: readonly string[],
  waiting: readonly OutboxOp[],
): Promise<void> {
  const isGone = ({ shift }: KnownShift) =>
    shift.user_id === userId &&
    isShiftOpen(shift) &&
    before.includes(shift.id) &&
    !waiting.some((op) => op.id === shift.id)
  const gone = (await readKnownShifts()).filter(isGone)
  if (gone.length === 0) return
  const db = await openOfflineDb()
  await db.kv.bulkDelete(gone.map(({ shift }) => prefixOf(storeId()) + shift.id))
}

/** What waits here, the `shifts` that this device knows, and what it has `sent` since their last figures: of one moment. */
export type DeviceWork = { work: QueuedWork; sent: string[]; shifts: string[] }

export async function readWaitingAndSent(): Promise<DeviceWork> {
  const { known, work } = await readDevice()
  const sent = known.flatMap(({ shift, ended, since }) => [
    ...since.map(({ id }) => id),
    ...(ended ? [shift.id] : []),
  ])
  return { work, sent, shifts: known.map(({ shift }) => shift.id) }
}

/** In one step: a document that is posted between two readings would be in both of them, or in neither. */
async function readDevice(tenantId?: string): Promise<{ known: KnownShift[]; work: QueuedWork }> {
  const read = async () => {
    const [known, work] = await Promise.all([readKnownShifts(), readQueuedWork(tenantId)])
    return { known, work }
  }
  if (!isOfflineDbAvailable()) return read()
  const db = await openOfflineDb()
  return db.transaction('r', db.kv, db.sale_queue, db.ops_queue, read)
}

/** Newest first; none when they cannot be read. */
async function readKnownShifts(): Promise<KnownShift[]> {
  const tenantId = storeId()
  if (!tenantId || !isOfflineDbAvailable()) return []
  try {
    const db = await openOfflineDb()
    const entries = await db.kv.where('key').startsWith(prefixOf(tenantId)).toArray()
    return (
      entries
        .map(({ value }) => value as KnownShift)
        // An older page has kept less of it.
        .map((known) => ({ ...known, shift: { ...noCash, ...known.shift } }))
        .sort((a, b) => Date.parse(b.shift.opened_at) - Date.parse(a.shift.opened_at))
    )
  } catch (failure) {
    console.warn('The shifts of this device could not be read', failure)
    return []
  }
}

/** What the server counted last, with what it has been sent from here since. */
const figuresOf = ({ shift, figures, since }: KnownShift): ShiftLiveStats =>
  withChanges(
    figures ?? baseShiftStats(shift),
    since.map(({ changes }) => changes),
  )

/** What the cash is made of. The server's list says it of an open shift alone. */
const hasCash = ({ shift, figures }: KnownShift) => figures !== undefined || isShiftOpen(shift)

/** What this device knew before the shift was closed stays, as long as it comes to what the server says. */
function figuresOfClosed(known: KnownShift, row: Shift): ShiftLiveStats | undefined {
  if (isShiftOpen(row)) return undefined
  const figures = figuresOf(known)
  const isSame = cashDifference(figures.expected_cash, expectedCash(row)) === 0
  return hasCash(known) && isSame ? figures : undefined
}

/** Whether `localShiftStats` can say what the cash of a shift is made of. */
export async function knowsCash(shift: ListedShift): Promise<boolean> {
  if (isShiftOpen(shift) || shift.posted === null) return true
  const own = (await readKnownShifts()).find((known) => known.shift.id === shift.id)
  return own !== undefined && hasCash(own)
}

/** The shift as the server would list it by now. */
function rowOf(known: KnownShift): Shift {
  const { shift, ended } = known
  if (!isShiftOpen(shift)) return shift
  const { total_sales, total_refunds, total_expenses, expected_cash } = figuresOf(known)
  const row = { ...shift, total_sales, total_refunds, total_expenses, expected_balance: expected_cash }
  if (!ended) return row
  const counted = ended.closing_balance
  return {
    ...row,
    ...ended,
    status: 'closed',
    actual_balance: counted,
    difference: counted === null ? null : cashDifference(counted, expected_cash),
  }
}

/** Every shift that this device knows, with what waits here. */
export async function shownShifts(): Promise<ListedShift[]> {
  const { known, work: queued } = await readDevice()
  const waiting = new Set(queued.ops.map((op) => (op.kind === 'shift_close' ? closedShiftId(op) : op.id)))
  const rows = known.flatMap((one) => {
    // Its opening waits here, and says the same; its closing is added by the list.
    if (queued.ops.some((op) => op.kind === 'shift_open' && op.id === one.shift.id)) return []
    return rowOf(waiting.has(one.shift.id) ? { ...one, ended: undefined } : one)
  })
  return shiftsWithQueued(rows, withoutDocuments(queued, known.flatMap(countedIn)))
}

/** Documents that `figuresOf` holds, though some of them may still stand in the queue. */
const countedIn = ({ counted = [], since }: KnownShift) => [...counted, ...since.map(({ id }) => id)]

/** The shift that this user has open, as far as this device knows; also one that waits here. */
export async function readRunningShift(userId: string | undefined): Promise<CurrentShift | null> {
  if (!userId) return null
  const running = (await shownShifts()).find((shift) => shift.user_id === userId && isShiftOpen(shift))
  return running ? toCurrentShift(running) : null
}

/** Something of the shift hasn't reached the server yet: its opening, or a document whose money lies in its drawer. */
export async function hasWaitingWork(shift: Shift): Promise<boolean> {
  const { sales, ops } = await readQueuedWork()
  const documents = ops.filter(({ kind }) => kind !== 'shift_close')
  return documents.some(({ id }) => id === shift.id) || movedIn(shift, sales, documents).length > 0
}

/** What should be in the drawer, without the server: its last figures, and what has happened here since. */
export async function localShiftStats(shift: ListedShift, tenantId?: string): Promise<ShiftLiveStats> {
  const { known, work } = await readDevice(tenantId)
  const own = known.find((one) => one.shift.id === shift.id)
  const { sales, ops } = withoutDocuments(work, own ? countedIn(own) : [])
  return shiftStatsWithQueues(shift, sales, ops, own ? figuresOf(own) : baseShiftStats(withoutQueued(shift)))
}

/** A listed shift has the queue's documents in its figures already. */
function withoutQueued({ posted, ...shift }: ListedShift): Shift {
  if (posted !== null) return posted ?? shift
  const { opening_balance: expected_balance } = shift
  return { ...shift, ...noCash, total_sales: 0, total_refunds: 0, total_expenses: 0, expected_balance }
}
