/*
 * Lets the person choose colours and sizes for a new product and edit the resulting combinations
 * in a table. The choices go through editor.setVariants, which shares out the quantity and asks
 * for missing codes; the editor then hands back the combinations that become the lines. The typed
 * cells live in three maps of the form, variantBarcode, variantQty and variantPrice, all keyed by
 * combination, and edits are written straight to them. Sums reads the same maps to compare the
 * shared quantities with the total and to show their value.
 */
import { type ReactNode, useMemo } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { swatchColors } from '#src/domain/catalogue/color-swatch.tsx'
import { Button } from '#src/ui/button.tsx'
import { Card } from '#src/ui/card.tsx'
import { ChipPicker } from '#src/ui/chip-picker.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { type LineColumn, LineTable } from '#src/ui/line-table.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, Notice } from '#src/ui/notice.tsx'
import { FigurePair } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { numberOrZero, priceFault, quantityFault } from './product-form.ts'
import type { ProductEditorState } from './use-product-editor.ts'

/**
 * A row of the table, put together from the form's maps on each drawing. Figures stay text as
 * typed, so an empty cell differs from a zero. The names barcode, qty and price are also the
 * columns' field names and the keys that change() looks for, so they must be renamed together.
 */
type VariantLine = { color: string | null; size: string | null; barcode: string; qty: string; price: string }

/** Makes one product for each colour and size, with a code, a quantity and a price of its own. */
export function VariantPanel({ editor }: { editor: ProductEditorState }) {
  const { form, options, combinations, isService, setVariants } = editor
  const { colors, sizes, variantQty, variantPrice, variantBarcode, sell, excluded } = form.values
  const { variantColors: withColors, variantSizeLabel: sizeLabel } = options
  // Passing true replaces the code of every listed combination, typed ones included, whereas a
  // change of colours or sizes fills only the gaps.
  const generate = useAction({ call: () => editor.fillVariantBarcodes(true) })

  // Rebuilt only when isService or sell changes, so anything else a column comes to read from the
  // form must join the dependencies, or the table would go on showing the old value.
  const columns = useMemo(() => {
    const wanted: (LineColumn<VariantLine> | false)[] = [
      { key: 'variant', head: 'التنويعة', width: 150, grow: 2, show: (line) => <VariantName line={line} /> },
      { key: 'barcode', head: 'الباركود', field: 'barcode', kind: 'code', width: 130 },
      !isService && {
        key: 'qty',
        head: 'الكمية',
        field: 'qty',
        kind: 'quantity',
        width: 80,
        error: (line) => quantityFault(line.qty),
      },
      {
        key: 'price',
        head: 'السعر',
        field: 'price',
        kind: 'amount',
        width: 90,
        // Shows the product's own price in an empty cell, in line with Sums, which counts an empty
        // price as that one.
        placeholder: () => sell,
        error: (line) => priceFault(line.price),
      },
    ]
    // Removes the false left in place of the quantity column when the item is a service.
    return wanted.filter((column) => column !== false)
  }, [isService, sell])

  // Takes only the fields that were edited. The test is for undefined, not for emptiness, so
  // clearing a cell is stored as ''; a field left out spreads false, which adds nothing. A typed
  // quantity also sets qtyManuallyEdited, after which setVariants leaves the split alone until the
  // distribute button resets the flag.
  const change = (key: string, { barcode, qty, price }: Partial<VariantLine>) =>
    form.set({
      ...(barcode !== undefined && { variantBarcode: { ...variantBarcode, [key]: barcode } }),
      ...(qty !== undefined && { variantQty: { ...variantQty, [key]: qty }, qtyManuallyEdited: true }),
      ...(price !== undefined && { variantPrice: { ...variantPrice, [key]: price } }),
    })

  // The table and its buttons need at least one combination, the badge with the number of products
  // more than one. The button for one price writes the sale price over the listed combinations
  // only, so prices under other keys stay in the map. Removing a line adds its key to excluded and
  // leaves its code, quantity and price in their maps.
  return (
    <Card className="flex flex-col gap-3 p-4">
      <div className="flex items-start gap-3">
        <Icon name={withColors ? 'layers' : 'tune'} className="mt-0.5 text-primary" />
        <div className="min-w-0 flex-1">
          <h2 className="flex flex-wrap items-center gap-2 font-extrabold text-base text-primary">
            {withColors ? `${sizeLabel} والألوان` : sizeLabel}
            {combinations.length > 1 && (
              <Badge tone="primary">{`سيتم إنشاء ${combinations.length} منتج`}</Badge>
            )}
          </h2>
          <p className="text-secondary text-xs">
            {withColors
              ? `اختر الألوان ثم ${sizeLabel} — يُنشأ منتج مستقل لكل تركيبة بباركود فريد`
              : `اختر ${sizeLabel} — يُنشأ صنف مستقل بسعره الخاص لكل خيار (اتركها فارغة إذا كان الصنف بخيار واحد)`}
          </p>
        </div>
      </div>
      {withColors && (
        <ChipPicker
          label="الألوان"
          options={Object.keys(swatchColors).map((color) => ({
            value: color,
            label: <Name written>{color}</Name>,
          }))}
          swatch={(color) => swatchColors[color]}
          value={colors}
          onChange={(chosen) => setVariants({ colors: chosen })}
          addLabel="إضافة لون مخصص"
        />
      )}
      <ChipPicker
        label={sizeLabel}
        options={options.variantSizePresets}
        value={sizes}
        onChange={(chosen) => setVariants({ sizes: chosen })}
        addLabel={`إضافة ${sizeLabel} مخصص`}
      />
      {combinations.length > 0 && (
        <>
          <Sums editor={editor} />
          <div className="flex flex-wrap gap-2">
            {!isService && (
              <Button size="sm" icon="balance" onClick={editor.distribute}>
                توزيع الكمية
              </Button>
            )}
            <Button size="sm" icon="barcode" loading={generate.busy} onClick={() => void generate.run()}>
              توليد الباركود
            </Button>
            <Button
              size="sm"
              icon="local_offer"
              disabled={sell.trim() === ''}
              onClick={() =>
                form.set({
                  variantPrice: {
                    ...variantPrice,
                    ...Object.fromEntries(combinations.map(({ key }) => [key, sell])),
                  },
                })
              }
            >
              توحيد السعر
            </Button>
          </div>
          <LineTable
            label="التنويعات"
            columns={columns}
            lines={combinations.map(({ key, color, size }) => ({
              key,
              color,
              size,
              barcode: variantBarcode[key] ?? '',
              qty: variantQty[key] ?? '',
              price: variantPrice[key] ?? '',
            }))}
            onChange={change}
            onRemove={(key) => form.set({ excluded: [...excluded, key] })}
            removeLabel="استبعاد التركيبة"
          />
        </>
      )}
    </Card>
  )
}

