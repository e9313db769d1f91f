/*
 * Shows one order in a modal and carries out what is done to it as a whole: saving its header,
 * sending dishes to the kitchen, printing, splitting, moving, cancelling and billing. The polled
 * order gets this device's own payments laid over it and then goes to LoadedOrder, which holds the
 * actions. Header text lives in useHeader, which measures typing against the header last taken
 * over. A write takes the typed differences from patch(), passes them through writing() to add
 * what the server is believed to hold, and calls saved() once it has gone through. Sums are worked
 * out anew from the order on each render.
 */
import { useEffect, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { useMoney } from '#src/core/app-store.ts'
import { changedFields } from '#src/core/changed-fields.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { OrderBill } from '#src/domain/orders/order-bill.ts'
import { asPaidHere, usePaidHere } from '#src/domain/orders/paid-here.ts'
import { usePrintTicket } from '#src/domain/orders/print-ticket.ts'
import {
  courseLabel,
  type DineOrder,
  deliveryFeeOf,
  headerOfOrder,
  isOpenOrder,
  orderStates,
  orderTypes,
  paidForOrder,
  salesOfOrder,
} from '#src/domain/orders/records.ts'
import { deliveryFeeLabel } from '#src/domain/orders/service-charge.ts'
import { crumb } from '#src/domain/orders/sold-dishes.ts'
import { openItems, openPieces } from '#src/domain/orders/split-bill.ts'
import { useOrderBill } from '#src/domain/orders/use-order-bill.ts'
import { Button } from '#src/ui/button.tsx'
import { confirmDialog } from '#src/ui/confirm.tsx'
import { TextAreaField, TextField } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { type Form, useForm } from '#src/ui/form-dialog.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { DialogSums, SummaryRow } from '#src/ui/summary.tsx'
import { loseChanges, useUnsaved } from '#src/ui/unsaved.ts'
import { useAction } from '#src/ui/use-action.ts'
import { diningService, type OrderChanges, orderQueries, useDineOrder } from './dining-service.ts'
import { MoveMergeDialog } from './move-merge-dialog.tsx'
import { OrderDishes } from './order-dishes.tsx'
import { SplitBillDialog } from './split-bill-dialog.tsx'
import { startOrderCheckout } from './start-checkout.ts'

export interface OrderDetailDialogProps {
  orderId: string
  onClose: () => void
  /** The guests have joined another order. */
  onShow: (orderId: string) => void
}

/** One order in a waiter's hands. It is read again all the time, for others write it too. */
export function OrderDetailDialog({ orderId, onClose, onShow }: OrderDetailDialogProps) {
  const query = useDineOrder(orderId)
  const paid = usePaidHere()
  const order = query.data
  // This one branch covers loading, a failed read and an id that has no order; QueryBody tells
  // them apart. LoadedOrder can therefore count on an order being there.
  if (!order) {
    return (
      <Modal open size="lg" onClose={onClose} title="طلب">
        <QueryBody query={query} empty={() => ({ title: 'الطلب غير موجود' })}>
          {() => null}
        </QueryBody>
      </Modal>
    )
  }
  // What this device has sold without a line is paid.
  return (
    <LoadedOrder
      key={order.id}
      order={asPaidHere(order, paid, query.dataUpdatedAt)}
      onClose={onClose}
      onShow={onShow}
    />
  )
}

/**
 * What a button adds to a save: the course number or 'all' for the kitchen, and the message shown
 * on success. The header isn't part of it, because save() reads that from the form.
 */
type Pressed = { send?: OrderChanges['send']; said?: string }

/**
 * Turns the order into form text. Null becomes an empty string and 0 guests an empty field, while
 * 4 guests become '4'. With strings throughout, two headers can be compared through their JSON.
 */
const headerOf = (order: DineOrder) => ({
  guests: order.guests > 0 ? String(order.guests) : '',
  customer_name: order.customer_name ?? '',
  phone: order.phone ?? '',
  address: order.address ?? '',
  notes: order.notes ?? '',
})
type Header = ReturnType<typeof headerOf>

/**
 * Its parent keys it by order id, so the open dialog, the unanswered course and the typed header
 * start afresh when onShow leads to another order. A new read of the same order keeps them.
 */
function LoadedOrder({
  order,
  onClose,
  onShow,
}: Omit<OrderDetailDialogProps, 'orderId'> & { order: DineOrder }) {
  const api = useApi()
  const navigate = useNavigate()
  const form = useHeader(order)
  const [dialog, setDialog] = useState<'split' | 'move' | null>(null)
  /** A course that may have reached the kitchen without an answer, so that its ticket wasn't printed. */
  const [unanswered, setUnanswered] = useState<number | null>(null)
  const isOpen = isOpenOrder(order)
  const open = openItems(order)
  // True as soon as one dish has a paid piece. It changes the warning before cancelling and the
  // label of the billing button.
  const isPartlyPaid = order.order_items.some((item) => item.paid_qty > 0)

  // The single write behind saving and sending. The header is fixed at the press by save();
  // writing() notes it as tried before the request goes out, so a lost answer is covered too.
  const change = useAction({
    call: ({ header, send }: Pressed & Pick<OrderChanges, 'header'>, key) =>
      diningService.change(api, order.id, { ...form.writing(header), send: send ?? null }, key),
    success: (_state, { said }) => said,
    refresh: orderQueries,
    onDone: form.saved,
  })
  // A send to the kitchen also takes this way, so a header that was typed but not yet saved is
  // stored together with it.
  const save = (pressed: Pressed) => change.run({ ...pressed, header: form.patch() })
  // Typed header changes aren't written here; they go when the dialog closes.
  const cancel = useAction({
    call: () => diningService.cancel(api, order.id),
    confirm: () => ({
      title: 'إلغاء الطلب',
      body: isPartlyPaid
        ? 'تبقى الأصناف المدفوعة ويُغلق الطلب بها، ويُلغى الباقي. لا يمكن التراجع.'
        : 'هل أنت متأكد من إلغاء هذا الطلب؟ لا يمكن التراجع.',
      confirmLabel: 'إلغاء الطلب',
      cancelLabel: 'رجوع',
      danger: true,
    }),
    refresh: orderQueries,
    onDone: onClose,
  })
  // Writes the header without sending any dish, and does nothing when nothing was typed. It
  // doesn't mark the form as saved; goToTill does that later, both for the split dialog and for
  // toTill.
  const saveTyped = async () => {
    if (form.changed) await diningService.change(api, order.id, form.writing(form.patch()))
  }
  // The form is marked as saved first, so that the typed header no longer counts as unsaved when
  // the dialog closes and the route changes.
  const goToTill = () => {
    form.saved()
    onClose()
    void navigate('/pos')
  }
  // Notes that were typed go along, and the bill is made of what stands on the order now.
  const toTill = useAction({
    // The order of steps matters: typed text is stored first, then the order is read anew, so the
    // checkout carries both that text and what others have added. Each check below runs on this
    // new read and not on the order on screen, and stops before a checkout has begun.
    call: async () => {
      await saveTyped()
      const present = await diningService.get(api, order.id)
      if (!present || !isOpenOrder(present)) throw new Error('الطلب أُغلق من جهاز آخر')
      if (present.order_items.length === 0) {
        throw new Error('لا يمكن التحويل لفاتورة — الطلب لا يحوي أصنافاً')
      }
      // There are dishes here, but none with anything left to bill, for example a single line of 2
      // pieces with both paid.
      if (openItems(present).length === 0) {
        throw new Error('تعذّر التحويل — كل بنود الطلب مفوترة أو غير مرتبطة بمنتجات')
      }
      startOrderCheckout(present)
    },
    refresh: orderQueries,
    onDone: goToTill,
  })

  const print = usePrintTicket()
  // The patch is taken before the save. Afterwards saved() has made the typed values the new
  // starting point, and patch() would come back empty. The ticket needs it because the order held
  // here is still the one from before the press, so the typed header is laid over it.
  async function fire(course: number): Promise<void> {
    const typed = form.patch()
    const fired = await save({ send: course, said: `أُطلقت ${courseLabel(course)} للمطبخ` })
    // Without an answer the course number is kept, and OrderDishes goes on offering that course
    // even if none of its dishes waits any more. An answered press clears it.
    setUnanswered(fired ? null : course)
    // Others may have added dishes, or sent some: the cook reads what this press has sent.
    if (fired && fired.sent.length > 0) print({ ...order, ...typed, order_items: fired.sent }, course)
  }
  // Asks first only when something was typed; a refusal keeps the dialog open with the text in
  // place.
  async function leave(): Promise<void> {
    if (!form.changed || (await confirmDialog(loseChanges))) onClose()
  }

  const busy = change.busy || cancel.busy || toTill.busy
  // The split and move dialogs take the place of this modal instead of lying on top of it. This
  // component stays mounted meanwhile, so the typed header is still there on the way back.
  if (dialog === 'split')
    return (
      <SplitBillDialog
        order={order}
        onClose={() => setDialog(null)}
        saveTyped={saveTyped}
        onBilled={goToTill}
      />
    )
  if (dialog === 'move')
    return (
      <MoveMergeDialog
        order={order}
        onClose={() => setDialog(null)}
        onMoved={(id) => {
          // The dialog has to be cleared by hand: if the id is that of this same order, the key
          // stays the same and the move dialog would remain open.
          setDialog(null)
          onShow(id)
        }}
      />
    )
  return (
    <Modal
      open
      size="xl"
      busy={busy}
      closeOnBackdrop={!form.changed}
      onClose={() => void leave()}
      title={<OrderTitle order={order} />}
      footer={
        <>
          <OrderSums order={order} />
          {isOpen ? (
            <>
              <Button variant="danger" disabled={busy} onClick={() => void cancel.run()}>
                إلغاء الطلب
              </Button>
              <Button
                icon="save"
                disabled={busy || !form.changed}
                onClick={() => void save({ said: 'تم حفظ الطلب' })}
              >
                حفظ الطلب
              </Button>
              <Button
                icon="soup_kitchen"
                disabled={busy || order.order_items.length === 0}
                onClick={() => void save({ send: 'all', said: 'تم إرسال الطلب للمطبخ' })}
              >
                إرسال للمطبخ
              </Button>
              <Button
                variant="primary"
                icon="point_of_sale"
                loading={toTill.busy}
                disabled={busy}
                onClick={() => void toTill.run()}
              >
                {isPartlyPaid ? 'فوترة الباقي' : 'تحويل لفاتورة'}
              </Button>
            </>
          ) : (
            <Button onClick={onClose}>إغلاق</Button>
          )}
        </>
      }
    >
      <div className="flex flex-col gap-4">
        {isOpen && (
          <div className="flex flex-wrap gap-2">
            <Button
              size="sm"
              icon="print"
              disabled={order.order_items.length === 0}
              onClick={() => {
                // What is paid was cooked before, or goes to the kitchen by itself.
                const unpaid = order.order_items.filter((item) => item.quantity - item.paid_qty > crumb)
                // This ticket is printed without a save, so the typed header is laid over the
                // stored one. A line of 2 with both paid leaves 0 and is dropped; 3 with 1 paid
                // leaves 2 and stays.
                print({ ...order, ...form.patch(), order_items: unpaid })
              }}
            >
              تذكرة المطبخ
            </Button>
            <Button size="sm" icon="receipt" disabled={open.length === 0} onClick={() => setDialog('split')}>
              تقسيم الفاتورة
            </Button>
            <Button size="sm" icon="swap_horiz" onClick={() => setDialog('move')}>
              نقل / دمج
            </Button>
          </div>
        )}
        <OrderDishes
          order={order}
          isOpen={isOpen}
          unanswered={unanswered}
          onFire={(course) => void fire(course)}
        />
        <HeaderFields type={order.order_type} form={form.form} disabled={!isOpen} />
      </div>
    </Modal>
  )
}

/** What is typed stays while others write the order; all else follows them. */
function useHeader(order: DineOrder) {
  const form = useForm<Header>(() => headerOf(order))
  const { changed, restart, values } = form
  // Kept as text so that it compares by value: a new read may bring a new order object with the
  // very same header, and that must not reset the form.
  const stored = JSON.stringify(headerOf(order))
  // The header that typing is measured against. It stands still while the user types, even when
  // the order moves on. If notes are typed here and another device sets the guests to 4, patch()
  // still holds the notes alone.
  const opened = useRef(stored)
  /** As it was read, and as this dialog has tried to write it since. */
  const believed = useRef([headerOfOrder(order)])
  useUnsaved({ changed })
  useEffect(() => {
    // Typed text wins over a newer read. Once nothing is changed, a differing header is taken
    // over, and the three places that remember it move together: opened, believed and the form.
    if (changed || opened.current === stored) return
    opened.current = stored
    believed.current = [headerOfOrder(order)]
    restart(JSON.parse(stored) as Header)
  }, [changed, stored, restart, order])
  function patch() {
    // Only fields that differ are returned, so untouched ones can't overwrite the work of others.
    // Guests become a whole number of at least 0: 2.6 gives 3, -2 gives 0, and text without a
    // readable number gives 0.
    const { guests, ...texts } = changedFields(values, JSON.parse(opened.current) as Header)
    return {
      ...texts,
      ...(guests !== undefined && { guests: Math.max(0, Math.round(parseNumber(guests) ?? 0)) }),
    }
  }
  return {
    form,
    changed,
    patch,
    /** For the server, which refuses to write over what others have written since. */
    writing(header: OrderChanges['header']) {
      // Taken before the new attempt is added, so the server gets the beliefs from before this
      // write. Say a first try writes the note 'A' and its answer is lost: the second try sends
      // the header as read plus 'A', and finding 'A' stored is then no surprise.
      const before = believed.current
      // Noted in trimmed form, with blank text as null: ' A ' becomes 'A' and spaces alone become
      // null. Without a header the list is empty and an empty attempt is added.
      const written = Object.entries(header ?? {}).map(([name, value]) => [
        name,
        typeof value === 'string' ? value.trim() || null : value,
      ])
      believed.current = [...before, Object.fromEntries(written)]
      return { header, believed: before }
    },
    // Makes the present values the new starting point in both places, the ref that patch()
    // compares with and the form itself. Moving just one of them would let `changed` and patch()
    // disagree.
    saved() {
      opened.current = JSON.stringify(values)
      restart(values)
    },
  }
}

/**
 * Fields that don't fit the order type aren't shown, yet their values stay in the form. As nobody
 * can change them, they don't get into a patch. The fieldset switches them all off at once when
 * the order is closed.
 */
function HeaderFields({ type, form, disabled }: { type: string; form: Form<Header>; disabled: boolean }) {
  return (
    <fieldset disabled={disabled} className="grid min-w-0 gap-3 sm:grid-cols-2">
      {type === 'dine_in' ? (
        <QuantityField label="عدد الضيوف" inputMode="numeric" {...form.field('guests')} />
      ) : (
        <>
          <TextField label="اسم العميل" {...form.field('customer_name')} />
          <TextField ltr type="tel" label="رقم الهاتف" {...form.field('phone')} />
        </>
      )}
      {type === 'delivery' && (
        <TextField className="sm:col-span-2" label="العنوان" {...form.field('address')} />
      )}
      <TextAreaField
        className="sm:col-span-2"
        rows={2}
        label="ملاحظات عامة على الطلب"
        {...form.field('notes')}
      />
    </fieldset>
  )
}

function OrderTitle({ order }: { order: DineOrder }) {
  // From two sales on, all their invoice numbers are listed. Otherwise the number of the sale
  // linked to the order itself is shown, if there is one.
  const invoices = salesOfOrder(order).map((sale) => sale.invoice_number)
  const invoice = order.sales?.invoice_number
  return (
    <span className="flex min-w-0 flex-wrap items-center gap-2">
      <span>طلب</span>
      <span className="num">{order.order_number}</span>
      <Badge>{orderTypes.label(order.order_type)}</Badge>
      <Badge {...orderStates.badge(order.status)} />
      {order.dining_tables && (
        <Badge tone="primary">
          <Name>{order.dining_tables.name}</Name>
        </Badge>
      )}
      {invoices.length > 1 ? (
        <span className="font-normal text-secondary text-xs">
          <span>فواتير التقسيم:</span> <span className="num">{invoices.join('، ')}</span>
        </span>
      ) : (
        invoice && (
          <span className="font-normal text-secondary text-xs">
            <span>الفاتورة:</span> <span className="num">{invoice}</span>
          </span>
        )
      )}
    </span>
  )
}

/** Names only what is in it. */
function totalLabel({ tax, service }: OrderBill): string {
  // A tax of 0 with a service of 5 gives the label that names the service alone; with both at 0 it
  // is the plain total.
  if (tax > 0) return service > 0 ? 'الإجمالي مع الضريبة والخدمة' : 'الإجمالي مع الضريبة'
  return service > 0 ? 'الإجمالي مع الخدمة' : 'الإجمالي'
}

/**
 * The total of an open order is worked out from all its dishes, paid ones included. A closed order
 * shows what was paid for it, and falls back to the worked-out sum when that is 0. The unbilled
 * row appears only while an open order is partly paid.
 */
function OrderSums({ order }: { order: DineOrder }) {
  const money = useMoney()
  const bill = useOrderBill()
  const fee = deliveryFeeOf(order)
  const whole = bill(
    order,
    order.order_items.map((item) => ({ item, quantity: item.quantity })),
    fee,
  )
  // Only the open pieces of each dish, for the row that tells what is still to be billed.
  const left = openItems(order).map((item) => ({ item, quantity: openPieces(item) }))
  const isPartlyPaid = order.order_items.some((item) => item.paid_qty > 0)
  // Today's offers are no business of what was paid last week.
  const total = (!isOpenOrder(order) && paidForOrder(order)) || whole.due
  return (
    <DialogSums
      total={
        <>
          {fee > 0 && <SummaryRow label={deliveryFeeLabel} value={money.format(fee)} />}
          <SummaryRow bold label={totalLabel(whole)} value={money.format(total)} />
          {isPartlyPaid && isOpenOrder(order) && (
            <SummaryRow bold label="غير المفوتر" value={money.format(bill(order, left, fee).due)} />
          )}
        </>
      }
    />
  )
}
