/*
 * Shows one customer's special prices in a modal, as a table or as cards, and lets the user add,
 * edit or delete them. The rows come from a query on the customer's id, and one piece of state
 * decides whether the nested price form is open and for which row. Deleting runs here through an
 * action, while adding and editing are left to that form. After a deletion the price queries are
 * named for refresh, so the list follows from the query and no local copy of the rows is kept.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { CustomerRecord } from '#src/domain/customers/records.ts'
import { type CustomerPriceRow, customerPricesApi } from '#src/domain/customers/special-prices.ts'
import { customerPriceQueries, useCustomerPrices } from '#src/domain/customers/use-customers.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { SpecialPriceDialog } from './special-price-dialog.tsx'

export interface CustomerSpecialPricesDialogProps {
  customer: CustomerRecord
  onClose: () => void
}

/** The products that one customer buys at a price of his own. */
export function CustomerSpecialPricesDialog({ customer, onClose }: CustomerSpecialPricesDialogProps) {
  const api = useApi()
  const money = useMoney()
  const query = useCustomerPrices(customer.id)
  // Three states in one value: null means no form, { row: null } opens it for a new price, and {
  // row } opens it to edit that price. The wrapper object is what tells "add" from "closed", so
  // testing dialog.row instead of dialog would lose the add case.
  const [dialog, setDialog] = useState<{ row: CustomerPriceRow | null } | null>(null)
  // The row given to run reaches call, which needs only its id. The confirmation is marked as
  // dangerous.
  const remove = useAction({
    call: (row: CustomerPriceRow) => customerPricesApi.remove(api, row.id),
    confirm: () => ({ title: 'حذف السعر الخاص؟', confirmLabel: 'حذف', danger: true }),
    refresh: customerPriceQueries,
  })
  // Used by both the table's last column and the card, so the two layouts offer the same buttons.
  // All rows share one remove action, so while a deletion is under way the delete button of every
  // row is disabled, not just the one pressed.
  const actions = (row: CustomerPriceRow) => (
    <span className="inline-flex gap-1">
      <IconButton icon="edit" title="تعديل" onClick={() => setDialog({ row })} />
      <IconButton
        icon="trash"
        tone="danger"
        title="حذف"
        disabled={remove.busy}
        onClick={() => void remove.run(row)}
      />
    </span>
  )
  // A null amount leaves the span empty, because React draws nothing for false. The test is
  // against null and not for truthiness, so a price of 0 is still formatted and shown.
  const amount = (value: number | null) => (
    <span className="num">{value !== null && money.format(value)}</span>
  )
  return (
    <Modal
      open
      size="lg"
      onClose={onClose}
      title={<RecordTitle what="أسعار خاصة —" name={customer.name} />}
      footer={
        <>
          <Button variant="primary" icon="plus" onClick={() => setDialog({ row: null })}>
            إضافة منتج
          </Button>
          <Button onClick={onClose}>إغلاق</Button>
        </>
      }
    >
      <ListBody
        query={query}
        rows={query.data}
        rowKey={(row) => row.id}
        empty={{
          icon: 'pricelist',
          title: 'لا توجد أسعار خاصة — الأسعار العامة تُطبَّق على هذا العميل',
        }}
        columns={[
          { key: 'product', header: 'المنتج', cell: (row) => <Name>{row.product_name}</Name> },
          { key: 'general', header: 'عام', align: 'figure', cell: (row) => amount(row.sell_price) },
          { key: 'wholesale', header: 'جملة', align: 'figure', cell: (row) => amount(row.wholesale_price) },
          { key: 'price', header: 'السعر الخاص', align: 'figure', cell: (row) => <b>{amount(row.price)}</b> },
          { key: 'actions', align: 'end', width: 92, cell: actions },
        ]}
        card={(row) => (
          <div className="flex items-center gap-3">
            <div className="min-w-0 flex-1">
              <div className="flex min-w-0">
                <Name className="font-semibold">{row.product_name}</Name>
              </div>
              <p className="text-secondary text-xs">
                عام: {amount(row.sell_price)}
                {row.wholesale_price !== null && <> · جملة: {amount(row.wholesale_price)}</>}
              </p>
            </div>
            <b>{amount(row.price)}</b>
            {actions(row)}
          </div>
        )}
      />
      {dialog && <SpecialPriceDialog customer={customer} row={dialog.row} onClose={() => setDialog(null)} />}
    </Modal>
  )
}