/**
 * A custom colour has no entry in swatchColors, so its dot is transparent and only the border
 * shows. The dash appears when both parts are present; a line with a size alone shows just the
 * size.
 */
const VariantName = ({ line: { color, size } }: { line: VariantLine }) => (
  <span className="flex min-w-0 items-center gap-2">
    {color && (
      <span
        className="size-3.5 shrink-0 rounded-full border border-border-strong"
        style={{ background: swatchColors[color] ?? 'transparent' }}
      />
    )}
    <span className="flex min-w-0 gap-1 font-semibold">
      {color && <Name written>{color}</Name>}
      {color && size && '-'}
      {size && <Name>{size}</Name>}
    </span>
  </span>
)

function Sums({ editor: { form, combinations, isService } }: { editor: ProductEditorState }) {
  const money = useMoney()
  const { variantQty, variantPrice, stock, sell } = form.values
  // Cuts the fraction before adding, as is done for the total, so both sides of the comparison are
  // whole: '2.7' counts as 2. A combination with no entry is read as an empty string.
  const quantityOf = (key: string) => Math.trunc(numberOrZero(variantQty[key] ?? ''))
  const shared = combinations.reduce((sum, { key }) => sum + quantityOf(key), 0)
  const total = Math.trunc(numberOrZero(stock))
  // An empty price falls back to the sale price, but '0' is a non-empty string and stays zero.
  // With a sale price of 20, three pieces without a price and two at 15 give 60 + 30 = 90.
  const value = combinations.reduce(
    (sum, { key }) => sum + numberOrZero(variantQty[key] ?? '') * numberOrZero(variantPrice[key] || sell),
    0,
  )
  // A total of zero gives no warning, so quantities can be typed per combination while the total
  // is blank. Against a total of 4, a sum of 5 warns and a sum of 4 does not.
  const tooMuch = total > 0 && shared > total
  return (
    <>
      <dl className="flex flex-wrap gap-x-8 gap-y-1 text-sm">
        <Figure label="التركيبات" value={combinations.length} />
        {!isService && (
          <>
            <Figure
              label="الموزّع / الإجمالي"
              value={<FigurePair>{`${shared} / ${total}`}</FigurePair>}
              danger={tooMuch}
            />
            <Figure label="القيمة الإجمالية" value={money.format(value)} />
          </>
        )}
      </dl>
      {tooMuch && !isService && <Notice kind="warning">مجموع الكميات يتجاوز الكمية الإجمالية</Notice>}
    </>
  )
}

/**
 * Renders a dt and dd pair, so it belongs directly inside a dl, as in Sums. Leaving danger out
 * keeps the normal colour.
 */
const Figure = ({ label, value, danger }: { label: string; value: ReactNode; danger?: boolean }) => (
  <div className="flex items-baseline gap-2">
    <dt className="text-secondary text-xs">{label}</dt>
    <dd className={classNames('num font-bold', danger && 'text-danger')}>{value}</dd>
  </div>
)
