/*
 * Turns the editor's form into writes to the server along one of three paths: an update of the
 * open product, one new product, or one product for each combination. Each path checks first and
 * writes last; a failed check throws its message before any product is written. New products take
 * their identifiers from editor.idOf, which repeats its answer until the editor starts anew, so a
 * second try names the same products. Modifier groups are linked once the products have been
 * created. The kind and count of the result then choose the message and whether onSaved is called.
 */
import type { ApiClient } from '#src/core/api-client.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  productFormAdjustReason,
  type StockChange,
  stockDelta,
  updateProduct,
} from '#src/domain/catalogue/product-stock.ts'
import { type ProductInput, productsApi } from '#src/domain/catalogue/products.ts'
import type { ProductRecord, UnitPack } from '#src/domain/catalogue/records.ts'
import { productQueries } from '#src/domain/catalogue/refresh-products.ts'
import type { ExtensionValues } from '#src/extensions/slots.ts'
import { confirmDialog } from '#src/ui/confirm.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  changedColumns,
  formToProductInput,
  numberOrZero,
  priceFault,
  quantityFault,
} from './product-form.ts'
import type { ProductEditorState } from './use-product-editor.ts'
import { variantCombinations, variantInputs } from './variants.ts'

/** How many products were written; none when the person thought better of it. */
type Saved = { kind: 'updated' | 'created' | 'variants'; count: number }

/** The same quantity again is the same adjustment of the stock, whatever else was changed after a failure. */
type Wish = { stock: string; another: boolean }

/** Saves the editor's form as one product, or as one for each colour and size. */
export function useSaveProduct(editor: ProductEditorState, onSaved: (another: boolean) => void) {
  const api = useApi()
  // The key goes to the update alone; the two creating paths leave it aside and rely on their
  // repeated identifiers.
  return useAction({
    call: (_wish: Wish, key): Promise<Saved> => {
      const { sizes, colors } = editor.form.values
      if (editor.product) return saveChanges(api, editor, key)
      return editor.hasVariants && sizes.length + colors.length > 0
        ? createVariantProducts(api, editor)
        : createProduct(api, editor)
    },
    success: ({ kind, count }) => {
      if (count === 0) return null
      if (kind === 'variants') return `تم إضافة ${count} منتج بنجاح`
      return kind === 'updated' ? 'تم تحديث المنتج بنجاح' : 'تم إضافة المنتج بنجاح'
    },
    refresh: [...productQueries, ['modifier_groups']],
    // A count of zero means the copies were declined, so onSaved is not called and the form stays
    // open to further changes. The wish for another product is passed on for 'created' only: after
    // an update or a set of variants onSaved receives false.
    onDone: ({ kind, count }, { another }) => count > 0 && onSaved(another && kind === 'created'),
  })
}

async function saveChanges(api: ApiClient, editor: ProductEditorState, key: string): Promise<Saved> {
  const { product, form, rules, isService } = editor
  const { loaded } = rules
  if (!product || !loaded) throw new Error('المنتج غير موجود')
  const patch = changedColumns(form.values, { ...rules, loaded, wasOnSale: product.is_active })
  // The whole form is converted for this check, not just the patch, since a product barcode left
  // alone may still equal one newly typed for a pack.
  await assertBarcodesFree(api, formToProductInput(form.values, rules), product)
  const typed = form.values.stock
  // Compares the typed text with the text first loaded, so a quantity nobody touched adjusts
  // nothing. With '10' loaded and '12' typed, stockDelta gets product.stock_qty and 12; with '10'
  // left alone the result is null, as it is for a service.
  const delta =
    isService || typed === loaded.stock ? null : stockDelta(product.stock_qty, numberOrZero(typed))
  const stock: StockChange | null = delta === null ? null : { delta, reason: productFormAdjustReason }
  await updateProduct(api, { opened: product, patch, stock }, key)
  return { kind: 'updated', count: 1 }
}

async function createProduct(api: ApiClient, editor: ProductEditorState): Promise<Saved> {
  const input = { ...formToProductInput(editor.form.values, editor.rules), id: editor.idOf('') }
  // A product not yet made has no barcode of its own, so null sends whatever code was typed to the
  // takenBarcodes lookup.
  await assertBarcodesFree(api, input, { id: input.id, barcode: null })
  await productsApi.create(api, input)
  await linkPendingModifierGroups(api, [input.id], editor.form.values.extra)
  return { kind: 'created', count: 1 }
}

