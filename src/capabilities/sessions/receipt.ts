// untranslated file: receipts are printed in the language of their template
import { z } from 'zod'
import { formatTime } from '#src/core/dates.ts'
import { anything } from '#src/core/record-fields.ts'
import type { ReceiptFunction } from '#src/extensions/receipt-contribution.ts'

/**
 * A figure that is missing or is text becomes 0 instead of failing the parse, so one bad figure
 * does not cost the receipt its line.
 */
const number = anything.transform((value) => (typeof value === 'number' ? value : 0))

/** How long somebody has sat there, as the line of their order keeps it. */
const lineInfo = z.object({
  session_number: anything.transform((value) => String(value ?? '')),
  started_at: z.string().min(1),
  ended_at: z.string().min(1),
  minutes: number,
  billable_minutes: number,
  rate_per_hour: number,
  per_head: anything.transform((value) => value === true),
  guests: number.transform((guests) => guests || 1),
  amount: number,
})
export type SessionLineInfo = z.output<typeof lineInfo>

/**
 * Gives null when `meta` is absent, holds no session, or the session lacks a start or an end.
 * Callers turn that null into an empty list inside `flatMap`, which drops the entry.
 */
const sessionLineInfo = (meta: unknown): SessionLineInfo | null =>
  lineInfo.safeParse((meta as { session?: unknown } | null | undefined)?.session).data ?? null

/**
 * The schema only asks for non-empty text, so a moment that does not parse can get this far; it is
 * printed as nothing.
 */
const timeOf = (moment: string): string => (Number.isNaN(Date.parse(moment)) ? '' : formatTime(moment))

/**
 * Prints the billable minutes, not the elapsed ones, because those are what the rate is multiplied
 * by. The guest factor appears only where it changes the price: 4 guests per head give × 4, a
 * single guest gives nothing.
 */
function sessionLine(info: SessionLineInfo, fmt: (amount: number) => string): string {
  const heads = info.per_head && info.guests > 1 ? ` × ${info.guests} ضيوف` : ''
  return `جلسة ${info.session_number}: من ${timeOf(info.started_at)} إلى ${timeOf(info.ended_at)} — ${info.billable_minutes} د × ${fmt(info.rate_per_hour)}/س${heads}`
}

/** From when to when the guests are charged for their table. */
const sessionsReceipt: ReceiptFunction = ({ items, meta }, { fmt }) => {
  const ofItems = items.flatMap((item) => sessionLineInfo(item.meta) ?? [])
  const ofOrder: unknown[] = Array.isArray(meta.order_lines) ? meta.order_lines : []
  // The order's own lines are a fallback, read only when no printed item carries a session.
  // Joining both sources could print the same session twice.
  const sessions =
    ofItems.length > 0
      ? ofItems
      : ofOrder.flatMap((line) => sessionLineInfo((line as { meta?: unknown } | null)?.meta) ?? [])
  if (sessions.length === 0) return []
  return [{ place: 'afterItems', lines: sessions.map((info) => sessionLine(info, fmt)) }]
}

export default sessionsReceipt
