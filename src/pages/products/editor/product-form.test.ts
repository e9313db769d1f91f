/*
 * Pins down how the product form turns into what is saved, and how outside values get into it. One
 * stored product serves as the loaded state; the cases change a few of its fields and compare the
 * columns that come out. The rest covers incomplete lines, writes by extensions, and the faults
 * reported for scanned codes and oversold stock.
 */
import { expect, it } from 'vitest'
import { productRecord } from '#src/domain/catalogue/records.ts'
import { applyExtensionValues } from './extension-values.ts'
import {
  changedColumns,
  emptyProductForm,
  formToProductInput,
  keyed,
  type ProductForm,
  productFormErrors,
  productToForm,
} from './product-form.ts'

const round = (amount: number) => Math.round(amount * 100) / 100
const rules = { serviceItems: true, round }

/**
 * The amounts have more decimals than round keeps, so a stored price that got rounded by mistake
 * would show: 3.3333 would turn into 3.33.
 */
const loaded = productToForm(
  productRecord.parse({
    id: 'rice',
    name: 'أرز',
    created_at: '2026-01-01T00:00:00Z',
    cost_price: 3.3333,
    sell_price: 1.125,
    stock_qty: 2.125,
    price_tiers: [{ qty: 10, price: 1.0625 }],
    units_json: [{ name: 'كيس', factor: 5, price: 5.3125, barcode: null }],
    attrs: { season: 'شتاء' },
  }),
)

it('shows a stored price and quantity whole, and what is 0 and optional as nothing', () => {
  expect(loaded).toMatchObject({ sell: '1.125', stock: '2.125', cost: '3.3333', minStock: '', wholesale: '' })
})

// Each case is a name, a change to the loaded form and the columns expected from it. Amounts whose
// text was loaded stay as they are, so the tier at 1.0625 survives while the new '1.115' becomes
// 1.12. Turning into a service also empties the pack units, since a service has no stock to split.
it.each<[string, Partial<ProductForm>, object]>([
  ['nothing', {}, {}],
  ['a name', { name: ' أرز بسمتي ' }, { name: 'أرز بسمتي' }],
  ['a price, to the currency’s decimals', { sell: '1.256' }, { sell_price: 1.26 }],
  ['a price and back', { sell: '1.125' }, {}],
  [
    'one price of two: the other keeps its own',
    { tiers: [...loaded.tiers, keyed({ qty: '5', price: '1.115' })] },
    {
      price_tiers: [
        { qty: 5, price: 1.12 },
        { qty: 10, price: 1.0625 },
      ],
    },
  ],
  ['the last attribute away', { extra: {} }, { attrs: { season: null } }],
  ['a code in Arabic digits', { barcode: '٦٢٨١' }, { barcode: '6281' }],
  ['into a service', { isService: true, stock: '0' }, { is_service: true, stock_qty: 0, units_json: [] }],
])('writes only what was changed: %s', (_what, change, expected) => {
  const form = { ...loaded, ...change }
  expect(changedColumns(form, { ...rules, loaded, wasOnSale: true })).toEqual(expected)
  // A product that was off sale is put back by saving, so is_active comes on top of the expected
  // columns, even if nothing else changed.
  const back = changedColumns(form, { ...rules, loaded, wasOnSale: false })
  expect(back).toEqual({ ...expected, is_active: true })
})

it('leaves out lines that say nothing, and attributes that are not the product’s', () => {
  // The tiers are given out of order, 20 before 5, to show the sorting. The tier without a
  // quantity and the unit with factor 0 both read as 0 and drop out.
  const form: ProductForm = {
    ...emptyProductForm(),
    name: 'ماء',
    sell: '1',
    tiers: [
      keyed({ qty: '20', price: '0.8' }),
      keyed({ qty: '', price: '3' }),
      keyed({ qty: '5', price: '0.9' }),
    ],
    units: [
      keyed({ name: ' كرتون ', factor: '24', price: '', barcode: '' }),
      keyed({ name: 'شد', factor: '0', price: '', barcode: '' }),
    ],
    extra: { brand: 'نوفا', __pending_modifier_groups: ['a'] },
  }
  expect(formToProductInput(form, rules)).toMatchObject({
    price_tiers: [
      { qty: 5, price: 0.9 },
      { qty: 20, price: 0.8 },
    ],
    units_json: [{ name: 'كرتون', factor: 24, price: null, barcode: null }],
    attrs: { brand: 'نوفا' },
    unit: 'قطعة',
  })
})

it('takes what extensions write: columns into their fields, the rest as attributes', () => {
  // One key for each path: a number into a text field, the text 'true' into a flag, null to remove
  // an attribute, and a list kept as it is.
  const written = { warranty_months: 12, is_service: 'true', season: null, oem_numbers: ['90915'] }
  expect(applyExtensionValues(loaded, written)).toEqual({
    warranty: '12',
    isService: true,
    extra: { oem_numbers: ['90915'] },
  })
})

it('takes a product that was scanned into a figure for neither stock nor price', () => {
  const scanned = '6281000000012'
  const form = { ...emptyProductForm(), name: 'أرز', sell: '5', cost: '3', stock: '12' }
  // The plain form must be free of faults first, so that those found below come from the scanned
  // code alone.
  expect(Object.values(productFormErrors(form)).filter(Boolean)).toEqual([])
  const errors = productFormErrors({ ...form, sell: scanned, cost: scanned, stock: scanned })
  expect(errors).toMatchObject({ sell: 'أدخل سعر صحيح', cost: 'أدخل سعر صحيح', stock: 'أدخل كمية صحيحة' })
  const carton = keyed({ name: 'كرتون', factor: scanned, price: '', barcode: '' })
  // Lines report through one message for the whole list: the first fault found in it.
  expect(productFormErrors({ ...form, units: [carton] }).units).toBe('أدخل كمية صحيحة')
  expect(productFormErrors({ ...form, wholesale: scanned }).wholesale).toBe('أدخل سعر صحيح')
})

it('lets an oversold product be saved as long as nobody touches its stock', () => {
  const oversold = { ...emptyProductForm(), name: 'أرز', sell: '5', stock: '-3' }
  // The stock text equals the loaded '-3', so it isn't checked, although the sell price was
  // changed.
  expect(productFormErrors({ ...oversold, sell: '6' }, oversold).stock).toBe(false)
  // Closer to zero, but touched: '-2' differs from the loaded text and is below 0, which makes it
  // a fault.
  expect(productFormErrors({ ...oversold, stock: '-2' }, oversold).stock).toBe('أدخل كمية صحيحة')
})
