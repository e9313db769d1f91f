/*
 * Shows the lines of one repair ticket with their total and, while the ticket is open, lets the
 * user add a part, labour or a deposit. A single `entry` state decides which dialog is mounted,
 * and every dialog gets the ticket and the same closing callback. Writes go through
 * `repairsService` inside `useAction`, which is told which queries to refresh. The lines
 * themselves come in through the `query` prop, so an added or removed line shows once that query
 * has been read again, not through a local edit.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatQty, parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { usePickerProducts } from '#src/domain/catalogue/use-products.ts'
import { useTaxOn, useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { depositMethods } from '#src/domain/customers/customer-payments.ts'
import { customerQueries } from '#src/domain/customers/use-customers.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { ProductPickDialog } from '#src/ui/product-picker.tsx'
import { QueryLoadState, type QueryState } from '#src/ui/query-state.tsx'
import { ErrorState } from '#src/ui/states.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  heldOf,
  leftToPay,
  type RepairItem,
  type RepairItemInput,
  type RepairTicket,
  repairItemsTotal,
  repairLineTotal,
  repairsService,
} from './tickets.ts'
import { repairQueries } from './use-repairs.ts'

interface RepairItemsProps {
  ticket: RepairTicket
  /**
   * `data` and `error` are looked at together: the error box appears only when there is no data,
   * so a failed re-read leaves the lines that were already loaded on screen.
   */
  query: QueryState & { data: readonly RepairItem[] | undefined; refetch: () => unknown }
  /** Its lines may still change. */
  isOpen: boolean
}

type Entry = 'part' | 'labour' | 'deposit'

/** The parts that a repair has used, its labour, and what the customer has to pay for both. */
export function RepairItems({ ticket, query, isOpen }: RepairItemsProps) {
  const money = useMoney()
  const { beforeTax } = useTaxWords()
  const taxOn = useTaxOn()
  // One value instead of three flags means that two dialogs can't be open together. Going back to
  // null unmounts the dialog, so the hooks inside it start anew at the next opening.
  const [entry, setEntry] = useState<Entry | null>(null)
  const close = () => setEntry(null)
  // While the lines load, or after a failed first read, this is an empty list and the total is 0.
  // The text for a ticket without lines therefore also checks `query.data`, or it would appear
  // during loading.
  const items = query.data ?? []
  // This sum is without added tax; tax enters only in the row for what is left. Lines of 2 × 50
  // and 1 × 100 give 200; if `taxOn` gives 30 and 80 is held, `leftToPay` returns 150, and with
  // 300 held it stops at 0. That row depends on `heldOf`, which prefers `held` to `deposit`, so it
  // disappears once a deposit of 80 has been used up and `held` is 0.
  const total = repairItemsTotal(items)
  return (
    <section className="flex flex-col gap-1">
      <div className="flex flex-wrap items-center justify-end gap-2">
        <h3 className="me-auto font-extrabold text-base text-primary">القطع والأجرة</h3>
        {isOpen && (
          <>
            <Button size="sm" icon="inventory_2" onClick={() => setEntry('part')}>
              قطعة من المخزون
            </Button>
            <Button size="sm" icon="build" onClick={() => setEntry('labour')}>
              أجرة / خدمة
            </Button>
          </>
        )}
      </div>
      <QueryLoadState q={query} />
      {Boolean(query.error) && !query.data && (
        <ErrorState error={query.error} onRetry={() => void query.refetch()} />
      )}
      {query.data && items.length === 0 && (
        <p className="py-6 text-center text-hint text-sm">لا بنود بعد — أضِف القطع المستخدمة وأجرة العمل</p>
      )}
      <ul className="divide-y divide-border">
        {items.map((item) => (
          <RepairItemRow key={item.id} item={item} isRemovable={isOpen} />
        ))}
      </ul>
      <div className="flex flex-wrap items-center gap-x-6 gap-y-2 border-border border-t pt-2">
        <div className="min-w-56 flex-1">
          <SummaryRow
            bold
            label={beforeTax ? 'الإجمالي قبل الضريبة:' : 'الإجمالي:'}
            value={money.format(total)}
          />
          {heldOf(ticket) > 0 && (
            <SummaryRow
              label={beforeTax ? 'المتبقي بعد العربون، شامل الضريبة:' : 'المتبقي بعد العربون:'}
              value={money.format(leftToPay(ticket, total, taxOn(items)))}
            />
          )}
        </div>
        {isOpen && (
          <Button
            size="sm"
            icon="payments"
            disabled={!ticket.customer_id}
            title={ticket.customer_id ? undefined : 'اربط التذكرة بعميل مسجَّل لتسجيل العربون'}
            onClick={() => setEntry('deposit')}
          >
            تسجيل عربون
          </Button>
        )}
      </div>
      {isOpen && !ticket.customer_id && (
        <p className="text-secondary text-xs sm:text-end">اربط التذكرة بعميل مسجَّل لتسجيل العربون</p>
      )}
      {entry === 'part' && <PartPicker ticket={ticket} onClose={close} />}
      {entry === 'labour' && <LabourDialog ticket={ticket} onClose={close} />}
      {entry === 'deposit' && <DepositDialog ticket={ticket} onClose={close} />}
    </section>
  )
}

