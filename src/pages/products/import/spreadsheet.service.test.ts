/*
 * Runs product lists through the import, from the file's text to the stored rows, and checks what
 * the store holds afterwards. A file first goes through `analyze`, which reads it and compares it
 * with the products stored at that moment, then through `write`, which starts the import and
 * carries it out. Keeping the two apart lets a test change the store between preview and writing.
 * The spreadsheet cases share one store and must leave it as they found it; the other two tests
 * make their own.
 */
import { beforeAll, expect, it } from 'vitest'
import { categoriesApi } from '#src/domain/catalogue/categories.ts'
import { importStart } from '#src/domain/catalogue/product-import.ts'
import { productsApi } from '#src/domain/catalogue/products.ts'
import { toCsv } from '#src/ui/csv.ts'
import { readText } from '#src/ui/file-field.tsx'
import { allComputers, everyColumn, savedAgain } from '#tests/harness/spreadsheet.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'
import { productsFile } from '../list/product-export.ts'
import { analyzeProductImport, type ProductImportAnalysis } from './analyze-import.ts'
import { runProductImport, startImport } from './run-import.ts'

/** What spreadsheets like to change. No day of these says by itself in which order it is written. */
const goods = [
  { name: 'شاي', barcode: '000005', sell_price: 4.3478, stock_qty: 1250.5, expiry_date: '2027-01-05' },
  { name: 'سكر', barcode: '5', sell_price: 1250, stock_qty: 453, expiry_date: '2027-02-03' },
  { name: 'ملح', barcode: '000007', sell_price: 0.25, stock_qty: 7, expiry_date: '2028-11-12' },
  { name: 'زيت، "بكر"', barcode: '6281000123456', wholesale_price: 1026.78, stock_qty: 0, size: '42.50' },
  { name: 'قميص', barcode: '12-3', size: '4-5', color: 'أحمر', attrs: { season: 'صيف', brand: 'B' } },
  { name: 'قميص', barcode: '0012-4', size: '1/2', description: 'سطر\nآخر' },
  { name: 'حذاء', barcode: '0062810', size: '012', warranty_months: 12 },
  { name: '=1+1', barcode: null, stock_qty: 3 },
  { name: 'عصير ٥٠٠ مل', barcode: null, sell_price: 2.5, description: 'عبوة ٥٠٠ مل' },
  { name: 'قميص قطن - أبيض - L', barcode: null, color: 'أبيض', size: 'L' },
  { name: 'توصيل', barcode: null, is_service: true, stock_qty: 0 },
]

let shop: TestStore
beforeAll(async () => {
  shop = await newStore()
  // The category has to exist before the goods, because its id goes into each of them.
  const category = await categoriesApi.createMany(shop.owner, ['أغذية ١'])
  for (const product of goods) await newProduct(shop, { ...product, category_id: category[0]?.id })
})

/**
 * Leaves out the two timestamps, so that a product written again with the same values still counts
 * as unchanged. Sorting by id keeps the comparison free of the order in which rows are returned.
 */
const stored = async () =>
  (await productsApi.all(shop.owner))
    .map(({ updated_at: _, label_changed_at: __, ...product }) => product)
    .toSorted((one, other) => one.id.localeCompare(other.id))

/**
 * The products are read when this is called, so the analysis knows nothing of what is sold or
 * renamed later.
 */
async function analyze({ owner }: TestStore, file: Blob) {
  const { text, isLossy } = await readText(file)
  const store = {
    products: await productsApi.forImport(owner),
    categories: ['أغذية ١'],
    // A rate of 15 for whatever is asked: a price of 11.50 with tax becomes 11.50 / 1.15 = 10.
    taxRate: () => 15,
  }
  return analyzeProductImport(text, store, { isLossy })
}

/**
 * `startImport` must finish first, since the run needs what it returns.
 */
async function write({ owner }: TestStore, analysis: ProductImportAnalysis) {
  const started = await startImport(owner, analysis, 'set')
  return runProductImport(owner, analysis, started, importStart(), () => undefined)
}

const importFile = async (file: Blob) => write(shop, await analyze(shop, file))

