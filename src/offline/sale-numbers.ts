import { z } from 'zod'
import { deviceRecord } from '#src/core/device-record.ts'

const numbers = z.object({
  /** The last day that had a number, and that number. */
  day: z.string().catch(''),
  seq: z.number().catch(0),
  /** The last number of each day: the clock may come back to one. */
  days: z.record(z.string(), z.number()).catch({}),
  /** The last place given in the queue, whatever the clock said. */
  place: z.number().catch(0),
})
export type SaleNumbers = z.output<typeof numbers>

export const readNumbers = (value: unknown): SaleNumbers => numbers.parse(value ?? {})

export function nextNumbers(value: unknown, day: string): SaleNumbers {
  const { days, place } = readNumbers(value)
  const seq = (days[day] ?? 0) + 1
  return { day, seq, days: { ...days, [day]: seq }, place: place + 1 }
}

/** Sales that come back from a recovery copy keep their places: new ones go behind them. */
export function numbersBehind(value: unknown, places: readonly number[]): SaleNumbers {
  const known = readNumbers(value)
  return { ...known, place: Math.max(known.place, ...places) }
}

export const provisionalNumber = (code: string, { day, seq }: SaleNumbers): string =>
  `OFF-${code}-${day}-${String(seq).padStart(3, '0')}`

/**
 * What the browser's other storage remembers of the queue. It tells a browser that has lost its database from a new
 * one, and lets the numbers go on: two sales of a day never carry the same.
 */
export const queueNote = (tenantId: string) =>
  deviceRecord(
    `vantu_pos_sale_queue:${tenantId}`,
    z.object({
      code: z.string().min(1),
      numbers,
      /** Sales that the server did not have yet. */
      waiting: z.number(),
    }),
    null,
  )
