/*
 * Shows the variants of one article as a table of sizes by colours, with totals, an export and a
 * way to edit a single variant. The product passed in only gives the base name; the family is
 * fetched by that name, and buildVariantGrid makes the sizes, colours, cell lookup and product
 * list from it. Matrix draws this grid and reports a click through onCell, which stores the
 * variant and thereby opens VariantCellDialog. The heading, the totals and the export all read the
 * same grid, so they agree with each other.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatQty, formatQtyCompact } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useProductFormOptions } from '#src/domain/catalogue/product-form-options.ts'
import { productsApi } from '#src/domain/catalogue/products.ts'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import { buildVariantGrid, type VariantGrid, variantBaseName } from '#src/domain/catalogue/variants.ts'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { QueryLoadState, queryDisplayError } from '#src/ui/query-state.tsx'
import { ErrorState } from '#src/ui/states.tsx'
import { VariantCellDialog } from './variant-cell-dialog.tsx'

type Grid = VariantGrid<ProductRecord>

/**
 * A missing combination is null and counts as 0, while an oversold variant lowers the sum: 5, null
 * and -2 make 3. An empty list gives 0.
 */
const stockOf = (products: readonly (ProductRecord | null)[]) =>
  products.reduce((sum, product) => sum + (product?.stock_qty ?? 0), 0)

/** The sizes and colours of one article, each with its stock and price. */
export function VariantMatrixDialog({ product, onClose }: { product: ProductRecord; onClose: () => void }) {
  const api = useApi()
  const money = useMoney()
  const { variantSizeLabel: sizeLabel } = useProductFormOptions()
  const base = variantBaseName(product)
  // The base name is in the key as well as in the request, so the cache keeps the families of
  // different articles apart.
  const family = useQuery({
    queryKey: queryKeys.list('products', { variantFamily: base }),
    queryFn: () => productsApi.variantFamily(api, base),
  })
  // Undefined until the family has arrived; the export button and the body both go by that. Built
  // from the query's data on each render, so a refetch reaches the table and its totals without
  // further state.
  const grid = family.data && buildVariantGrid(family.data)
  // The variant whose dialog is open, or null for none. It is the record as it was when clicked; a
  // refetch renews the grid but not this value.
  const [cell, setCell] = useState<ProductRecord | null>(null)

  // A function, so that rendering the dialog does not format every row. Columns, rows and footer
  // must keep the same six places in the same order, which is why the footer has empty texts under
  // colour, size, price and barcode. An empty text gets a dash just as null does.
  const exported = (): ExportTable | undefined =>
    grid && {
      title: `مصفوفة ${base}`,
      fileBaseName: 'variant_matrix',
      columns: ['الصنف', 'اللون', sizeLabel, 'الرصيد', 'السعر', 'الباركود'],
      rows: grid.products.map((variant) => [
        variant.name,
        variant.color || '—',
        variant.size || '—',
        formatQtyCompact(variant.stock_qty),
        money.format(variant.sell_price),
        variant.barcode || '—',
      ]),
      footerTotals: ['الإجمالي', '', '', formatQtyCompact(stockOf(grid.products)), '', ''],
    }

  // The grid is tested before the error: a failed refetch leaves the earlier data in the query, so
  // the table stays on screen. The error with its retry shows only when there is nothing to
  // display.
  return (
    <Modal
      open
      size="lg"
      onClose={onClose}
      title={
        <>
          {`مصفوفة ${sizeLabel} والألوان — `}
          <Name>{base}</Name>
        </>
      }
      footer={
        <>
          <ExportButton size="md" disabled={!grid} payload={exported} />
          <Button onClick={onClose}>إغلاق</Button>
        </>
      }
    >
      {grid ? (
        <>
          <p className="mb-3 text-secondary text-sm">
            {`${grid.products.length} تنويعة · الرصيد الإجمالي ${formatQty(stockOf(grid.products))} — انقر خلية لتعديل الرصيد أو السعر.`}
          </p>
          <Matrix grid={grid} corner={`${sizeLabel} \\ اللون`} onCell={setCell} />
        </>
      ) : family.error ? (
        <ErrorState error={queryDisplayError(family)} onRetry={() => void family.refetch()} />
      ) : (
        <QueryLoadState q={family} />
      )}
      {cell && <VariantCellDialog product={cell} onClose={() => setCell(null)} />}
    </Modal>
  )
}

type MatrixProps = { grid: Grid; corner: string; onCell: (product: ProductRecord) => void }

/**
 * Sizes and colours are headings and React keys at once, so neither list may hold a value twice.
 */
function Matrix({ grid: { sizes, colors, cell, products }, corner, onCell }: MatrixProps) {
  const money = useMoney()
  // A row's total runs over the colours of one size, a column's over the sizes of one colour.
  // Example: M has red 3 and blue 4, L has red 5 and no blue; the rows give 7 and 5, the columns 8
  // and 4, and the corner 12. The corner sums the products themselves, so it counts each record
  // whether or not a cell shows it.
  return (
    <div className="fills table-scroller">
      <table className="w-full border-separate border-spacing-0">
        <thead>
          <tr>
            <th className="th">{corner}</th>
            {colors.map((color) => (
              <th key={color} className="th text-center">
                <Name>{color}</Name>
              </th>
            ))}
            <th className="th text-center">المجموع</th>
          </tr>
        </thead>
        <tbody>
          {sizes.map((size) => (
            <tr key={size}>
              <th scope="row" className="td font-bold">
                <Name>{size}</Name>
              </th>
              {colors.map((color) => {
                // Null where the article does not come in this size and colour. Such a cell is a
                // dash without a button, so only existing variants can be opened; a stock of 0 or
                // less is coloured as a warning.
                const variant = cell(size, color)
                return (
                  <td key={color} className="td p-1 text-center">
                    {variant ? (
                      <button
                        type="button"
                        title={variant.name}
                        onClick={() => onCell(variant)}
                        className={classNames(
                          'min-h-11 w-full min-w-16 rounded-lg border border-border px-2 py-1 hover:border-accent-ink hover:bg-accent-light/50',
                          variant.stock_qty <= 0 && 'text-danger',
                        )}
                      >
                        <span className="num block font-bold">{formatQty(variant.stock_qty)}</span>
                        <span className="num block text-2xs">{money.format(variant.sell_price)}</span>
                      </button>
                    ) : (
                      '—'
                    )}
                  </td>
                )
              })}
              <Sum of={colors.map((color) => cell(size, color))} />
            </tr>
          ))}
        </tbody>
        <tfoot>
          <tr>
            <th scope="row" className="td">
              المجموع
            </th>
            {colors.map((color) => (
              <Sum key={color} of={sizes.map((size) => cell(size, color))} />
            ))}
            <Sum of={products} />
          </tr>
        </tfoot>
      </table>
    </div>
  )
}

/**
 * Takes the products instead of a finished number, which leaves the handling of gaps to stockOf
 * alone.
 */
const Sum = ({ of }: { of: readonly (ProductRecord | null)[] }) => (
  <td className="td text-center font-bold">
    <span className="num">{formatQty(stockOf(of))}</span>
  </td>
)