it.each(allComputers)('a catalogue comes back whole from a spreadsheet: %s', async (computer) => {
  const before = await stored()
  const exported = toCsv(productsFile(await productsApi.all(shop.owner), everyColumn))
  const saved = savedAgain(exported, computer)
  // No product created and all of the goods updated means that each row found its own product
  // again, those without a barcode too.
  expect(await importFile(saved)).toMatchObject({ created: 0, updated: goods.length, failed: [] })
  expect(await stored()).toEqual(before)

  // Opened and saved once more, codes are lost that no one can restore: their rows are refused, and nothing is changed.
  const { created, failed } = await importFile(savedAgain((await readText(saved)).text, computer))
  expect(created).toBe(0)
  // Cuts a name at the first ' - ', so that colour and size do not matter here. Both lists are in
  // sorted order, whatever order the rows failed in.
  expect(failed.map(({ name }) => name.split(' - ')[0]).toSorted()).toEqual([
    'زيت، "بكر"',
    'سكر',
    'شاي',
    'قميص',
  ])
  expect(await stored()).toEqual(before)
  // Neither import posted a stock adjustment: writing back the same quantity is no movement.
  expect(await shop.owner.count('stock_adjustments')).toBe(0)
})

it('leaves what others do after the preview, and makes a list that two people import at once but once', async () => {
  const store = await newStore()
  const tea = await newProduct(store, { name: 'شاي', barcode: '1', stock_qty: 9 })
  // Odd rows get a barcode, from 1001 to 1299, and even rows get none, so half of the list can be
  // recognised only without a code.
  const added = Array.from({ length: 300 }, (_, index) => `منتج ${index},${index % 2 ? 1000 + index : ''},1`)
  const file = new Blob([['الاسم,الباركود,الكمية', 'شاي,1,9', ...added].join('\n')])
  // Both previews are made before anything is written, so both take the 300 products for new.
  const previews = [await analyze(store, file), await analyze(store, file)]
  const sold = { product_id: tea.id, type: 'remove', quantity: 2, reason: null } as const
  await store.owner.rpc('post_stock_adjustment', { p_adj: sold })
  await store.owner.update('products', { name: 'شاي أخضر' }, { id: `eq.${tea.id}` })

  const written = await Promise.all(previews.map((preview) => write(store, preview)))
  // Either import may come first, hence the sorting: one makes all 300 and the other none.
  expect(written.map(({ created }) => created).toSorted()).toEqual([0, 300])
  expect(await store.owner.count('products')).toBe(301)
  const [kept] = await store.owner.select('products', { filters: { id: `eq.${tea.id}` } })
  // The file still says 9 and the old name, but the removal of 2 leaves 9 - 2 = 7 and the new name
  // stays.
  expect(kept).toMatchObject({ name: 'شاي أخضر', stock_qty: 7 })
})

it('a supplier’s list that comes again makes nothing twice, and changes no name', async () => {
  const store = await newStore()
  // The last two lines are the supplier's totals, 5 × 10 + 6 × 10 = 110 and 15% of it, 16.5. They
  // must become neither products nor failures.
  const list = [
    'كود الصنف,الصنف,اللون,المقاس,الكمية,السعر (Incl. VAT)',
    'S-1,قميص قطن,أبيض,L,5,11.50',
    'S-2,قميص قطن,أبيض,XL,6,11.50',
    ',صافي القيمة,,,11,110',
    ',ضريبة القيمة المضافة,,,,16.5',
  ]
  // The second round cuts off the code column, so the same list has to be recognised without
  // barcodes.
  for (const first of [0, 1]) {
    const lines = list.map((line) => line.split(',').slice(first).join(','))
    // Another garment in the second round, or its rows could match the products made in the first.
    const name = (line: string) => (first ? line.replace('قميص', 'معطف') : line)
    const file = new Blob([lines.map(name).join('\n')])
    expect(await write(store, await analyze(store, file))).toMatchObject({ created: 2, failed: [] })
    const made = await productsApi.all(store.owner)
    expect(await write(store, await analyze(store, file))).toMatchObject({ created: 0, updated: 2 })
    // Quantity is compared too: a repeated list must leave 5 and 6 as they are, not add them
    // again.
    const names = (products: typeof made) => products.map((one) => [one.name, one.sell_price, one.stock_qty])
    expect(names(await productsApi.all(store.owner))).toEqual(names(made))
  }
  const products = await store.owner.select('products', {
    select: 'name,barcode,sell_price',
    order: 'name.asc',
  })
  expect(products).toEqual([
    { name: 'قميص قطن - أبيض - L', barcode: 'S-1', sell_price: 10 },
    { name: 'قميص قطن - أبيض - XL', barcode: 'S-2', sell_price: 10 },
    { name: 'معطف قطن - أبيض - L', barcode: null, sell_price: 10 },
    { name: 'معطف قطن - أبيض - XL', barcode: null, sell_price: 10 },
  ])
})