async function createVariantProducts(api: ApiClient, editor: ProductEditorState): Promise<Saved> {
  // Draws codes for the combinations that have none and waits for them. The form it answers with
  // must be used from here on: editor.form.values belongs to the drawing in which the save began
  // and would lack the new codes.
  const form = await editor.fillVariantBarcodes()
  const { rules, idOf, options } = editor
  const combinations = variantCombinations(form, options.variantColors)
  const inputs = variantInputs(form, formToProductInput(form, rules), combinations, {
    idOf,
    round: rules.round,
  })
  if (inputs.length === 0) throw new Error('لا توجد تنويعات لإضافتها')
  for (const { key } of combinations) {
    const fault = quantityFault(form.variantQty[key] ?? '') || priceFault(form.variantPrice[key] ?? '')
    if (fault) throw new Error(fault)
  }
  const ids = inputs.map(({ id }) => id ?? '')
  // An input without a barcode yields an empty list, which flatMap drops, so missing codes are
  // never compared with each other.
  const codes = inputs.flatMap(({ barcode }) => barcode ?? [])
  const taken = new Set(await productsApi.takenBarcodes(api, codes, ids))
  // Finds the first code that the server reports or that stands earlier in the list. For ['7',
  // '8', '7'] with none taken, the last '7' is at index 2 while indexOf gives 0, so '7' is
  // reported.
  const twice = codes.find((code, index) => taken.has(code) || codes.indexOf(code) !== index)
  if (twice) throw new Error(`الباركود "${twice}" مكرّر — أعد توليد الباركودات`)

  const existing = await productsApi.existingNames(
    api,
    inputs.map(({ name }) => name),
    ids,
  )
  if (existing.length > 0 && !(await confirmDialog(askForCopies(existing)))) {
    return { kind: 'variants', count: 0 }
  }
  await productsApi.createMany(api, inputs)
  await linkPendingModifierGroups(api, ids, form.extra)
  return { kind: 'variants', count: inputs.length }
}

/**
 * Needs at least one name, since the first is quoted as the example; the caller asks only when the
 * list is not empty.
 */
const askForCopies = (names: readonly string[]) => ({
  title: 'تنويعات موجودة مسبقاً',
  body: `يوجد ${names.length} منتج بنفس أسماء هذه التنويعات (مثل «${names[0]}») — هل تريد إنشاءها مجدداً كنسخ إضافية؟`,
  confirmLabel: 'إنشاء مجدداً',
  danger: true,
})

async function assertBarcodesFree(
  api: ApiClient,
  { barcode, units_json }: Pick<ProductInput, 'barcode' | 'units_json'>,
  own: Pick<ProductRecord, 'id' | 'barcode'>,
): Promise<void> {
  // Packs are checked before the early return below, so their codes are compared even when the
  // product itself has none.
  const problem = await checkUnitBarcodes(api, units_json ?? [], barcode, own.id)
  if (problem) throw new Error(problem)
  if (!barcode) return
  // A barcode left as it was is asked about with barcodeExists, a new or changed one with
  // takenBarcodes; both get the product's own identifier.
  const isTaken =
    barcode === own.barcode
      ? await productsApi.barcodeExists(api, barcode, own.id)
      : (await productsApi.takenBarcodes(api, [barcode], [own.id])).length > 0
  if (isTaken) throw new Error(`الباركود "${barcode}" مستخدم لمنتج آخر`)
}

/** The first thing that is wrong with the barcodes of the packs. */
async function checkUnitBarcodes(
  api: ApiClient,
  packs: readonly UnitPack[],
  productBarcode: string | null,
  ownId: string,
): Promise<string | null> {
  // Holds the codes of the packs already passed, so a repeat within the form is found before the
  // server is asked. The packs go one after another, which makes the message concern the first
  // faulty one in the order of the form.
  const met = new Set<string>()
  for (const { name, barcode } of packs) {
    if (!barcode) continue
    if (barcode === productBarcode) return `باركود الوحدة «${name}» يطابق باركود المنتج نفسه`
    if (met.has(barcode)) return `باركود «${barcode}» مكرر بين الوحدات`
    met.add(barcode)
    const other = await productsApi.byBarcode(api, barcode, ownId)
    if (other) return `باركود الوحدة «${name}» مستخدم للمنتج «${other.name}»`
    const pack = await productsApi.byUnitBarcode(api, barcode, ownId)
    if (pack) return `باركود الوحدة «${name}» مستخدم لوحدة في «${pack.product.name}»`
  }
  return null
}

/** What the modifiers extension chose while the product had no identifier yet. */
async function linkPendingModifierGroups(
  api: ApiClient,
  productIds: readonly string[],
  { __pending_modifier_groups: pending }: ExtensionValues,
): Promise<void> {
  // The value comes from an extension, so anything but an array counts as no choice, and empty
  // entries are dropped. With nothing left, the function returns before the delete and touches no
  // links.
  const groups = Array.isArray(pending) ? pending.map(String).filter(Boolean) : []
  if (groups.length === 0) return
  // An earlier try may have got as far as this.
  await api.delete('product_modifier_groups', { product_id: `in.(${productIds.join(',')})` })
  // One row for each pair of product and group, with sort_order counted afresh for each product:
  // two products and groups [a, b] give four rows, numbered 0, 1, 0, 1.
  await api.insert(
    'product_modifier_groups',
    productIds.flatMap((product_id) =>
      groups.map((group_id, sort_order) => ({ product_id, group_id, sort_order })),
    ),
  )
}
