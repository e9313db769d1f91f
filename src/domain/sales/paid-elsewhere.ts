import { z } from 'zod'
import { ApiError } from '#src/core/api-error.ts'
import { cartStore } from '../cart/cart-store.ts'
import { takeOutDocuments } from './cart-handoff.ts'
import type { SourceDocument } from './sale-payload.ts'

const refusalDetails = z.object({ documents: z.array(z.object({ kind: z.string(), id: z.string() })) })

/** The documents of a refused sale that another one has paid meanwhile, or that somebody has cancelled. */
export const paidElsewhere = (error: unknown): SourceDocument[] =>
  error instanceof ApiError && error.code === 'document_paid'
    ? (refusalDetails.safeParse(error.details).data?.documents ?? [])
    : []

/** Leaves the rest of the cart to be sold, where it is still the one that was refused. */
export function takeOutPaid(saleId: string, documents: readonly SourceDocument[]): void {
  if (cartStore.getState().saleId === saleId) takeOutDocuments(documents)
}
