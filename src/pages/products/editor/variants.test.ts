/*
 * Pins down how the colours and sizes chosen in a product form become products: which keys come
 * out and in what order, how the stock is shared among them, and what each product takes from the
 * form. Each case starts from an empty form that `chosen` fills in. Keys written as `colour|size`
 * tie a combination to its own quantity, price and barcode.
 */
import { expect, it } from 'vitest'
import { emptyProductForm, formToProductInput, type ProductForm } from './product-form.ts'
import { distributeVariantQty, variantCombinations, variantInputs } from './variants.ts'

const chosen = (choice: Partial<ProductForm>): ProductForm => ({
  ...emptyProductForm(),
  name: 'قميص',
  sell: '89',
  ...choice,
})

it.each<[string, Partial<ProductForm>, boolean, string[]]>([
  [
    'colours first',
    { colors: ['أحمر', 'أزرق'], sizes: ['S', 'M'] },
    true,
    ['أحمر|S', 'أحمر|M', 'أزرق|S', 'أزرق|M'],
  ],
  ['sizes alone', { sizes: ['S', 'M'] }, true, ['|S', '|M']],
  ['no colours in a store without them', { colors: ['أحمر'], sizes: ['S'] }, false, ['|S']],
  ['none for none', {}, true, []],
  ['all but those left out', { colors: ['أحمر'], sizes: ['S', 'M'], excluded: ['أحمر|S'] }, true, ['أحمر|M']],
])('combines %s', (_rule, choice, withColors, keys) => {
  expect(variantCombinations(chosen(choice), withColors).map(({ key }) => key)).toEqual(keys)
})

it.each([
  ['10', ['4', '3', '3']],
  ['2', ['1', '1', '0']],
  ['7.9', ['3', '2', '2']],
])('shares %s pieces out among three', (stock, shares) => {
  // 7.9 is first cut to 7: three shares of 2 leave 1 over, which the first size gets. With 2
  // pieces the shares start at 0, so the last size stays at 0.
  const form = chosen({ sizes: ['S', 'M', 'L'], stock })
  expect(Object.values(distributeVariantQty(form, true))).toEqual(shares)
})

it('makes a product of each combination, at its own price or the common one', () => {
  const form = chosen({
    colors: ['أحمر', 'أزرق'],
    sizes: ['M'],
    variantQty: { 'أحمر|M': '3', 'أزرق|M': '2' },
    variantPrice: { 'أزرق|M': '95.5' },
    variantBarcode: { 'أحمر|M': '000001' },
  })
  const rules = { serviceItems: true, round: (amount: number) => amount }
  const made = variantInputs(form, formToProductInput(form, rules), variantCombinations(form, true), {
    idOf: (key) => `id of ${key}`,
    round: rules.round,
  })
  expect(made).toMatchObject([
    { id: 'id of أحمر|M', name: 'قميص - أحمر - M', stock_qty: 3, sell_price: 89, barcode: '000001' },
    { id: 'id of أزرق|M', name: 'قميص - أزرق - M', stock_qty: 2, sell_price: 95.5, barcode: null },
  ])
})
