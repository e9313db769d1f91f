/*
 * Collects a new preorder in a dialog and sends it to `preordersService.create`. What is typed
 * lives in three places: the customer in its own state, the items in `useLines` and the rest in
 * `useForm`. On each render the bill of the lines gives the total, the total gives the suggested
 * deposit, and that stands in the deposit field until somebody types there. The form's check reads
 * these derived figures, and `submit` then turns the texts into numbers and the local due time
 * into UTC.
 */
import { useMemo, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { addDays } from '#src/core/date-presets.ts'
import { localMidnight, todayIso } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { usePickerProducts } from '#src/domain/catalogue/use-products.ts'
import { depositMethods } from '#src/domain/customers/customer-payments.ts'
import { customersApi } from '#src/domain/customers/customers.ts'
import type { CustomerRecord } from '#src/domain/customers/records.ts'
import { useOrderBill } from '#src/domain/orders/use-order-bill.ts'
import { Button } from '#src/ui/button.tsx'
import { Combobox } from '#src/ui/combobox.tsx'
import { DateTimeField } from '#src/ui/date-time-field.tsx'
import { SelectField, TextAreaField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { type LineColumn, LineTable } from '#src/ui/line-table.tsx'
import { Name } from '#src/ui/name.tsx'
import { ProductPickDialog } from '#src/ui/product-picker.tsx'
import { DialogSums, SectionTitle, SummaryRow } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { useLines } from '#src/ui/use-lines.ts'
import {
  type NewPreorder,
  preorderQueries,
  preordersService,
  remainingDue,
  suggestedDeposit,
  usePreorderSettings,
} from './preorders.ts'

/**
 * Quantity and price stay texts while they are edited, so that a half-written number isn't changed
 * under the user's hands. They go through `figure` wherever they are counted with.
 */
interface OrderedLine {
  productId: string
  name: string
  quantity: string
  price: string
  taxRateId: string | null
}

/**
 * Text that isn't a number counts as 0. An emptied quantity thus fails the checks for more than
 * zero, while an emptied price or deposit is taken as 0.
 */
const figure = (text: string) => parseNumber(text) ?? 0

/** Takes an order for a day to come, with what the customer pays in advance. */
export function NewPreorderDialog({ onClose }: { onClose: () => void }) {
  const api = useApi()
  const money = useMoney()
  const bill = useOrderBill()
  const products = usePickerProducts()
  const { depositPct } = usePreorderSettings()
  const [customer, setCustomer] = useState<CustomerRecord | null>(null)
  const [picking, setPicking] = useState(false)
  const { lines, add, change, remove } = useLines<OrderedLine>()
  // Built again only when the money format changes, not with each key that is typed into a line.
  const columns = useMemo(() => orderedColumns(money), [money])
  // Worked out from the lines on each render and never stored, so it can't lag behind them. Each
  // line takes its product's tax rate along, because the bill needs it to reach the amount with
  // tax.
  const total = bill(
    { order_type: 'preorder' },
    lines.map((line) => ({
      item: { unit_price: figure(line.price), products: { tax_rate_id: line.taxRateId } },
      quantity: figure(line.quantity),
    })),
  ).due
  // A total of 200 at 50 percent suggests '100'. With no total the field stays empty and doesn't
  // show a 0.
  const suggested = total > 0 ? String(suggestedDeposit(total, depositPct, money.decimals)) : ''
  // The order starts out due tomorrow at noon: a dialog opened on 2026-05-01 proposes
  // 2026-05-02T12:00. The text carries no zone and means the local time of this device.
  const form = useForm(
    () => ({
      customer: '',
      dueAt: `${todayIso(addDays(localMidnight(todayIso()), 1))}T12:00`,
      deposit: '',
      /** Until somebody has written one, the deposit follows the total. */
      isOwnDeposit: false,
      method: 'cash',
      notes: '',
    }),
    ({ dueAt }) => {
      // The customer isn't among the values given to this check, as the picked record is kept in
      // state. An error under the key `customer` still reaches the search field.
      if (!customer) return { customer: 'اختر العميل — العربون يُسجَّل على حسابه' }
      if (!dueAt) return { dueAt: 'أدخل موعد الاستلام' }
      if (lines.length === 0) return 'أضِف صنفاً واحداً على الأقل'
      if (lines.some((line) => figure(line.quantity) <= 0)) return 'الكميات يجب أن تكون أكبر من صفر'
      if (deposit < 0) return { deposit: 'العربون لا يكون سالباً' }
      // `deposit` is declared further down, so this check must not run before the render has
      // passed that declaration. A deposit equal to the total is allowed: the order is then paid
      // in full beforehand.
      return deposit > total ? { deposit: 'العربون يتجاوز إجمالي الطلب' } : null
    },
  )
  const { values, errors } = form
  // Goes by the flag and not by whether the text is empty: somebody who clears the field means no
  // deposit, and the suggestion must not come back. The empty text then counts as 0.
  const depositText = values.isOwnDeposit ? values.deposit : suggested
  const deposit = figure(depositText)
  const save = useAction({
    // The `id` comes from `useAction` and becomes the id of the order itself, by which a repeated
    // sending is recognised.
    call: (order: NewPreorder, id) => preordersService.create(api, order, id),
    success: ({ order_number: number }) => `تم إنشاء الطلب المسبق ${number}`,
    refresh: preorderQueries,
    onDone: onClose,
  })

  function submit(): void {
    // Narrows the type for the lines below; the message about a missing customer comes from the
    // form's check.
    if (!customer) return
    void save.run({
      customer_id: customer.id,
      phone: customer.phone,
      due_at: new Date(values.dueAt).toISOString(),
      notes: values.notes,
      deposit,
      deposit_method: values.method as NewPreorder['deposit_method'],
      items: lines.map((line) => ({
        product_id: line.productId,
        product_name: line.name,
        quantity: figure(line.quantity),
        unit_price: figure(line.price),
      })),
    })
  }

  return (
    <FormDialog
      size="lg"
      title="طلب مسبق جديد"
      submitLabel={deposit > 0 ? 'حفظ الطلب وقبض العربون' : 'حفظ الطلب'}
      form={{ ...form, changed: form.changed || customer !== null || lines.length > 0 }}
      busy={save.busy}
      onClose={onClose}
      onSubmit={submit}
      actions={
        <DialogSums
          total={
            <>
              <SummaryRow bold label="الإجمالي مع الضريبة" value={money.format(total)} />
              <SummaryRow
                label="المتبقي عند التسليم"
                value={money.format(remainingDue(total, deposit, money.decimals))}
              />
            </>
          }
        />
      }
    >
      <div className="grid items-start gap-4 sm:grid-cols-2">
        <Combobox<CustomerRecord>
          autoFocus
          label="العميل"
          placeholder="ابحث بالاسم أو الهاتف…"
          icon="person"
          hint={
            customer
              ? `رصيد العميل الحالي ${money.format(customer.balance)}`
              : 'العربون يُسجَّل أمانةً على حساب العميل'
          }
          {...(errors.customer && { error: errors.customer })}
          search={(text) => customersApi.search(api, text, 8)}
          value={customer}
          onPick={(picked) => {
            // The record goes into state alone. The form's own `customer` value remains an empty
            // text and exists for the sake of its error.
            setCustomer(picked)
            form.set({ customer: '' })
          }}
          onClear={() => setCustomer(null)}
          itemKey={({ id }) => id}
          itemText={({ name, phone }) => (phone ? `${name} · ${phone}` : name)}
        >
          {({ name, phone }) => (
            <>
              <Name className="min-w-0 flex-1">{name}</Name>
              {phone && <span className="num text-secondary text-xs">{phone}</span>}
            </>
          )}
        </Combobox>
        <DateTimeField
          label="موعد الاستلام"
          usualTime="12:00"
          value={values.dueAt}
          onChange={(dueAt) => form.set({ dueAt })}
          error={errors.dueAt || undefined}
        />
      </div>
      <SectionTitle
        action={
          <Button size="sm" icon="add" onClick={() => setPicking(true)}>
            إضافة صنف
          </Button>
        }
      >
        الأصناف
      </SectionTitle>
      <LineTable
        label="الأصناف"
        lines={lines}
        columns={columns}
        onChange={change}
        onRemove={remove}
        removeLabel="حذف الصنف"
        empty="لا أصناف بعد"
      />
      <div className="grid items-start gap-4 sm:grid-cols-2">
        <AmountField
          label={`العربون (الافتراضي ${depositPct}%)`}
          value={depositText}
          error={errors.deposit || undefined}
          onChange={(event) => form.set({ deposit: event.target.value, isOwnDeposit: true })}
        />
        <SelectField label="طريقة قبض العربون" options={depositMethods} {...form.field('method')} />
      </div>
      <TextAreaField rows={2} label="ملاحظات (نص الكيك، التصميم، الحساسية…)" {...form.field('notes')} />
      <ProductPickDialog
        open={picking}
        products={products.data ?? []}
        loading={products.isPending}
        onClose={() => setPicking(false)}
        onPick={({ id, name, sell_price, tax_rate_id }) => {
          // A picked product starts as one piece at its selling price. The price is copied into
          // the line, so changing it there affects this order and not the product.
          add({ productId: id, name, quantity: '1', price: String(sell_price), taxRateId: tax_rate_id })
          setPicking(false)
        }}
      />
    </FormDialog>
  )
}

/**
 * Stands below the component that uses it, which works because it is called during a render, when
 * the module has long been evaluated. The `field` entries name the text of `OrderedLine` that a
 * column edits.
 */
const orderedColumns = (money: MoneyFormatter): LineColumn<OrderedLine>[] => [
  { key: 'name', head: 'الصنف', width: 160, grow: 2, show: ({ name }) => <Name>{name}</Name> },
  {
    key: 'quantity',
    head: 'الكمية',
    field: 'quantity',
    kind: 'quantity',
    width: 90,
    // The same test as in the form's check, here to mark the very line that is wrong, since the
    // form's message speaks of the quantities in general.
    error: ({ quantity }) => figure(quantity) <= 0 && 'الكمية يجب أن تكون أكبر من صفر',
  },
  { key: 'price', head: 'السعر', field: 'price', kind: 'amount', width: 110 },
  {
    key: 'amount',
    head: 'المبلغ',
    width: 100,
    // Plain quantity times price, so 3 at 12.5 shows 37.5. It doesn't pass through the bill, so
    // this column need not add up to the total with tax.
    show: ({ quantity, price }) => (
      <span className="num">{money.number(figure(quantity) * figure(price))}</span>
    ),
  },
]