/**
 * Each row has its own action, so a removal in progress disables the button of that row and leaves
 * the others usable.
 */
function RepairItemRow({ item, isRemovable }: { item: RepairItem; isRemovable: boolean }) {
  const api = useApi()
  const money = useMoney()
  const remove = useAction({
    call: () => repairsService.removeItem(api, item.id),
    refresh: repairQueries,
  })
  return (
    <li className="flex min-h-11 items-center gap-3 text-sm">
      <Icon name={item.is_service ? 'build' : 'inventory_2'} size={16} className="text-secondary" />
      <span className="flex min-w-0 flex-1">
        <Name>{item.product_name}</Name>
      </span>
      <span className="num min-w-10 text-secondary">×{formatQty(item.qty)}</span>
      <span className="num min-w-20 text-secondary max-sm:hidden">{money.number(item.unit_price)}</span>
      <b className="num sm:min-w-20">{money.number(repairLineTotal(item))}</b>
      {isRemovable && (
        <IconButton
          icon="trash"
          title="حذف"
          aria-label="حذف البند"
          tone="danger"
          disabled={remove.busy}
          onClick={() => void remove.run()}
        />
      )}
    </li>
  )
}

interface EntryProps {
  ticket: RepairTicket
  onClose: () => void
}

/**
 * Shared by the part and labour dialogs, so both write, refresh and close in the same way. They
 * differ only in the line that they pass to `run`.
 */
function useAddItem({ ticket, onClose }: EntryProps) {
  const api = useApi()
  return useAction({
    // The `id` that `useAction` hands over becomes the id of the stored line, through
    // `insertOnce`. Pass it on unchanged: an id made up inside this call would differ on a resend,
    // and the line could then be stored twice.
    call: (item: RepairItemInput, id) => repairsService.addItem(api, ticket.id, item, id),
    failure: 'تعذّرت إضافة البند',
    refresh: repairQueries,
    onDone: onClose,
  })
}

/**
 * Picking a product writes the line at once, with quantity 1 and the product's selling price;
 * there is no form in between. `is_service` stays false even for a service product, because the
 * flag marks labour without a product, and so such a line gets the stock icon.
 */
function PartPicker(props: EntryProps) {
  const products = usePickerProducts()
  const add = useAddItem(props)
  // The picker also counts as loading while the line is being written, not just while products are
  // fetched.
  return (
    <ProductPickDialog
      open
      products={products.data ?? []}
      loading={products.isLoading || add.busy}
      onClose={props.onClose}
      onPick={({ id, name, sell_price }) =>
        void add.run({
          product_id: id,
          product_name: name,
          qty: 1,
          unit_price: sell_price,
          is_service: false,
        })
      }
    />
  )
}

