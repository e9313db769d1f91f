/*
 * Lets the user choose the look and number of labels for one product, previews a label and prints
 * them. The options live in `useLabels`, which also supplies price, content and printing, so the
 * preview and the print start from the same content. Only the number of copies is kept here. A
 * successful print stores the options for the next time and closes the dialog.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import { storeSettings } from '#src/domain/settings/store-settings.ts'
import { InfoRow } from '#src/ui/card.tsx'
import { FilterChip } from '#src/ui/chips.tsx'
import { fitsCode128 } from '#src/ui/code128.ts'
import { FormDialog } from '#src/ui/form-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, Notice } from '#src/ui/notice.tsx'
import { RadioRows } from '#src/ui/tick-rows.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { Code128Svg } from './code128-svg.tsx'
import { CopiesField, LabelLook } from './label-fields.tsx'
import { isTooLong, labelSizes } from './label-html.ts'
import { type Labels, labelPriceText, labelSettings, useLabels } from './label-options.ts'

/** Prints copies of one product's label. */
export function BarcodeLabelDialog({ product, onClose }: { product: ProductRecord; onClose: () => void }) {
  const api = useApi()
  const money = useMoney()
  // False makes the label printer the usual choice: A4 sheets are preselected only if the store's
  // setting says so.
  const labels = useLabels(false)
  const { options, set } = labels
  const [copies, setCopies] = useState(1)
  const barcode = product.barcode ?? ''
  // Decides three things below: whether printing is allowed, whether the notice appears and
  // whether the preview is drawn. A product without a barcode counts as not printable.
  const isPrintable = barcode !== '' && fitsCode128(barcode)
  // Used for the hint about paper. 24 copies of the medium label, at 21 a sheet, need 24 / 21
  // rounded up, so 2 sheets.
  const { perSheet, perRow } = labelSizes[options.size]

  const print = useAction({
    call: () => labels.print([product], copies, product.name),
    // Saving is not waited for and its failure is swallowed, so the dialog closes even if the
    // settings can't be stored. It happens after printing, so options of an abandoned dialog are
    // not remembered.
    onDone() {
      // Only a convenience for the next time.
      storeSettings.setMany(api, labelSettings(options)).catch(() => undefined)
      onClose()
    },
    // The dialog is not closed here, so the choices are still there for another try.
    onError: () => toast.error('تعذّر فتح حوار الطباعة'),
  })

  // Printing waits for `isReady` as well, since a label printed before the tax rates are known
  // could show a wrong price. A barcode too long for the label only brings a warning and does not
  // block printing.
  return (
    <FormDialog
      title="طباعة باركود"
      busy={print.busy}
      disabled={!isPrintable || !labels.isReady}
      onSubmit={() => print.run()}
      onClose={onClose}
      submitIcon="print"
      submitLabel={print.busy ? 'جارِ الطباعة...' : 'طباعة'}
    >
      <div>
        <p className="font-bold">
          <Name>{product.name}</Name>
        </p>
        <InfoRow label="الباركود" value={barcode} ltr />
        <InfoRow label="السعر" value={labelPriceText(labels.priceOf(product), money)} ltr />
      </div>
      {!isPrintable && (
        <Notice kind="danger">
          لا يمكن طباعة هذا الباركود: خطوط الملصق تحمل الأرقام والحروف الإنجليزية فقط. غيّره في بطاقة المنتج.
        </Notice>
      )}
      <RadioRows
        label="وضع الطباعة"
        value={options.onSheets ? 'sheets' : 'labels'}
        onChange={(mode) => set({ onSheets: mode === 'sheets' })}
        options={[
          { value: 'labels', label: 'طابعة ملصقات', hint: 'ملصق حراري لكل نسخة' },
          { value: 'sheets', label: 'ورقة A4', hint: 'شبكة ملصقات للقصّ' },
        ]}
        className="grid-cols-2"
      />
      <div>
        <p className="field-label mb-1">عدد النسخ</p>
        <div className="flex flex-wrap items-center gap-2">
          <CopiesField label="عدد النسخ" value={copies} onChange={setCopies} />
          {[12, 24, 40].map((count) => (
            <FilterChip
              key={count}
              label={String(count)}
              active={copies === count}
              onClick={() => setCopies(count)}
            />
          ))}
        </div>
        {options.onSheets && (
          <p className="mt-1.5 text-secondary text-xs">
            {`ورقة A4 تحمل ${perSheet} ملصقاً (${perRow} في الصف) — ${copies} نسخة = ${Math.ceil(copies / perSheet)} ورقة`}
          </p>
        )}
      </div>
      <LabelLook labels={labels} />
      {isPrintable && isTooLong(barcode, options.size, options.onSheets) && (
        <Notice kind="warning">
          الباركود أطول من أن يُقرأ من ملصق بهذا المقاس — اختر مقاساً أكبر أو باركوداً أقصر.
        </Notice>
      )}
      {isPrintable && <LabelPreview product={product} labels={labels} />}
    </FormDialog>
  )
}

/**
 * Scale of the preview alone: a medium label of 58 × 38 mm is drawn 185.6 × 121.6 pixels large.
 * The printed label is measured in millimetres and does not depend on it.
 */
const pxPerMm = 3.2

/**
 * Draws the label with the page's own elements, not with the printed HTML, so a change to the
 * label's layout has to be made in both places.
 */
function LabelPreview({ product, labels }: { product: ProductRecord; labels: Labels }) {
  const { size } = labels.options
  const { width, height } = labelSizes[size]
  // Parts switched off in the options come back undefined and are skipped below; the barcode is
  // there in any case.
  const { store, name, barcode, price } = labels.contentOf(product)
  const isSmall = size === 'small'
  return (
    <section
      aria-label="معاينة"
      className="flex flex-col items-center gap-2 rounded-lg bg-surface-variant p-3"
    >
      <p className="flex items-center gap-2 self-start font-semibold text-secondary text-xs">
        معاينة <Badge>كما ستُطبع تقريباً</Badge>
      </p>
      <div
        style={{ width: width * pxPerMm, height: height * pxPerMm }}
        className="flex flex-col items-center justify-center overflow-hidden bg-white p-1.5 text-black leading-tight shadow-sm"
      >
        {store && <Name className="font-bold text-3xs">{store}</Name>}
        {name && <Name className="max-w-full truncate font-semibold text-2xs">{name}</Name>}
        <Code128Svg value={barcode} height={isSmall ? 22 : 34} className="shrink-0" />
        <span className="num font-mono text-3xs tracking-wider">{barcode}</span>
        {price && <span className="num font-extrabold text-xs">{price}</span>}
      </div>
    </section>
  )
}
