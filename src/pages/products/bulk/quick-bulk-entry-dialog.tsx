/*
 * Lets many products be typed as table rows and saves the filled ones in one createMany call. The
 * rows live in useLines and the choices they share live in useForm; the form's check reads both.
 * On saving, the filled rows pass through withBarcodes if the shop has the barcode feature, and
 * then bulkEntryProduct turns each row plus the shared choices into a product. Codes have to be
 * settled before that step, because a product is built from its row. The columns follow the same
 * shared choices, so switching to services also takes the stock column away.
 */
import { useEffect, useMemo, useRef } from 'react'
import { useBusinessType, useProductWord } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { drawBarcodes } from '#src/domain/catalogue/auto-barcode.ts'
import { CategoryField } from '#src/domain/catalogue/category-field.tsx'
import { cleanCode } from '#src/domain/catalogue/pos-catalogue.ts'
import { useProductFeatures } from '#src/domain/catalogue/product-features.ts'
import { useProductFormOptions } from '#src/domain/catalogue/product-form-options.ts'
import { productsApi } from '#src/domain/catalogue/products.ts'
import { defaultUnit } from '#src/domain/catalogue/records.ts'
import { productQueries } from '#src/domain/catalogue/refresh-products.ts'
import { pricesBeforeTax, useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { Button } from '#src/ui/button.tsx'
import { SelectField, ToggleSwitch } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { type LineColumn, LineTable } from '#src/ui/line-table.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { type Keyed, useLines } from '#src/ui/use-lines.ts'
import {
  type BulkEntryRow,
  bulkEntryProblem,
  bulkEntryProduct,
  hasStock,
  isFilled,
  newBulkEntryRows,
  repeatedBarcode,
} from './bulk-rows.ts'

/**
 * Compared with the id of the business type. A match only sets where the service switch starts;
 * the user can still change it.
 */
const serviceTypes = ['hospital', 'restaurant', 'cafe', 'shisha_lounge']

/** Many products at once, a line each: they share a category and a unit. */
export function QuickBulkEntryDialog({ onClose }: { onClose: () => void }) {
  const api = useApi()
  const money = useMoney()
  const term = useProductWord()
  const sellsServices = serviceTypes.includes(useBusinessType().id)
  const features = useProductFeatures()
  const { units, serviceItems, serviceLabel } = useProductFormOptions()
  const { lines, add, change, remove } = useLines(() => newBulkEntryRows(5))
  // The lines are not part of the form's values, so the check closes over them and judges the
  // table as it stood at the last render. The service switch starts on only if the shop offers
  // service items and its type is listed above.
  const form = useForm(
    {
      categoryId: '',
      unit: units[0] ?? defaultUnit,
      isService: serviceItems && sellsServices,
      drawsBarcodes: features.barcode,
    },
    ({ isService }) => bulkEntryProblem(lines, isService),
  )
  const { categoryId, unit, isService, drawsBarcodes } = form.values
  const addRows = (count: number) => newBulkEntryRows(count).forEach(add)

  /** Refuses codes that are taken, and gives the store's next ones to rows without. */
  async function withBarcodes(rows: readonly Keyed<BulkEntryRow>[]): Promise<Keyed<BulkEntryRow>[]> {
    // Codes are cleaned before they are compared, so two spellings that cleanCode makes equal
    // count as one code. The rows are copied, which leaves the typed text in the table as it was.
    const cleaned = rows.map((row) => ({ ...row, barcode: cleanCode(row.barcode) }))
    const typed = cleaned.map(({ barcode }) => barcode)
    const ids = rows.map(({ id }) => id)
    // The table is searched first, and the server is asked only if no code repeats there. Of
    // several taken codes the message names just the first.
    const taken = repeatedBarcode(typed) ?? (await productsApi.takenBarcodes(api, typed, ids))[0]
    if (taken) throw new Error(`الباركود "${taken}" مستخدم مسبقاً أو مكرر في الجدول`)
    // Example: with the codes "123", "" and "" and the switch on, two rows land here and two codes
    // are drawn. With the switch off the list is empty and those rows go on without a code.
    const without = drawsBarcodes ? cleaned.filter(({ barcode }) => barcode === '') : []
    if (without.length === 0) return cleaned
    const codes = await drawBarcodes(api, without.length, typed)
    // Keyed by line, because a position in this shorter list is not the position in the table: if
    // rows 2 and 4 are empty, they take codes[0] and codes[1].
    const drawn = new Map(without.map(({ key }, index) => [key, codes[index] ?? '']))
    // Into the table too: when the saving fails, the next try keeps them.
    for (const [key, barcode] of drawn) change(key, { barcode })
    // Order and number of rows stay as they came; a row that is not in the map keeps its own
    // cleaned code.
    return cleaned.map((row) => ({ ...row, barcode: drawn.get(row.key) ?? row.barcode }))
  }

  const save = useAction({
    async call(rows: readonly Keyed<BulkEntryRow>[]) {
      // Without the barcode feature the rows go on untouched: nothing is cleaned, looked up or
      // drawn.
      const coded = features.barcode ? await withBarcodes(rows) : rows
      const shared = { categoryId, unit, isService, round: (amount: number) => money.round(amount) }
      const products = coded.map((row) => bulkEntryProduct(row, shared))
      return productsApi.createMany(api, products)
    },
    success(created, rows) {
      // Counts over the rows handed to run, not over the table, so it speaks of what was sent.
      // Example: 8 rows sent, 3 of them without stock, gives a message with 8 added and 3 of those
      // without stock. For services the count is 0, as they have no stock column.
      const without = isService ? 0 : rows.filter((row) => !hasStock(row)).length
      return without > 0
        ? `تمت إضافة ${created.length} ${term} دفعة واحدة بنجاح — منها ${without} بلا رصيد`
        : `تمت إضافة ${created.length} ${term} دفعة واحدة بنجاح`
    },
    refresh: productQueries,
    onDone: onClose,
  })

  const { beforeTax } = useTaxWords()
  const tableRef = useRef<HTMLDivElement>(null)
  // The empty dependency list makes this run once after mounting, so rows added later do not pull
  // the cursor away. Searching inside the table's own element skips the shared fields above it and
  // lands in the first row.
  useEffect(() => tableRef.current?.querySelector('input')?.focus(), [])

  const columns = useColumns({ term, isService, hasBarcodes: features.barcode, drawsBarcodes })
  // Serves the button's label only. Which rows are sent is decided by isFilled, so a row with a
  // name but no price is not counted here.
  const ready = lines.filter(({ name, sell }) => name.trim() !== '' && sell.trim() !== '').length
  return (
    <FormDialog
      size="xl"
      title={
        <span className="flex items-center gap-2">
          <Icon name="bolt" /> إدخال سريع للأصناف بالجدول
        </span>
      }
      form={{ ...form, changed: lines.some(isFilled) }}
      busy={save.busy}
      onSubmit={() => save.run(lines.filter(isFilled))}
      onClose={onClose}
      submitLabel={ready > 0 ? `حفظ ${ready} ${term}` : 'حفظ الأصناف'}
      actions={
        <Button variant="ghost" disabled={save.busy} className="me-auto" onClick={() => addRows(5)}>
          + 5 صفوف إضافية
        </Button>
      }
    >
      <p className="text-secondary text-sm">
        {`اكتب اسم الـ${term} وسعر البيع فقط في كل سطر لإدخال بضاعتك بسرعة فائقة — بقية الحقول اختيارية.`}
        {beforeTax && ` ${pricesBeforeTax}`}
        {!isService && ' الكاشير يبيع ما له رصيد فقط: الكمية الفارغة تعني بلا رصيد.'}
      </p>
      <div className="grid gap-x-4 gap-y-3 sm:grid-cols-2">
        <CategoryField
          label="القسم المشترك (اختياري)"
          value={categoryId}
          onChange={(id) => form.set({ categoryId: id })}
        />
        <SelectField
          label="الوحدة الأساسية"
          {...form.field('unit')}
          options={units.filter(Boolean).map((value) => ({ value, label: value }))}
        />
        {features.barcode && (
          <ToggleSwitch label="توليد باركود تلقائي للحقول الفارغة" {...form.toggle('drawsBarcodes')} />
        )}
        {serviceItems && <ToggleSwitch label={serviceLabel} {...form.toggle('isService')} />}
      </div>
      <div ref={tableRef}>
        <LineTable
          label="الأصناف"
          numbered
          lines={lines}
          columns={columns}
          onChange={change}
          onRemove={(key) => {
            // The fresh row is added before the last one goes, so the table keeps a line to type
            // in.
            if (lines.length === 1) addRows(1)
            remove(key)
          }}
          removeLabel="حذف الصف"
          onAdd={() => addRows(1)}
        />
      </div>
    </FormDialog>
  )
}

/**
 * All four are plain texts or booleans, so the memo below can compare them by value although the
 * object itself is new on each render.
 */
interface ColumnRules {
  term: string
  isService: boolean
  hasBarcodes: boolean
  drawsBarcodes: boolean
}

function useColumns({ term, isService, hasBarcodes, drawsBarcodes }: ColumnRules) {
  // Typing in a cell renders the dialog again; the memo then hands the table the same array, until
  // one of the four rules changes.
  return useMemo(() => {
    // A column that does not apply stands here as false, which keeps the conditions at the place
    // where the column belongs.
    const columns: (LineColumn<BulkEntryRow> | false)[] = [
      {
        key: 'name',
        head: `اسم الـ${term} *`,
        label: 'اسم الصنف',
        field: 'name',
        width: 200,
        grow: 3,
        placeholder: () => `اسم الـ${term}...`,
      },
      {
        key: 'sell',
        head: 'سعر البيع *',
        label: 'سعر البيع',
        field: 'sell',
        kind: 'amount',
        placeholder: () => '0.00',
      },
      {
        key: 'cost',
        head: 'التكلفة',
        label: 'سعر التكلفة',
        field: 'cost',
        kind: 'amount',
        placeholder: () => 'اختياري',
      },
      !isService && {
        key: 'stock',
        head: 'الكمية',
        field: 'stock',
        kind: 'quantity',
        width: 80,
        placeholder: () => '0',
      },
      hasBarcodes && {
        key: 'barcode',
        head: 'الباركود',
        field: 'barcode',
        kind: 'code',
        width: 130,
        grow: 2,
        // Tells the user what an empty cell will lead to: a drawn code or none. This is why
        // drawsBarcodes is among the memo's dependencies.
        placeholder: () => (drawsBarcodes ? 'تلقائي' : 'اختياري'),
      },
    ]
    // The explicit comparison with false lets TypeScript narrow the element type, so the result
    // holds columns only.
    return columns.filter((column) => column !== false)
  }, [term, isService, hasBarcodes, drawsBarcodes])
}
