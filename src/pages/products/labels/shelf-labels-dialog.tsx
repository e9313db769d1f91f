/*
 * Gathers products from one of three sources, lets the user tick which get a label, and prints
 * barcode labels for them. Two sources are fetched by a query and the third is a list built up in
 * the dialog; either way they become the candidates, and the selection is derived from these on
 * each render by dropping the unprintable and the unticked. The table reports ticks through one
 * callback that edits the set of unticked ids. Size and sheet mode come from the label options,
 * and a print that succeeds closes the dialog.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { addDays } from '#src/core/date-presets.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useActiveCategories } from '#src/domain/catalogue/categories.ts'
import { ProductPickerField } from '#src/domain/catalogue/product-picker-field.tsx'
import { productsApi } from '#src/domain/catalogue/products.ts'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import { Button } from '#src/ui/button.tsx'
import { fitsCode128 } from '#src/ui/code128.ts'
import { DataTable, type DataTableColumn } from '#src/ui/data-table.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { FormDialog } from '#src/ui/form-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { isQueryPending, QueryLoadState } from '#src/ui/query-state.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { ErrorState } from '#src/ui/states.tsx'
import { RadioRows } from '#src/ui/tick-rows.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { CopiesField, LabelLook } from './label-fields.tsx'
import { isTooLong, labelSizes } from './label-html.ts'
import { useLabels } from './label-options.ts'

/**
 * The first two values are answered by the query, 'manual' by the products kept in the dialog's
 * own state.
 */
type Source = 'changed' | 'category' | 'manual'

/**
 * A product needs a barcode that is not empty and that Code 128 can encode. Length is not judged
 * here: a barcode too long for the chosen size still counts as printable and only raises the
 * warning at the bottom.
 */
const isPrintable = ({ barcode }: ProductRecord) => Boolean(barcode) && fitsCode128(barcode ?? '')

