import { z } from 'zod'

const words = z.string().nullable()

/** What stands on a restaurant's order beside its dishes. Waiters and tills write it at the same time. */
export const orderHeader = z.object({
  guests: z.number(),
  customer_name: words,
  phone: words,
  address: words,
  notes: words,
  /** 0 once a sale has paid the driver: nobody is asked for it again. */
  delivery_fee: z.number(),
  driver_name: words,
})
export type OrderHeader = z.output<typeof orderHeader>

/**
 * What somebody has changed in a header since they read it, so that what others have written meanwhile stays. `believed` is
 * as they read it, and as they have tried to write it without an answer since: their own try is nobody else's doing. Where
 * they and others have changed the same, neither may be lost without a word: that is `contested`.
 */
export function headerChanges(
  present: OrderHeader,
  wanted: Partial<OrderHeader>,
  believed: readonly Partial<OrderHeader>[],
): { changed: Partial<OrderHeader>; contested: (keyof OrderHeader)[] } {
  const fields = orderHeader
    .keyof()
    .options.filter((field) => wanted[field] !== undefined && wanted[field] !== present[field])
  const known = (field: keyof OrderHeader) =>
    believed.flatMap((header) => (header[field] === undefined ? [] : [header[field]]))
  const isUntouched = (field: keyof OrderHeader) =>
    known(field).length === 0 || known(field).includes(present[field])
  return {
    changed: Object.fromEntries(
      fields.filter(isUntouched).map((field) => [field, wanted[field]]),
    ) as Partial<OrderHeader>,
    contested: fields.filter(
      (field) => !isUntouched(field) && known(field).some((value) => value !== wanted[field]),
    ),
  }
}
