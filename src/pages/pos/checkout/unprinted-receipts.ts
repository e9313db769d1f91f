import { z } from 'zod'
import { deviceRecord } from '#src/core/device-record.ts'
import type { ReceiptModel } from '#src/print/receipt-model.ts'

/** A receipt on its way to the printer. */
export type Paper = {
  saleId: string
  userId: string | null
  /** The sale still waits on this device, under a provisional number. */
  pending: boolean
  /** The tax authority's code belongs on it. */
  isSigned: boolean
  receipt: ReceiptModel
}

const paper = z.object({
  saleId: z.string(),
  userId: z.string().nullable(),
  pending: z.boolean(),
  isSigned: z.boolean(),
  receipt: z.custom<ReceiptModel>((value) => typeof value === 'object' && value !== null),
})

/** Of this window, so that none offers what another one is printing. */
const kept = deviceRecord<Paper[]>('vantu_pos_unprinted', z.array(paper), [], 'session')

let isLookedFor = false

/** What a reload takes from the printer is offered by the page that comes after it. */
export const unprintedReceipts = {
  keep: (paper: Paper): boolean => kept.write([...kept.read(), paper]),

  forget(saleId: string): void {
    const others = kept.read().filter((paper) => paper.saleId !== saleId)
    if (others.length > 0) kept.write(others)
    else kept.remove()
  },

  /** Of the page before this one; each is handed out once, and to nobody but its cashier. */
  leftBehind(userId: string | null): Paper[] {
    if (isLookedFor) return []
    isLookedFor = true
    const papers = kept.read()
    kept.remove()
    return papers.filter((paper) => paper.userId === userId)
  },
}
