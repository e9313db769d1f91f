import { openDurableDb, openOfflineDb } from '#src/offline/database.ts'
import { browserHost } from '#src/offline/host.ts'
import type { SaleItemPayload, SalePayload, SubmitSaleInput } from './sale-payload.ts'
import type { SubmitSaleResult } from './submit-sale.ts'

/** A sale that has been sent and not answered, as it was handed over. */
export type SaleUnderWay = {
  tenantId: string
  userId: string | null
  input: SubmitSaleInput
  sale: SalePayload
  items: SaleItemPayload[]
  /** Found out after the page that sent it was gone. */
  outcome?: { sold: SubmitSaleResult } | { refusal: string }
}

const prefixOf = (tenantId: string) => `${tenantId}:sale_under_way:`

const keyOf = ({ tenantId, sale }: SaleUnderWay) => prefixOf(tenantId) + sale.id

/** On the device, in no queue: nothing but its own page, or the next one, may send it. */
export const salesUnderWay = {
  /** Resolves when it is on the disk. */
  async keep(sale: SaleUnderWay): Promise<void> {
    const db = await openDurableDb()
    await db.kv.put({ key: keyOf(sale), value: sale })
  },

  async forget(sale: SaleUnderWay): Promise<void> {
    const db = await openOfflineDb()
    await db.kv.delete(keyOf(sale))
  },

  async isKept(sale: SaleUnderWay): Promise<boolean> {
    const db = await openOfflineDb()
    return (await db.kv.get(keyOf(sale))) !== undefined
  },

  /** False when the page that sent it has told its cashier meanwhile. */
  async writeOutcome(sale: SaleUnderWay): Promise<boolean> {
    const db = await openDurableDb()
    return db.transaction('rw', db.kv, async () => {
      const isKept = (await db.kv.get(keyOf(sale))) !== undefined
      if (isKept) await db.kv.put({ key: keyOf(sale), value: sale })
      return isKept
    })
  },

  async list(tenantId: string): Promise<SaleUnderWay[]> {
    const db = await openOfflineDb()
    const entries = await db.kv.where('key').startsWith(prefixOf(tenantId)).toArray()
    return entries.map(({ value }) => value as SaleUnderWay)
  },
}

const lockOf = ({ sale }: SaleUnderWay) => `vantu_sale:${sale.id}`

/** The same cart pressed twice, or taken back in two windows, is sent one time after the other. */
export const whileSelling = <T>(sale: SaleUnderWay, run: () => Promise<T>): Promise<T> =>
  browserHost.locks?.request(lockOf(sale), run) ?? run()

/** Null while a living page is selling it. Pages without locks may both send it: the server sells it once. */
export const unlessSelling = <T>(sale: SaleUnderWay, run: () => Promise<T>): Promise<T | null> =>
  browserHost.locks?.request(lockOf(sale), { ifAvailable: true }, (lock) => (lock ? run() : null)) ?? run()
