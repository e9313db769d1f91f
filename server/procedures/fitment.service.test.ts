/*
 * Looks up parts by vehicle and by number, then checks how sales per vehicle are counted. The
 * parts are made once, and each name begins with its own letter, so an expected result such as
 * "ac" states both which parts are found and in what order. The lookups must run before the test
 * that sells out, switches off and edits some of these parts. The last test brings its own goods
 * and reads only sales that name a vehicle.
 */
import { beforeAll, expect, it } from 'vitest'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

type Row = Record<string, unknown>
/**
 * Years are text, as typed into a form; left empty they set no limit.
 */
const fits = (make: string, model: string, year_from = '', year_to = '') => ({
  make,
  model,
  year_from,
  year_to,
  engine: '',
})

let shop: TestStore
const parts: Record<string, TestProduct> = {}

beforeAll(async () => {
  shop = await newStore({ type: 'spare_parts' })
  // The awkward spellings are the point: years in Arabic digits or the wrong way round, part
  // numbers as a list or as one text with an Arabic comma, and a part that fits a whole make under
  // two spellings but must be listed once. Only the oil is out of stock, so it comes last wherever
  // it is found.
  const goods: Record<string, Row> = {
    'a pad': {
      attrs: { fitment: [fits('Toyota', 'Land Cruiser', '٢٠٠٨', '2015')], oem_numbers: ['04465-YZZ57'] },
    },
    'b filter': {
      attrs: { fitment: [fits('TOYOTA', 'Land Cruiser Prado')], oem_numbers: '90915-yzzd4، 15601' },
    },
    'c oil': { attrs: { fitment: [fits('تويوتا', ''), fits('toyota', '')] }, stock_qty: 0 },
    'd bulb': { attrs: { fitment: [fits('', 'RAV-4', '2020', '2010')] }, barcode: 'ab-12 x' },
    'e belt': { attrs: { fitment: [fits('Mazda', '323')] }, barcode: '6281000123456' },
    'f bolt': {},
  }
  for (const [name, product] of Object.entries(goods))
    parts[name] = await newProduct(shop, { name, ...product })
})

const names = (rows: unknown) => (rows as Row[]).map((row) => String(row.name)[0]).join('')

// The pad is for exactly "Land Cruiser", so asking for that name leaves out the Prado filter,
// while "land cru" matches both. The oil has no model and fits any Toyota. In 2016 the pad drops
// out, as its years end in 2015. The model 323 must not answer to 3, and signs must not act as
// wildcards.
it.each([
  ['a model by its very name, with what fits the whole make', 'toyota', 'LAND cruiser', null, 'ac'],
  ['a beginning of it, where no model is called so', 'Toyota', 'land cru', null, 'abc'],
  ['the make alone', ' Toyota ', null, null, 'abc'],
  ['a year outside', 'Toyota', 'Land Cruiser', 2016, 'c'],
  ['a year at the edge, written in Arabic digits', 'Toyota', 'Land Cruiser', 2008, 'ac'],
  ['the model alone, written another way, with its years the wrong way round', null, 'rav 4', 2015, 'd'],
  ['a number that another one begins with', 'Mazda', '3', null, ''],
  ['nothing', '', ' ', 2015, ''],
  ['signs alone', '%', '_', null, ''],
])('finds parts by %s', async (_rule, p_make, p_model, p_year, expected) => {
  expect(names(await shop.owner.rpc('products_by_fitment', { p_make, p_model, p_year }))).toBe(expected)
})

// A beginning is enough from three characters on: 0446 finds the pad, 04 would have to be a whole
// number. Hyphens, spaces and case don't matter, for barcodes either.
it.each([
  ['04465yzz57', 'a'],
  ['0446', 'a'],
  ['04', ''],
  ['90915 YZZD4', 'b'],
  ['15601', 'b'],
  ['AB12X', 'd'],
  ['6281000123456', 'e'],
  ['%', ''],
])('finds parts by the number %s', async (p_q, expected) => {
  expect(names(await shop.owner.rpc('products_by_part_number', { p_q }))).toBe(expected)
})

it('lists what is in stock first, as soon as it is, and forgets what is no longer sold', async () => {
  const pad = parts['a pad'] as TestProduct
  const find = async () =>
    names(await shop.owner.rpc('products_by_fitment', { p_make: 'Toyota', p_model: null }))
  // Sells the whole stock of the pad, which moves it behind the filter; among parts that are out
  // of stock the name decides, so it still precedes the oil.
  await sell(shop.owner, saleOf([{ product: pad, quantity: 100 }]))
  expect(await find()).toBe('bac')
  await shop.owner.update('products', { is_active: false }, { id: `eq.${parts['b filter']?.id}` })
  expect(await find()).toBe('ac')
  // Only the fitment is cleared. The part numbers in the same attrs must survive, which the search
  // by number below proves.
  await shop.owner.update('products', { attrs: { fitment: null } }, { id: `eq.${pad.id}` })
  expect(await find()).toBe('c')
  expect(names(await shop.owner.rpc('products_by_part_number', { p_q: '04465-YZZ57' }))).toBe('a')
})

it('counts parts for vehicles, without labour, and takes off what came back or was voided', async () => {
  const part = await newProduct(shop, { name: 'قطعة', sell_price: 50 })
  const labour = await newProduct(shop, { name: 'أجرة', sell_price: 30, is_service: true })
  // Each sale takes 2 parts at 50 and labour at 30; only the 100 for the parts may reach the
  // report.
  const sold = (vehicle: Row, quantity = 2) =>
    sell(
      shop.owner,
      saleOf(
        [
          { product: part, quantity },
          { product: labour, quantity: 1 },
        ],
        { meta: { vehicle } },
      ),
    )
  const top = async (p_from: string | null = null) => {
    const rows = (await shop.owner.rpc('report_fitment_top', { p_from, p_to: null })) as Row[]
    return rows.map(({ make, model, invoices, qty, total }) => [make, model, invoices, qty, total].join(' '))
  }
  const first = await sold({ make: 'Kia', model: 'Rio', year: '2015', plate: '' })
  await sold({ make: 'kia', model: 'RIO ' })
  const voided = await sold({ make: 'Kia', model: 'Cerato' })
  await sold({ make: '', model: '', plate: 'ABC 1' })
  // Both spellings of Kia Rio make one row of 2 invoices, 4 pieces and 200. Which spelling is
  // shown is left open, hence the pattern that ignores case. The sale with a plate but no make or
  // model is missing.
  expect(await top()).toEqual([expect.stringMatching(/^kia rio 2 4 200$/i), 'Kia Cerato 1 2 100'])
  await shop.owner.rpc('void_sale', { p_sale_id: voided.id })
  const back = (product: TestProduct, quantity: number) =>
    shop.owner.rpc('post_refund', {
      p_refund: { sale_id: first.id },
      p_items: [{ product_id: product.id, quantity }],
    })
  // One piece back lowers quantity and total, but the invoice still counts.
  await back(part, 1)
  expect(await top()).toEqual([expect.stringMatching(/^kia rio 2 3 150$/i)])
  await back(part, 1)
  await back(labour, 1)
  // With its parts and its labour all returned, the first invoice no longer counts; what remains
  // is the second sale.
  expect(await top()).toEqual([expect.stringMatching(/^kia rio 1 2 100$/i)])
  expect(await top('2999-01-01')).toEqual([])
  expect(await faultsInBooks(shop.id)).toEqual([])
})