/** Prints the labels of many products: of those whose price changed, of a category, or picked by hand. */
export function ShelfLabelsDialog({ onClose }: { onClose: () => void }) {
  const labels = useLabels(true)
  const { options, set } = labels
  const [source, setSource] = useState<Source>('changed')
  // Starts seven days back, so on 15 May it reads 8 May. The initializer function runs on the
  // first render only, so later renders don't undo the user's date.
  const [since, setSince] = useState(() => todayIso(addDays(todayIso(), -7)))
  const [categoryId, setCategoryId] = useState('')
  // Whole records are kept rather than ids, because no query supplies the rows of the manual
  // source.
  const [picked, setPicked] = useState<readonly ProductRecord[]>([])
  /** Kept over a change of source. */
  const [left, setLeft] = useState<ReadonlySet<string>>(new Set())
  const [copies, setCopies] = useState(1)
  const { data: categories = [] } = useActiveCategories()
  // Called for the manual source too, since hooks must run in the same order on each render; the
  // query is then disabled.
  const query = useSourceProducts(source, since, categoryId)

  // The manual source must not read the query's data: its key is then that of the category, so it
  // may still hold that category's cached products. Until a query has answered, the list is empty.
  const candidates = source === 'manual' ? picked : (query.data ?? [])
  // The set holds what was unticked, not what was ticked, so newly loaded or picked products start
  // out selected. With 10 candidates, 2 of them unprintable and 1 of the rest unticked, 7 are
  // selected.
  const selected = candidates.filter((product) => isPrintable(product) && !left.has(product.id))
  const total = selected.length * copies
  // Used for the sheet count under the print mode, which rounds up: if a sheet held 24, then 30
  // labels would need Math.ceil(30 / 24) = 2 sheets.
  const { perSheet } = labelSizes[options.size]
  // Judged for the current size and print mode, so changing either recomputes the warning. It does
  // not block printing.
  const tooLong = selected.filter(({ barcode }) => isTooLong(barcode ?? '', options.size, options.onSheets))

  // A failure of the print call is reported as a blocked pop-up window and leaves the dialog open
  // with its choices intact, so the user can allow pop-ups and press print again.
  const print = useAction({
    call: () => labels.print(selected, copies, 'ملصقات الرفّ'),
    onDone: onClose,
    onError: () => toast.error('منع المتصفح فتح نافذة الطباعة — اسمح بالنوافذ المنبثقة'),
  })

  // Takes a whole list so that ticking all is a single state update. Calling it once per product
  // in a loop would start from the same old set each time and keep only the last change. Turning
  // on removes ids from the set, turning off adds them.
  function select(products: readonly ProductRecord[], on: boolean): void {
    // Copied, because React skips the render when a state setter receives the same object.
    const next = new Set(left)
    for (const { id } of products) on ? next.delete(id) : next.add(id)
    setLeft(next)
  }

  // Appends without looking for duplicates; the picker is given the picked ids to exclude. A
  // barcode that Code 128 cannot encode is accepted here, but its row then appears with a disabled
  // tick.
  function pick(product: ProductRecord): void {
    if (product.barcode) setPicked([...picked, product])
    else toast.warning(`«${product.name}» بلا باركود — لا ملصق له`)
  }

  // The loading state also asks whether the query is enabled, because a disabled query without
  // data stays pending: before a category is chosen, the loader would never end. The empty table
  // is shown instead.
  return (
    <FormDialog
      size="lg"
      title="ملصقات الرفّ والأسعار"
      busy={print.busy}
      disabled={selected.length === 0 || !labels.isReady}
      onSubmit={() => print.run()}
      onClose={onClose}
      submitIcon="print"
      submitLabel={total > 0 ? `طباعة (${total} ملصق)` : 'طباعة'}
    >
      <RadioRows
        label="مصدر الأصناف"
        value={source}
        onChange={setSource}
        options={[
          { value: 'changed', label: 'المتغيّرة منذ تاريخ', hint: 'أصناف عُدِّلت (سعر/اسم) بعد التاريخ' },
          { value: 'category', label: 'قسم كامل', hint: 'كل أصناف القسم ذات الباركود' },
          { value: 'manual', label: 'اختيار يدوي', hint: 'ابحث وأضف صنفاً صنفاً' },
        ]}
        className="sm:grid-cols-3"
      />
      {source === 'changed' && (
        <DateField label="المتغيّرة منذ" value={since} onChange={setSince} className="max-w-56" />
      )}
      {source === 'category' && (
        <SelectField
          label="القسم"
          names
          placeholder="اختر القسم"
          value={categoryId}
          onChange={(event) => setCategoryId(event.target.value)}
          options={categories.map(({ id, name }) => ({ value: id, label: name }))}
        />
      )}
      {source === 'manual' && (
        <ProductPickerField
          label="أضف صنفاً"
          placeholder="بحث بالاسم أو الباركود"
          excludeIds={picked.map(({ id }) => id)}
          onPick={pick}
        />
      )}
      {source !== 'manual' && query.isEnabled && isQueryPending(query) ? (
        <QueryLoadState q={query} />
      ) : source !== 'manual' && query.error ? (
        <ErrorState error={query.error} onRetry={() => void query.refetch()} />
      ) : (
        <LabelChoice
          candidates={candidates}
          selected={selected}
          onSelect={select}
          priceOf={labels.priceOf}
          showChange={source === 'changed'}
        />
      )}
      <div className="flex flex-wrap items-end gap-x-8 gap-y-3">
        <div className="flex flex-col">
          <p className="field-label mb-1">وضع الطباعة</p>
          <SegmentedControl
            label="وضع الطباعة"
            value={options.onSheets ? 'sheets' : 'labels'}
            onChange={(mode) => set({ onSheets: mode === 'sheets' })}
            options={[
              { value: 'sheets', label: 'ورقة A4 (شبكة)' },
              { value: 'labels', label: 'طابعة ملصقات' },
            ]}
          />
        </div>
        <div>
          <p className="field-label mb-1">نسخ لكل صنف</p>
          <CopiesField label="نسخ لكل صنف" value={copies} onChange={setCopies} />
        </div>
      </div>
      {options.onSheets && (
        <p className="text-secondary text-xs">
          {`ورقة A4 تحمل ${perSheet} ملصقاً — ${total} ملصق = ${Math.ceil(total / perSheet)} ورقة`}
        </p>
      )}
      <LabelLook labels={labels} />
      {tooLong.length > 0 && (
        <Notice kind="warning">
          {`باركود ${tooLong.length} صنف أطول من أن يُقرأ من ملصق بهذا المقاس، مثل «${tooLong[0]?.name}» — اختر مقاساً أكبر.`}
        </Notice>
      )}
    </FormDialog>
  )
}

/**
 * Fetches for both queried sources through one hook call, choosing key, request and condition by
 * the source.
 */
