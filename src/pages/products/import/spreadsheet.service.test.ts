import { beforeAll, expect, it } from 'vitest'
import { categoriesApi } from '#src/domain/catalogue/categories.ts'
import { importStart } from '#src/domain/catalogue/product-import.ts'
import { productsApi } from '#src/domain/catalogue/products.ts'
import { toCsv } from '#src/ui/csv.ts'
import { readTextFile } from '#src/ui/file-field.tsx'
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
  { name: 'توصيل', barcode: null, is_service: true, stock_qty: 0 },
]

let shop: TestStore
beforeAll(async () => {
  shop = await newStore()
  const category = await categoriesApi.createMany(shop.owner, ['أغذية'])
  for (const product of goods) await newProduct(shop, { ...product, category_id: category[0]?.id })
})

const stored = async () =>
  (await productsApi.all(shop.owner))
    .map(({ updated_at: _, label_changed_at: __, ...product }) => product)
    .toSorted((one, other) => one.id.localeCompare(other.id))

const analyze = async ({ owner }: TestStore, text: string) =>
  analyzeProductImport(text, {
    products: await productsApi.forImport(owner),
    categories: ['أغذية'],
    taxRate: () => 15,
  })

async function write({ owner }: TestStore, analysis: ProductImportAnalysis) {
  const started = await startImport(owner, analysis, 'set')
  return runProductImport(owner, analysis, started, importStart(), () => undefined)
}

const importFile = async (text: string) => write(shop, await analyze(shop, text))

it.each(allComputers)('a catalogue comes back whole from a spreadsheet: %s', async (computer) => {
  const before = await stored()
  const exported = toCsv(productsFile(await productsApi.all(shop.owner), everyColumn))
  const text = await readTextFile(savedAgain(exported, computer))
  expect(await importFile(text)).toMatchObject({ created: 0, updated: goods.length, failed: [] })
  expect(await stored()).toEqual(before)

  // Opened and saved once more, codes are lost that no one can restore: their rows are refused, and nothing is changed.
  const { created, failed } = await importFile(await readTextFile(savedAgain(text, computer)))
  expect(created).toBe(0)
  expect(failed.map(({ name }) => name).toSorted()).toEqual(['زيت، "بكر"', 'سكر', 'شاي', 'قميص'])
  expect(await stored()).toEqual(before)
  expect(await shop.owner.count('stock_adjustments')).toBe(0)
})

it('leaves sold what is sold after the preview, and makes a list that two people import at once but once', async () => {
  const store = await newStore()
  const tea = await newProduct(store, { name: 'شاي', barcode: '1', stock_qty: 9 })
  const added = Array.from({ length: 300 }, (_, index) => `منتج ${index},${1000 + index},1`)
  const text = ['الاسم,الباركود,الكمية', 'شاي,1,9', ...added].join('\n')
  const previews = [await analyze(store, text), await analyze(store, text)]
  const sold = { product_id: tea.id, type: 'remove', quantity: 2, reason: null } as const
  await store.owner.rpc('post_stock_adjustment', { p_adj: sold })

  const written = await Promise.all(previews.map((preview) => write(store, preview)))
  expect(written.map(({ created }) => created).toSorted()).toEqual([0, 300])
  expect(await store.owner.count('products')).toBe(301)
  const [kept] = await store.owner.select('products', { filters: { id: `eq.${tea.id}` } })
  expect(kept).toMatchObject({ stock_qty: 7 })
})
