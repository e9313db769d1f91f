/*
 * Runs the product import against a test store with a real server behind it, and reads the
 * products, the activity log and the books back to see what was written. The helpers build rows
 * and start runs; each test then compares the reported counts and refusals with what the store
 * holds. The tests share one store, so what one writes is still there for the next.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, expect, it } from 'vitest'
import { ApiClient } from '#src/core/api-client.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'
import { activityLogApi } from '../activity/activity-log.ts'
import type { ImportedFields, ImportedRow, ImportStockMode } from './imported-product.ts'
import { importProducts, importStart } from './product-import.ts'

let shop: TestStore
beforeAll(async () => {
  shop = await newStore()
})

/**
 * Each row gets an id of its own, by which refusals and written products are found again. A stock
 * of null means that the file says nothing about it.
 */
const create = (fields: Partial<ImportedFields>, stock_qty: number | null = null): ImportedRow => ({
  id: randomUUID(),
  action: 'create',
  fields: { name: 'شاي', ...fields },
  stock_qty,
})
/**
 * A new run id for each call keeps the idempotency keys apart, so that the same rows sent twice
 * are dealt with twice.
 */
const run = (rows: readonly ImportedRow[], stockMode: ImportStockMode = 'set') =>
  importProducts(shop.owner, { runId: randomUUID(), rows, stockMode }, importStart(), () => undefined)
const read = async (id: string) => (await shop.owner.select('products', { filters: { id: `eq.${id}` } }))[0]

it('writes what is sound and says beside each other row what is wrong with it', async () => {
  const units_json = [{ name: 'كرتون', factor: 12, price: null, barcode: '112' }]
  const taken = await newProduct(shop, { barcode: '111', units_json })
  // The order counts, as the reasons below are compared by place. ' 222 ' must come before '222':
  // it is stored without its spaces and makes the later row a duplicate within the file. '112'
  // belongs to a pack of the product made above, not to a product itself.
  const rows = [
    create({ barcode: ' 222 ', sell_price: 5.125, attrs: { brand: 'ليبتون' } }, 12.5),
    create({ barcode: '111' }),
    create({ barcode: '112' }),
    create({ barcode: '222' }),
    create({ name: ' ' }),
    create({ sell_price: -1 }),
    create({ expiry_date: '2027-31-12' }),
    create({ category_id: randomUUID() }),
    create({}, -3),
    { ...create({}), action: 'update' as const },
    { ...create({ barcode: '112' }), action: 'update' as const, id: taken.id },
    // No check knows it beforehand: the database refuses whatever is written with it.
    create({ name: 'شاي\u0000' }),
  ]
  // The last row makes the database refuse the batch, so it is halved until that row is alone:
  // 0-12, 6-12, 9-12, 11-12. One created product shows that the refused attempts left nothing
  // behind. Refused rows count as done too.
  const result = await run(rows)
  expect(result).toMatchObject({ done: 12, created: 1, updated: 0 })
  // Matched by id, so the test doesn't depend on the order of the refusals. The written row has
  // none and gives undefined.
  const reasons = new Map(result.failed.map(({ id, reason }) => [id, reason]))
  expect(rows.map(({ id }) => reasons.get(id))).toEqual([
    undefined,
    'الباركود مستخدم لمنتج آخر',
    'الباركود مستخدم لمنتج آخر',
    'الباركود مستخدم لمنتج آخر',
    'الاسم مطلوب',
    'سعر البيع سالب',
    'تاريخ الانتهاء غير مقروء',
    'القسم غير موجود',
    'الكمية غير صالحة',
    'المنتج لم يعد موجوداً',
    'الباركود لعبوة من هذا المنتج',
    'البيانات المرسلة غير صالحة',
  ])
  // The row named neither unit nor is_active: a new product gets both by default.
  expect(await read(rows[0]?.id ?? '')).toMatchObject({
    barcode: '222',
    sell_price: 5.125,
    stock_qty: 12.5,
    unit: 'قطعة',
    is_active: true,
    attrs: { brand: 'ليبتون' },
  })
  expect(await read(taken.id)).toMatchObject({ name: taken.name })
})