/**
 * Adds labour as a free line with `product_id` null. The quantity is fixed at 1, so the amount
 * typed is also the line's total.
 */
function LabourDialog(props: EntryProps) {
  const { ticket, onClose } = props
  const add = useAddItem(props)
  // An estimate of 150 is proposed as "150", while an estimate of 0 leaves the field empty. The
  // check accepts a price of 0 but turns text that yields no number into -1, which fails. The name
  // is trimmed here as it is on submit, so blanks alone don't pass.
  const form = useForm(
    // untranslated: stored with the ticket
    { name: 'أجرة صيانة', amount: ticket.estimate > 0 ? String(ticket.estimate) : '' },
    ({ name, amount }) =>
      name.trim() && (parseNumber(amount) ?? -1) >= 0 ? null : 'أدخل اسم الخدمة وسعراً صحيحاً',
  )
  return (
    <FormDialog
      size="sm"
      title="إضافة أجرة / خدمة"
      form={form}
      busy={add.busy}
      submitLabel="إضافة"
      onClose={onClose}
      onSubmit={() =>
        add.run({
          product_id: null,
          product_name: form.values.name.trim(),
          qty: 1,
          unit_price: parseNumber(form.values.amount) ?? 0,
          is_service: true,
        })
      }
    >
      <TextField
        autoFocus
        label="الوصف"
        // What is proposed is replaced by the first key.
        onFocus={(event) => event.target.select()}
        {...form.field('name')}
      />
      <AmountField label="المبلغ" {...form.field('amount')} />
      <NoticeBox>
        بند حرّ بلا صنف لا يُفوتَر تلقائياً من الكاشير — اربط الأجرة بصنف خدمة من «قطعة من المخزون» كي تدخل
        الفاتورة.
      </NoticeBox>
    </FormDialog>
  )
}

/**
 * Needs a ticket with a linked customer, since `repairsService.deposit` throws without one; the
 * button that opens this dialog is disabled in that case. The deposit is recorded as a customer
 * payment and adds no line to the ticket.
 */
function DepositDialog({ ticket, onClose }: EntryProps) {
  const api = useApi()
  const money = useMoney()
  // Unlike labour, an amount of 0 is refused here: missing numbers count as 0, and the amount must
  // be greater than that.
  const form = useForm({ amount: '', method: 'cash' }, ({ amount }) =>
    (parseNumber(amount) ?? 0) > 0 ? null : 'أدخل مبلغاً صحيحاً',
  )
  // A deposit changes both what the ticket holds and the customer's account, so both groups of
  // queries are refreshed. Leaving out `customerQueries` could keep an old balance on screen.
  const take = useAction({
    call: (payment: { amount: number; method: string }, id) =>
      repairsService.deposit(api, ticket, payment, id),
    // One that waits on this device has been told of already; it must not be taken a second time.
    success: ({ isQueued }, { amount }) =>
      isQueued ? null : `تم تسجيل عربون ${money.format(amount)} أمانةً على حساب العميل`,
    failure: 'تعذّر تسجيل العربون',
    refresh: [...repairQueries, ...customerQueries],
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title="تسجيل عربون"
      form={form}
      busy={take.busy}
      submitLabel="تأكيد"
      onClose={onClose}
      onSubmit={() => take.run({ amount: parseNumber(form.values.amount) ?? 0, method: form.values.method })}
    >
      <p className="text-secondary text-sm">
        يُسجَّل العربون أمانةً على حساب العميل ويُخصم من الفاتورة عند التسليم (الرصيد السابق).
      </p>
      <AmountField autoFocus label="المبلغ *" {...form.field('amount')} />
      <SelectField label="طريقة الدفع" options={depositMethods} {...form.field('method')} />
    </FormDialog>
  )
}
