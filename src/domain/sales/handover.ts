import { z } from 'zod'
import { customer } from '../customers/records.ts'

const textOrNull = z.string().nullable().catch(null)

const handoffOrigin = z.object({
  source: z.string(),
  refId: z.string(),
  refLabel: textOrNull,
  /** Its lines as the cart has taken them. */
  seen: z.array(z.string()).optional().catch(undefined),
})
/** The document that a cart came from. */
export type HandoffOrigin = z.output<typeof handoffOrigin>

/** What a customer has paid in advance for a document. It lies on their account, which pays so much of the sale. */
export const documentAdvance = z.object({ customerId: z.string(), amount: z.number() })

/**
 * What belongs to the cart in the till beside its lines: the document that handed it over, what the checkout starts with,
 * and what capabilities note of it. Plain data, since a parked cart takes it along.
 */
export const handover = z.object({
  origin: handoffOrigin.nullable().catch(null),
  /** How many pieces of each line, by its id, are the document's. */
  pieces: z.record(z.string(), z.number()).catch({}),
  /**
   * By capability, or by kind where it is about a document of that kind: this note goes when the document is taken out of
   * the cart.
   */
  noted: z.record(z.string(), z.unknown()).catch({}),
  /** The row of a parked cart, which grants the prices until the cart is sold. */
  heldId: textOrNull,
  customerId: textOrNull,
  /** As they were when the cart was handed over: without a line nobody else may know them. */
  customer: customer.nullable().catch(null),
  customerName: textOrNull,
  customerPhone: textOrNull,
  advance: documentAdvance.nullable().catch(null),
  extraFee: z.number().catch(0),
  extraFeeLabel: textOrNull,
  /** Off the whole document. */
  invoiceDiscount: z.number().catch(0),
  paymentMethod: z.enum(['cash', 'card', 'bankak', 'credit', 'split', 'wallet']).nullable().catch(null),
  notes: textOrNull,
})
export type Handover = z.output<typeof handover>

export const noHandover: Handover = handover.parse({})

export const isEmptyHandover = (cart: Handover): boolean =>
  JSON.stringify({ ...cart, heldId: null }) === JSON.stringify(noHandover)

type Line = { lineId: string; quantity: number }

/** The lines without the pieces that came from the document. */
export function withoutPieces<L extends Line>(
  lines: readonly L[],
  pieces: Handover['pieces'],
  withQuantity: (line: L, quantity: number) => L,
): L[] {
  return lines.flatMap((line) => {
    const own = pieces[line.lineId]
    if (own === undefined) return line
    const left = Math.round((line.quantity - own) * 10_000) / 10_000
    return left > 0 ? withQuantity(line, left) : []
  })
}