// Each product starts with 10 in stock: setting 4 gives 4, adding 4 gives 14, and null leaves 10.
it.each([
  ['sets the stock', 'set' as const, 4, 4],
  ['adds to the stock', 'add' as const, 4, 14],
  ['leaves the stock where the file says nothing', 'set' as const, null, 10],
])('an update %s, and changes only what the file names', async (_rule, stockMode, quantity, expected) => {
  // None of these but the season is named in the update. is_active is false so that an update
  // which filled in the default of a new product would show.
  const before = {
    sell_price: 9,
    barcode: randomUUID(),
    is_active: false,
    attrs: { season: 'شتاء', size: 1 },
  }
  const { id } = await newProduct(shop, { ...before, stock_qty: 10 })
  // Attributes are merged key by key: the season is replaced and the size stays.
  const fields = { name: 'اسم جديد', attrs: { season: 'صيف' } }
  expect(await run([{ id, action: 'update', fields, stock_qty: quantity }], stockMode)).toMatchObject({
    updated: 1,
    failed: [],
  })
  expect(await read(id)).toMatchObject({
    ...before,
    name: 'اسم جديد',
    stock_qty: expected,
    attrs: { season: 'صيف', size: 1 },
  })
  expect(await faultsInBooks(shop.id)).toEqual([])
})

it('has on record what a product was called and cost, whoever takes it back', async () => {
  const [water, devices] = (
    await Promise.all(['مياه', 'أجهزة'].map((name) => shop.owner.insert('categories', { name })))
  ).flat() as { id: string }[]
  const before = { name: 'ماء', barcode: '701', category_id: water?.id, sell_price: 1, wholesale_price: 0.9 }
  const { id } = await newProduct(shop, { ...before, stock_qty: 10 })
  // Renames the product and moves it outside the import, so that the import below has a name,
  // barcode and category to put back.
  const disguise = { name: 'تلفاز', barcode: '702', category_id: devices?.id }
  await shop.owner.update('products', disguise, { id: `eq.${id}` })
  await run([{ id, action: 'update', fields: { ...before, wholesale_price: 0.5 }, stock_qty: 4 }])
  // The same rows again change nothing: this run logs its own summary and no second product or
  // stock entry, though the product still counts as updated.
  await run([{ id, action: 'update', fields: { ...before, wholesale_price: 0.5 }, stock_qty: 4 }])
  const { rows } = await activityLogApi.search(shop.owner, { limit: 5 })
  // Newest first, so the rename comes last. The stock entry is the difference, 4 - 10 = -6.
  expect(rows.map(({ action, details }) => `${action}: ${details}`)).toEqual([
    'products_imported: جديد: 0، تحديث: 1',
    'products_imported: جديد: 0، تحديث: 1',
    'stock_adjusted: ماء: -6',
    'product_updated: ماء — الاسم: تلفاز ← ماء، الباركود: 702 ← 701، القسم: أجهزة ← مياه، سعر الجملة: 0.9 ← 0.5',
    'product_updated: تلفاز — الاسم: ماء ← تلفاز، الباركود: 701 ← 702، القسم: مياه ← أجهزة',
  ])
})

it('goes on at the first unwritten row after the line broke, and writes nothing twice', async () => {
  const known = await newProduct(shop, { stock_qty: 0 })
  // 621 rows make two batches, 0-500 and 500-621. The update stands last so that it falls into the
  // batch whose answer is lost.
  const rows = [
    ...Array.from({ length: 620 }, (_, index) => create({ name: `منتج ${index}` }, 1)),
    { id: known.id, action: 'update' as const, fields: { name: known.name }, stock_qty: 5 },
  ]
  // The second batch arrives, and its answer is lost.
  const client = new ApiClient(shop.owner.cfg, () => shop.owner.headers().Authorization?.slice(7) ?? null)
  let calls = 0
  // The server is called before the error is thrown, so the rows are written and only the reply is
  // missing. A plain Error isn't a refusal with status 400, so the batch isn't halved and the
  // import fails at once.
  client.rpc = async (...args: Parameters<ApiClient['rpc']>) => {
    const reply = await shop.owner.rpc(...args)
    if (++calls === 2) throw new Error('lost')
    return reply
  }
  const file = { runId: randomUUID(), rows, stockMode: 'add' as const }
  let progress = importStart()
  // A failed import returns nothing, so the last report is the only way to know where to go on.
  const report = (next: typeof progress) => {
    progress = next
  }
  await expect(importProducts(client, file, progress, report)).rejects.toThrow('lost')
  expect(progress).toMatchObject({ done: 500, created: 500 })
  // Going on at 500 with the same run id repeats the key of the lost batch. The server answers
  // with its counts without writing again: 500 + 120 created.
  expect(await importProducts(client, file, progress, report)).toMatchObject({ created: 620, updated: 1 })
  // Stock is added here, so a batch written twice would leave 10.
  expect(await read(known.id)).toMatchObject({ stock_qty: 5 })
  expect(await shop.owner.count('products', { name: 'like.منتج *' })).toBeGreaterThanOrEqual(620)
})
