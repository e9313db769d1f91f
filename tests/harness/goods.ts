/*
 * Posts stock movements to a test store with the server's own functions, all in one
 * `database().as` call made as the store's owner. The stock, the ledger entry and the cost
 * difference carry one fresh `sourceId`, which ties them together. `buy` is the short way to a
 * single purchase that renews the cost.
 */
import { randomUUID } from 'node:crypto'
import { account, postEntry } from '#server/posting/books/ledger.ts'
import { bookCostDifference, type Movement, moveStock } from '#server/posting/goods/stock.ts'
import { database, type TestStore } from './store.ts'

/** Moves goods with their entry, as every document of purchasing and stock does; what they are worth is owed to somebody. */
export async function moveGoods(store: TestStore, type: string, movements: readonly Movement[]) {
  const [owner] = (await store.owner.select('staff', { filters: { role: 'eq.owner' } })) as {
    user_id: string
  }[]
  const caller = {
    storeId: store.id,
    userId: String(owner?.user_id),
    role: 'owner',
    permissions: {},
    displayName: '',
    sessionId: null,
    deviceId: null,
    readOnly: false,
    address: null,
  }
  const sourceId = randomUUID()
  return database().as(caller, 'procedures', async (db) => {
    const moved = await moveStock(db, { type, sourceId }, movements)
    // Needs the answer of `moveStock` first, as the debit is the sum of the moved values: 30 and
    // 20 give 50.
    await postEntry(db, {
      sourceType: type,
      sourceId,
      description: type,
      lines: [
        { account: account.inventory, debit: moved.reduce((sum, { value }) => sum + value, 0) },
        { account: account.payables, balances: true },
      ],
    })
    await bookCostDifference(db, { sourceId }, moved)
    return moved
  })
}

export const buy = (store: TestStore, productId: string, quantity: number, unitCost: number) =>
  moveGoods(store, 'purchase', [{ productId, quantity, unitCost, renewsCost: true }])
