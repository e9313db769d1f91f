/**
 * What a cart has seen of a document whose lines have no rows of their own. The server makes the same marks of what stands
 * there by the time of the sale, and refuses to sell what is another by then.
 */
const mark = (...facts: unknown[]) => JSON.stringify(facts)

type QuotedLine = { product_id?: string; quantity?: number; unit_price?: number; discount?: number }

export const quotationMarks = (lines: readonly QuotedLine[]): string[] =>
  lines.map(({ product_id = '', quantity = 1, unit_price = 0, discount = 0 }) =>
    mark(product_id, quantity, unit_price, discount),
  )

export const visitMarks = (visit: { doctor_id: string | null; service_product_id: string | null }) => [
  mark(visit.doctor_id, visit.service_product_id),
]
