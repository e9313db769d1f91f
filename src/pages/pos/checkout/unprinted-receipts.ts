import { z } from 'zod'
import { createStore } from 'zustand'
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

/** Where no printer ever answers, the last ones are enough: all others are in the list of sales. */
const most = 50

type Papers = { underWay: readonly Paper[]; unprinted: readonly Paper[] }

/** What a page before this one left is unprinted: a reload took it from the printer. */
export const paperStore = createStore<Papers>(() => ({ underWay: [], unprinted: kept.read() }))

paperStore.subscribe(({ underWay, unprinted }) => {
  const all = [...unprinted, ...underWay]
  if (all.length > 0) kept.write(all)
  else kept.remove()
})

const without = (papers: readonly Paper[], saleId: string) => papers.filter((one) => one.saleId !== saleId)

/** Receipts from the sale to the paper. One that does not get there is offered until it is printed or put away. */
export const unprintedReceipts = {
  keep: (paper: Paper): void => paperStore.setState(({ underWay }) => ({ underWay: [...underWay, paper] })),

  printed: (saleId: string): void =>
    paperStore.setState(({ underWay, unprinted }) => ({
      underWay: without(underWay, saleId),
      unprinted: without(unprinted, saleId),
    })),

  failed: (paper: Paper): void =>
    paperStore.setState(({ underWay, unprinted }) => ({
      underWay: without(underWay, paper.saleId),
      unprinted: [...without(unprinted, paper.saleId), paper].slice(-most),
    })),

  putAway: (papers: readonly Paper[]): void =>
    paperStore.setState(({ unprinted }) => ({ unprinted: unprinted.filter((one) => !papers.includes(one)) })),
}
