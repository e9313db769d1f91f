/*
 * Runs the catalogue's product functions against test stores: listing and its figures, saving with
 * stock adjustments, deleting, name and barcode look-ups, label changes and withdrawals of
 * testers. Each group creates its own store in beforeAll, and the tests of the second group share
 * theirs, so the products of earlier tests are still there in later ones. Expected totals rest on
 * the defaults of newProduct wherever a test does not set a field itself.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { allDatesRange, dayRange } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { newId } from '#src/core/new-id.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'
import { fetchProductStats } from './product-stats.ts'
import { postStockDelta, productFormAdjustReason, updateProduct } from './product-stock.ts'
import { type ProductFilter, type ProductInput, productsApi } from './products.ts'
import { quickProductInput } from './quick-product.ts'
import type { ProductRecord } from './records.ts'
import { fetchTesterWithdrawals, testerReason } from './testers.ts'

/**
 * Goes through quickProductInput, so numbers start as the text a form holds; the quantity '7'
 * becomes the opening stock. The patch is spread last and wins.
 */
const input = (patch: Partial<ProductInput> = {}): ProductInput => ({
  ...quickProductInput(
    {
      name: 'حبر',
      sellPrice: '12.5',
      cost: '8',
      barcode: '',
      isService: false,
      quantity: '7',
      categoryId: '',
    },
    'قطعة',
  ),
  ...patch,
})

describe('the list', () => {
  let shop: TestStore
  beforeAll(async () => {
    shop = await newStore()
    // Stock equal to min_stock, here 5 of 5, already counts as low.
    await newProduct(shop, {
      name: 'شاي أخضر',
      barcode: '6281',
      scientific_name: 'Camellia',
      min_stock: 5,
      stock_qty: 5,
    })
    await newProduct(shop, { name: 'شاي أحمر', min_stock: 5, stock_qty: 0, cost_price: 2 })
    // Out of sale, yet it still appears in the list and counts in the figures.
    await newProduct(shop, {
      name: 'سكر ٥ كجم',
      barcode: '6282',
      stock_qty: 30,
      cost_price: 1.5,
      is_active: false,
    })
    // A service without stock: the low filter leaves it out, while the out filter looks only at
    // the quantity and shows it.
    await newProduct(shop, { name: 'توصيل', stock_qty: 0, is_service: true })
  })
  const find = async (filter: Partial<ProductFilter>) => {
    // With two rows to a page, the unfiltered case gets two names beside a total of 4, which shows
    // that the total counts all matches and not the page.
    const query = { stock: 'all', search: '', date: allDatesRange, page: 0, pageSize: 2, ...filter } as const
    const { rows, total } = await productsApi.page(shop.owner, query)
    // Total and names go into one array, so that a single toEqual checks the count, the rows and
    // their order.
    return [total, ...rows.map(({ name }) => name)]
  }

  it.each<[string, Partial<ProductFilter>, (string | number)[]]>([
    ['everything, newest first, page by page', {}, [4, 'توصيل', 'سكر ٥ كجم']],
    ['what runs low, but no services', { stock: 'low' }, [2, 'شاي أحمر', 'شاي أخضر']],
    ['what was searched for among that', { stock: 'low', search: 'أخضر' }, [1, 'شاي أخضر']],
    ['what is out', { stock: 'out' }, [2, 'توصيل', 'شاي أحمر']],
    ['what has no barcode', { stock: 'no_barcode', search: 'شاي' }, [1, 'شاي أحمر']],
    ['a part of the scientific name', { search: 'camel' }, [1, 'شاي أخضر']],
    ['a barcode in Arabic digits', { search: '٦٢٨٢' }, [1, 'سكر ٥ كجم']],
    ['a name with such digits', { search: 'سكر ٥' }, [1, 'سكر ٥ كجم']],
    ['nothing of other days', { date: dayRange('2020-02-03') }, [0]],
  ])('shows %s', async (_what, filter, expected) => {
    expect(await find(filter)).toEqual(expected)
  })

  it('has figures that agree with its filters', async () => {
    // The stock value is quantity times cost: 5 × 6 for the green tea, whose cost is the default,
    // and 30 × 1.5 for the inactive sugar, 75 in all. The other two hold no stock and add nothing.
    expect(await fetchProductStats(shop.owner, allDatesRange)).toEqual({
      total: 4,
      low: 2,
      out: 2,
      noBarcode: 2,
      stockValue: 5 * 6 + 30 * 1.5,
    })
    expect(await fetchProductStats(shop.owner, dayRange('2020-02-03'))).toMatchObject({
      total: 0,
      stockValue: 0,
    })
  })
})

