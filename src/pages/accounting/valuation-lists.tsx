/*
 * Two tables of one inventory valuation, by product and by category. Both read the valuation they
 * are given, use `query` for the state of the list, and end their rows with the same value and
 * share columns. `Totals` closes each table with the matching two cells, while the cells before
 * them are passed in by the list. A change to the columns of a list therefore has to be matched in
 * its footer.
 */
import type { UseQueryResult } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQty } from '#src/core/numbers.ts'
import { round4 } from '#src/core/rounding.ts'
import { TotalCell } from '#src/domain/accounting/journal-lines-table.tsx'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { type InventoryValuation, valuationByCategory, valuationSummary } from './inventory-valuation.ts'

/** `12.5%` */
export const shareText = (percent: number): string => `${percent.toFixed(1)}%`

export interface ValuationListProps {
  query: UseQueryResult<InventoryValuation>
  /**
   * Handed over beside the query, and the source of all rows and totals here. While it is
   * undefined there are no rows and no footer.
   */
  valuation: InventoryValuation | undefined
}

/** What the rows of both lists end with. */
const worthColumns = (money: MoneyFormatter): DataTableColumn<{ value: number; share: number }>[] => [
  {
    key: 'value',
    header: 'القيمة',
    align: 'figure',
    cell: ({ value }) => <b className="num">{money.number(value)}</b>,
  },
  {
    key: 'share',
    header: withEnglish('النسبة %', 'Share %'),
    align: 'figure',
    // The share is already a percentage, not a fraction: 12.5 gives "12.5%", and 0.125 would give
    // "0.1%".
    cell: ({ share }) => <span className="num">{shareText(share)}</span>,
  },
]

const nothingFound = { icon: 'inventory', title: 'لا توجد أصناف مطابقة' } as const

/**
 * Stock below zero is shown in the danger color; zero itself is not.
 */
const Quantity = ({ qty }: { qty: number }) => (
  <span className={`num ${qty < 0 ? 'text-danger' : ''}`}>{formatQty(qty)}</span>
)

/** Whoever filed no product under a category has not called one so. */
const CategoryName = ({ name }: { name: string }) =>
  name === 'بلا قسم' ? <span>{name}</span> : <Name>{name}</Name>

/**
 * Adding fractions leaves binary residue, as 0.1 + 0.2 gives 0.30000000000000004; rounding the sum
 * removes it. Negative quantities lower the total, and no rows give 0.
 */
const quantityOf = (valuation: InventoryValuation) =>
  round4(valuation.rows.reduce((sum, { qty }) => sum + qty, 0))

/** The whole stock, product by product, the dearest first. */
export function ProductValues({ query, valuation }: ValuationListProps) {
  const money = useMoney()
  // The footer must fill the same columns as a row: one cell spans name, barcode and category,
  // then come the quantity and an empty cell under the cost, as unit costs have no meaningful sum.
  // `Totals` adds the value and a fixed 100%, which is not summed from the rounded shares.
  return (
    <ListBody
      dense
      query={query}
      rows={valuation?.rows}
      rowKey={({ product_id }) => product_id}
      columns={[
        { key: 'name', header: 'الصنف', minWidth: '12rem', cell: ({ name }) => <Name>{name}</Name> },
        {
          key: 'barcode',
          header: 'الباركود',
          ltr: true,
          cell: ({ barcode }) => <span className="font-mono text-xs">{barcode}</span>,
        },
        { key: 'category', header: 'القسم', cell: (row) => <CategoryName name={row.category_name} /> },
        { key: 'qty', header: 'الكمية', align: 'figure', cell: ({ qty }) => <Quantity qty={qty} /> },
        {
          key: 'cost',
          header: 'التكلفة',
          align: 'figure',
          // The cost of one unit. The card shows it as quantity × cost, but takes the value beside
          // it from the row instead of multiplying again.
          cell: ({ cost }) => <span className="num">{money.number(cost)}</span>,
        },
        ...worthColumns(money),
      ]}
      footer={
        valuation && (
          <Totals value={money.number(valuationSummary(valuation).stockValue)}>
            <TotalCell span={3}>الإجمالي</TotalCell>
            <TotalCell figure>{formatQty(quantityOf(valuation))}</TotalCell>
            <TotalCell />
          </Totals>
        )
      }
      card={(row) => (
        <RowCard
          title={<Name>{row.name}</Name>}
          notes={
            <>
              <span className="num">
                <Quantity qty={row.qty} /> × {money.number(row.cost)}
              </span>
              <CategoryName name={row.category_name} />
            </>
          }
          end={<b className="num">{money.format(row.value)}</b>}
        />
      )}
      empty={nothingFound}
    />
  )
}

/**
 * Groups the product rows by category on each render, so nothing about categories has to be kept
 * in step with the valuation. The name serves as the row key, which requires that a category
 * appears once in the grouped list.
 */
export function CategoryValues({ query, valuation }: ValuationListProps) {
  const money = useMoney()
  // The stock value and quantity in the footer come from the product rows, as in `ProductValues`,
  // so both tables end on the same totals. The count is the number of products, not of categories:
  // categories of 3 and 5 products end with 8.
  return (
    <ListBody
      dense
      query={query}
      rows={valuation && valuationByCategory(valuation.rows)}
      rowKey={({ name }) => name}
      columns={[
        { key: 'name', header: 'القسم', minWidth: '12rem', cell: ({ name }) => <CategoryName name={name} /> },
        {
          key: 'items',
          header: 'عدد الأصناف',
          align: 'figure',
          cell: ({ itemCount }) => <span className="num">{itemCount}</span>,
        },
        { key: 'qty', header: 'الكمية', align: 'figure', cell: ({ qty }) => <Quantity qty={qty} /> },
        ...worthColumns(money),
      ]}
      footer={
        valuation && (
          <Totals value={money.number(valuationSummary(valuation).stockValue)}>
            <TotalCell>الإجمالي</TotalCell>
            <TotalCell figure>{valuation.rows.length}</TotalCell>
            <TotalCell figure>{formatQty(quantityOf(valuation))}</TotalCell>
          </Totals>
        )
      }
      card={(category) => (
        <RowCard
          title={<CategoryName name={category.name} />}
          notes={
            <>
              <span>
                عدد الأصناف <span className="num">{category.itemCount}</span>
              </span>
              <span className="num">{shareText(category.share)}</span>
            </>
          }
          end={<b className="num">{money.format(category.value)}</b>}
        />
      )}
      empty={nothingFound}
    />
  )
}

/** Ends with what the stock is worth, which is all of it. */
const Totals = ({ value, children }: { value: string; children: ReactNode }) => (
  <tr>
    {children}
    <TotalCell figure>{value}</TotalCell>
    <TotalCell figure>100%</TotalCell>
  </tr>
)