function useSourceProducts(source: Source, since: string, categoryId: string) {
  const api = useApi()
  const isChanged = source === 'changed'
  // The filter has a different property name per source, which keeps a date and a category id
  // apart in the key. Changing either value gives another key and so another cached result.
  return useQuery({
    queryKey: queryKeys.list(
      'products',
      isChanged ? { labelsChangedSince: since } : { labelsCategory: categoryId },
    ),
    // Runs only when its input is there: a cleared date or an unchosen category sends no request,
    // and neither does the manual source.
    queryFn: () =>
      isChanged ? productsApi.changedSince(api, since) : productsApi.byCategoryWithBarcode(api, categoryId),
    enabled: isChanged ? since !== '' : source === 'category' && categoryId !== '',
  })
}

interface LabelChoiceProps {
  /**
   * Includes products that cannot be printed, so that the user sees them with the reason.
   */
  candidates: readonly ProductRecord[]
  /**
   * Must be the very objects of the candidates, since ticks are compared by identity and not by
   * id.
   */
  selected: readonly ProductRecord[]
  /**
   * True ticks the given products and false unticks them; the others keep their state.
   */
  onSelect: (products: readonly ProductRecord[], on: boolean) => void
  /** As the label says it. */
  priceOf: (product: ProductRecord) => number
  /** When each was changed. */
  showChange: boolean
}

/** A table, since after an import there may be twenty thousand. */
function LabelChoice({ candidates, selected, onSelect, priceOf, showChange }: LabelChoiceProps) {
  const money = useMoney()
  const printable = candidates.filter(isPrintable)
  // Comparing lengths is enough, as the selected products are a subset of the printable ones. With
  // none printable both are 0, but the button is hidden then.
  const hasAll = selected.length === printable.length
  // Makes each row's lookup constant in time, which matters with thousands of rows.
  const ticked = new Set(selected)
  // Also the row's click handler, so it has to refuse unprintable products itself; the disabled
  // checkbox guards only its own click.
  const toggle = (product: ProductRecord) => isPrintable(product) && onSelect([product], !ticked.has(product))
  // Columns that don't apply are false here and filtered out when the table is rendered.
  const columns: (DataTableColumn<ProductRecord> | false)[] = [
    {
      key: 'tick',
      width: 44,
      cell: (product) => (
        <input
          type="checkbox"
          aria-label={product.name}
          translate="no"
          checked={ticked.has(product)}
          disabled={!isPrintable(product)}
          onChange={() => toggle(product)}
          className="size-5 align-middle accent-primary"
        />
      ),
    },
    {
      key: 'name',
      header: 'الصنف',
      cell: (product) => (
        <>
          <Name className="whitespace-normal font-semibold">{product.name}</Name>
          {!isPrintable(product) && (
            <span className="block text-danger text-xs">لا يُطبع كخطوط: فيه حروف غير إنجليزية</span>
          )}
        </>
      ),
    },
    { key: 'barcode', header: 'الباركود', ltr: true, hideOnMobile: true, cell: ({ barcode }) => barcode },
    {
      key: 'price',
      header: 'السعر',
      align: 'figure',
      // Goes through the labels' own price function instead of reading the record, so the table
      // agrees with what gets printed.
      cell: (product) => <span className="num">{money.format(priceOf(product))}</span>,
    },
    showChange && {
      key: 'changed',
      header: 'آخر تعديل',
      ltr: true,
      hideOnMobile: true,
      cell: ({ label_changed_at }) => formatDate(label_changed_at),
    },
  ]
  return (
    <section className="flex flex-col gap-1.5">
      <div className="flex min-h-9 items-center justify-between gap-3">
        <p className="font-semibold text-sm">{`${selected.length} صنف مختار من ${candidates.length}`}</p>
        {printable.length > 0 && (
          <Button size="sm" onClick={() => onSelect(printable, !hasAll)}>
            {hasAll ? 'إلغاء الكل' : 'تحديد الكل'}
          </Button>
        )}
      </div>
      <div className="list-card card max-h-72">
        <DataTable
          dense
          rows={candidates}
          rowKey={({ id }) => id}
          columns={columns.filter((column) => column !== false)}
          onRowClick={toggle}
          emptyTitle="لا أصناف بباركود مطابقة — غيّر المصدر أو التاريخ"
        />
      </div>
    </section>
  )
}