describe('a product', () => {
  let shop: TestStore
  beforeAll(async () => {
    shop = await newStore()
  })

  it('that is sent again after a lost answer is there once, with its stock', async () => {
    // The id is made here, and that is what lets createMany send an upsert: the second create then
    // writes over the first product. Without ids it would be a plain insert. The stock has to stay
    // 7 and not become 14.
    const product = input({ id: newId(), barcode: '555' })
    await productsApi.create(shop.owner, product)
    const again = await productsApi.create(shop.owner, { ...product, name: 'حبر أسود' })
    expect(again).toMatchObject({ id: product.id, name: 'حبر أسود', stock_qty: 7 })
    // The product's own id is left out of the count, so true would mean that a second product
    // holds 555.
    expect(await productsApi.barcodeExists(shop.owner, '555', product.id)).toBe(false)
    expect(await faultsInBooks(shop.id)).toEqual([])
  })

  it('may not have the barcode of another product, nor of its packs', async () => {
    const packs = [{ name: 'كرتون', factor: 12, price: null, barcode: '9001' }]
    const { id } = await newProduct(shop, { barcode: '900', units_json: packs })
    // 90 and 90010 are near misses. The search in units_json also matches parts of a text, so 90
    // finds this product through 9001, and only the exact comparison afterwards drops it again.
    // 900 is taken by the product itself, 9001 by its pack.
    const codes = ['90', '900', '9001', '90010']
    expect(await productsApi.takenBarcodes(shop.owner, codes)).toEqual(['900', '9001'])
    expect(await productsApi.takenBarcodes(shop.owner, codes, [id])).toEqual([])
  })

  it('is saved without its stock, whose difference is an adjustment', async () => {
    // The patch below does not mention the picture, so toRow writes neither picture column and the
    // path must survive the save.
    const picture = `/media/${shop.id}/0`
    const { id } = await newProduct(shop, { stock_qty: 10, image_path: picture })
    const opened = (await productsApi.get(shop.owner, id)) as ProductRecord
    const stock = { delta: -2.5, reason: productFormAdjustReason }
    // 10 - 2.5 leaves 7.5. The empty price_tiers are sent as null by toRow and come back as an
    // empty list.
    const saved = await updateProduct(shop.owner, {
      opened,
      patch: { price_tiers: [], sell_price: 3 },
      stock,
    })
    expect(saved).toMatchObject({ stock_qty: 7.5, sell_price: 3, price_tiers: [], image_path: picture })
    // The reason is spelled out instead of taken from the constant, so that a change of the stored
    // text is noticed here.
    expect(
      await shop.owner.select('stock_adjustments', { filters: { product_id: `eq.${id}` } }),
    ).toMatchObject([{ type: 'remove', quantity: 2.5, reason: 'تعديل من نموذج المنتج' }])
    // Only 7.5 are left, so taking 8 is refused.
    const tooMuch = { delta: -8, reason: productFormAdjustReason }
    await expect(
      updateProduct(shop.owner, { opened, patch: { name: 'قلم' }, stock: tooMuch }),
    ).rejects.toThrow(/^حُفظت بيانات المنتج لكن تعذّر تعديل الرصيد: /)
    // The name was written before the adjustment failed and is not rolled back, while the stock
    // stays as it was.
    expect(await productsApi.get(shop.owner, id)).toMatchObject({ name: 'قلم', stock_qty: 7.5 })
  })

  it('is deleted while nothing but its opening has moved, and afterwards only taken out of sale', async () => {
    const [fresh, sold] = [await newProduct(shop), await newProduct(shop)]
    // One sale is enough to make the server refuse the deletion with a 409, which remove answers
    // by deactivating the product.
    await sell(shop.owner, saleOf([{ product: sold, quantity: 1 }]))
    expect(await productsApi.remove(shop.owner, fresh.id)).toBe('deleted')
    expect(await productsApi.get(shop.owner, fresh.id)).toBeNull()
    expect(await productsApi.remove(shop.owner, sold.id)).toBe('deactivated')
    expect(await productsApi.get(shop.owner, sold.id)).toMatchObject({ is_active: false, stock_qty: 99 })
    // Only a 409 leads to deactivation; a refusal for lack of rights is thrown on to the caller.
    await expect(productsApi.remove(await shop.as('cashier'), sold.id)).rejects.toMatchObject({ status: 403 })
  })

  it('is found by names with every sign in them', async () => {
    // Quotes, a backslash, a comma and brackets would each break an unquoted in.(…) filter.
    const names = ['حجم 5" (كبير)', 'أ\\ب, ج', 'عادي']
    // The last name is created twice, yet must be answered once.
    for (const name of [...names, 'عادي']) await newProduct(shop, { name })
    // The padded name is trimmed and merged with its double, the unknown one finds nothing and the
    // empty one is dropped before the query.
    const found = await productsApi.existingNames(shop.owner, [...names, ' عادي ', 'غيرها', ''])
    // The query asks for no order, so both sides are sorted.
    expect(found.sort()).toEqual([...names].sort())
  })

  it('belongs to the family of its own name alone', async () => {
    const variant = { color: 'أحمر', size: 'L' }
    // All three names begin with the same text and pass the like filter. The second has a longer
    // base name and the third was given neither colour nor size, so only the first remains.
    await newProduct(shop, { name: 'قميص (قطن) - أحمر - L', ...variant })
    await newProduct(shop, { name: 'قميص (قطن) رجالي - أحمر - L', ...variant })
    await newProduct(shop, { name: 'قميص (قطن)' })
    const family = await productsApi.variantFamily(shop.owner, 'قميص (قطن)')
    expect(family.map(({ name }) => name)).toEqual(['قميص (قطن) - أحمر - L'])
  })

  it('needs a new label after another price or tax, not because it was sold', async () => {
    // A store of its own, since changedSince would also list products that the other tests have
    // just made.
    const store = await newStore()
    const [sold, repriced, taxed] = [
      await newProduct(store, { barcode: '1' }),
      await newProduct(store, { barcode: '2' }),
      await newProduct(store, { barcode: '3' }),
    ]
    const [rate] = (await store.owner.insert('tax_rates', { name: 'صفرية', kind: 'zero' })) as {
      id: string
    }[]
    // New products count as changed too. Setting the time back to 2020 leaves only what happens
    // below to bring a label up to today.
    await database().platform(
      (db) =>
        db.rows`update store.products set label_changed_at = '2020-01-01' where tenant_id = ${store.id}`,
    )
    await sell(store.owner, saleOf([{ product: sold, quantity: 1 }]))
    await productsApi.update(store.owner, repriced.id, { sell_price: 11 })
    // Changed last, so it comes first in the answer, ahead of the repriced one.
    await productsApi.update(store.owner, taxed.id, { tax_rate_id: rate?.id })
    const changed = await productsApi.changedSince(store.owner, todayIso())
    expect(changed.map(({ id }) => id)).toEqual([taxed.id, repriced.id])
  })

  it('given away shows with its cost and its note', async () => {
    const { id, name } = await newProduct(shop, { cost_price: 1.115 })
    // The note is trimmed and follows a fixed prefix in the stored reason.
    await postStockDelta(shop.owner, { productId: id, delta: -3, reason: testerReason(' للواجهة ') })
    expect(await fetchTesterWithdrawals(shop.owner, allDatesRange)).toMatchObject([
      { product_name: name, quantity: 3, cost_value: 3.35, reason: 'تستر/عيّنة: للواجهة' },
    ])
    // 3 × 1.115 is 3.345. The call above rounds it to 3.35 by default, and the 3 here keeps the
    // third decimal.
    expect(await fetchTesterWithdrawals(shop.owner, allDatesRange, 3)).toMatchObject([{ cost_value: 3.345 }])
  })
})
