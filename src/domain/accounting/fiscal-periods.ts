/*
 * Lists, creates, closes, reopens and deletes fiscal periods, and reads from the closing entries
 * what profit was carried over. Replies pass through a schema before they are used, except where
 * nothing is returned. The two fault functions at the end tell a screen beforehand why a step is
 * refused; they expect the periods in the order of `list`, the latest first. Periods are closed
 * from the oldest on and opened again from the newest back.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { numberOrZero, optionalText } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { defaultAccountCodes } from './account-codes.ts'

const fiscalPeriod = z.object({
  id: z.string(),
  name: z.string(),
  /** Both days belong to it. */
  start_date: z.string(),
  end_date: z.string(),
  is_closed: z.boolean().default(false),
  closed_at: optionalText,
  /** While it is closed. */
  closing_entry_id: optionalText,
  created_at: z.string().optional(),
})
export type FiscalPeriod = z.output<typeof fiscalPeriod>

/** What a closing has taken to the retained earnings. */
export type ClosingInfo = { entryNumber: string | null; netProfit: number }
/**
 * Stands for an open period as well as for a closed one whose entry isn't found.
 */
const noClosing: ClosingInfo = { entryNumber: null, netProfit: 0 }

const closingEntry = z.object({
  id: z.string(),
  entry_number: optionalText,
  journal_entry_lines: z
    .array(z.object({ account_code: z.string(), debit: numberOrZero, credit: numberOrZero }))
    .default([]),
})

const table = 'fiscal_periods'
const createPeriod = rpcObject('create_fiscal_period', fiscalPeriod)
const closePeriod = rpcObject('close_fiscal_period', fiscalPeriod.extend({ net_profit: numberOrZero }))

/** Each key is the dialog's or button's own: after a lost answer nothing happens twice. */
export const fiscalPeriodsService = {
  table,

  /** The latest first. */
  list: async (api: ApiClient): Promise<FiscalPeriod[]> =>
    validateRows(fiscalPeriod, await api.select(table, { order: 'start_date.desc' })),

  async create(
    api: ApiClient,
    input: { name: string; start: string; end: string },
    idempotencyKey?: string,
  ): Promise<FiscalPeriod> {
    const name = input.name.trim()
    if (!name) throw new ApiError('اسم الفترة مطلوب', 400, 'validation')
    // Days are compared as text, which works for year-month-day strings. A period of a single day
    // passes.
    if (input.end < input.start) throw new ApiError(wrongEnd, 400, 'validation')
    const p_period = { name, start_date: input.start, end_date: input.end }
    return createPeriod(api, { p_period }, { idempotencyKey })
  },

  async close(
    api: ApiClient,
    id: string,
    idempotencyKey?: string,
  ): Promise<{ period: FiscalPeriod; netProfit: number }> {
    // The profit comes in the same reply as the period and is taken out, so that `period` has the
    // shape of a listed one.
    const { net_profit: netProfit, ...period } = await closePeriod(
      api,
      { p_period_id: id },
      { idempotencyKey },
    )
    return { period, netProfit }
  },

  async reopen(api: ApiClient, id: string, idempotencyKey?: string): Promise<void> {
    await api.rpc('reopen_fiscal_period', { p_period_id: id }, undefined, idempotencyKey)
  },

  async remove(api: ApiClient, { id, is_closed: isClosed }: FiscalPeriod): Promise<void> {
    // Judged by the row the caller holds, before any request is sent.
    if (isClosed) throw new ApiError('لا يمكن حذف فترة مقفلة — أعد فتحها أولاً', 400, 'closed')
    await api.delete(table, { id: `eq.${id}` })
  },

  /** By period, for all that are closed. */
  async closings(api: ApiClient, periods: readonly FiscalPeriod[]): Promise<Record<string, ClosingInfo>> {
    const closed = periods.filter((period) => period.is_closed)
    // Closed periods without an entry add no identifier, and with none at all the request is left
    // out.
    const ids = closed.flatMap((period) => period.closing_entry_id ?? [])
    const rows =
      ids.length > 0
        ? await api.select('journal_entries', {
            select: 'id,entry_number,journal_entry_lines(account_code,debit,credit)',
            filters: { id: `in.(${ids.join(',')})` },
          })
        : []
    const entries = new Map(validateRows(closingEntry, rows).map((entry) => [entry.id, closingOf(entry)]))
    return Object.fromEntries(
      closed.map((period) => [period.id, entries.get(period.closing_entry_id ?? '') ?? noClosing]),
    )
  },

  async closingInfo(api: ApiClient, period: FiscalPeriod): Promise<ClosingInfo> {
    // Needs `this`, so call it on the service and don't pass it about as a bare function. An open
    // period is filtered out by `closings` and falls back to `noClosing`.
    return (await this.closings(api, [period]))[period.id] ?? noClosing
  },
}

function closingOf({ entry_number, journal_entry_lines: lines }: z.output<typeof closingEntry>): ClosingInfo {
  // A profit is credited to the retained earnings and a loss debited: a credit of 500 gives 500, a
  // debit of 200 gives -200.
  const result = lines.find((line) => line.account_code === defaultAccountCodes.retainedEarnings)
  return { entryNumber: entry_number, netProfit: result ? result.credit - result.debit : 0 }
}

/**
 * Declared below `create`, which reads it only when called, after the module has loaded.
 */
export const wrongEnd = 'تاريخ النهاية يجب أن يكون بعد البداية'

/** Why a period can't be closed now; the server asks the same. */
export function closingFault(
  period: FiscalPeriod,
  all: readonly FiscalPeriod[],
  today: string,
): string | null {
  // The last day must be over: a period that ends on 31 March can be closed from 1 April.
  if (period.end_date >= today) return 'لا تُقفل الفترة قبل انتهاء آخر يوم فيها'
  // With the latest first, `findLast` gives the oldest open period. If January and February are
  // both open, closing March names January.
  const earlier = all.findLast((other) => !other.is_closed && other.end_date < period.start_date)
  return earlier ? `أقفل الفترة السابقة «${earlier.name}» أولاً` : null
}

/** Why a closed period can't be opened again now; the server asks the same. */
export function reopeningFault(period: FiscalPeriod, all: readonly FiscalPeriod[]): string | null {
  // Here `find` gives the newest closed period, the one to open first.
  const later = all.find((other) => other.is_closed && other.start_date > period.end_date)
  return later ? `أعد فتح الفترة اللاحقة «${later.name}» أولاً` : null
}
