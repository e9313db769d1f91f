/*
 * Lets the cashier pick one part of an order's bill and sends it to the till. Earlier sales decide
 * which ways of splitting are offered; the picked mode, number of people and ticked items give a
 * choice, the choice gives lines, and the lines give the amount due. On confirming, toTill saves
 * typed changes, loads the order again and checks the choice against that copy before the checkout
 * starts. Each run hands over a single part.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatQty } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  type DineOrder,
  deliveryFeeOf,
  isOpenOrder,
  salesOfOrder,
  splitPartsOf,
} from '#src/domain/orders/records.ts'
import { nextPart, openItems, openPieces, type SplitChoice } from '#src/domain/orders/split-bill.ts'
import { useOrderBill } from '#src/domain/orders/use-order-bill.ts'
import { Button } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { Stepper } from '#src/ui/stepper.tsx'
import { DialogSums, SummaryRow } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { diningService, orderQueries } from './dining-service.ts'
import { linesOfChoice, paidParts, startOrderCheckout } from './start-checkout.ts'

/**
 * The dialog is open for as long as it is mounted, so the parent has to unmount it in onClose for
 * it to disappear.
 */
interface SplitBillDialogProps {
  order: DineOrder
  onClose: () => void
  /** Writes down what was typed into the order before. */
  saveTyped: () => Promise<unknown>
  /** The till has the bill. */
  onBilled: () => void
}

/** One bill for several guests: in equal parts, or each pays their own dishes. */
export function SplitBillDialog({ order, onClose, saveTyped, onBilled }: SplitBillDialogProps) {
  const api = useApi()
  const money = useMoney()
  const bill = useOrderBill()
  const sales = salesOfOrder(order)
  // Above 1, earlier bills have already fixed the number of equal parts. The stepper is then
  // locked and the switch between the modes is hidden, so that the remaining parts keep the same
  // size.
  const fixedParts = splitPartsOf(order)
  // After bills of single dishes, equal parts of the rest would be nobody's fair share.
  const isEqualOffered = sales.length === 0 || fixedParts > 1
  const [mode, setMode] = useState<'equal' | 'items'>(isEqualOffered ? 'equal' : 'items')
  const [people, setPeople] = useState(2)
  const [chosen, setChosen] = useState<readonly string[]>([])

  const items = openItems(order)
  // Listed at the bottom for information only; what can be ticked comes from openItems.
  const invoiced = order.order_items.filter((item) => 'sale_id' in item.meta)
  // A fixed number beats the stepper: with 4 parts fixed, people still holds its initial 2, but
  // parts is 4.
  const parts = fixedParts > 1 ? fixedParts : people
  // Paid parts are looked up only for a fixed split; a new one starts from an empty list. A null
  // result leaves choice null, so nothing can be sent.
  const part = nextPart(fixedParts > 1 ? paidParts(order) : [], parts)
  // mode alone isn't enough: it keeps its value from the first render, while a sale that shows up
  // in the order later can rule equal parts out.
  const isEqual = mode === 'equal' && isEqualOffered
  // Ticks are kept by id and can outlive their item. If a, b and c are ticked and b is no longer
  // open, only a and c are billed.
  const itemIds = chosen.filter((id) => items.some((item) => item.id === id))
  // null means that there is nothing to bill: no equal part is left, or no open item is ticked.
  // The lines are then empty and the till button is disabled.
  const choice: SplitChoice | null = isEqual
    ? part === null
      ? null
      : { mode: 'equal', part, parts }
    : itemIds.length > 0
      ? { mode: 'items', itemIds }
      : null
  // These lines come from the order as last rendered and serve the display and the button; toTill
  // works them out again from the fresh order.
  const lines = choice ? linesOfChoice(order, choice) : []
  // Offers look at each invoice alone: a part may cost more than its share of the whole. The first one has the delivery, too.
  const { due } = bill(order, lines, deliveryFeeOf(order))

  // Each check throws before startOrderCheckout is reached, so a refused choice hands nothing to
  // the till.
  const toTill = useAction({
    call: async (wanted: SplitChoice) => {
      // Saving has to come first: the order is read back next, and the bill is made from that
      // copy, so typed changes would otherwise be absent from it.
      await saveTyped()
      // Others may have paid or ordered since.
      const present = await diningService.get(api, order.id)
      // Stops both for an order that can't be found and for one that is no longer open.
      if (!present || !isOpenOrder(present)) throw new Error('الطلب أُغلق من جهاز آخر')
      // With 3 fixed parts and part 2 wanted, finding 2 among the paid parts of the fresh order
      // refuses it, so the same part isn't billed twice.
      const isTaken = wanted.mode === 'equal' && fixedParts > 1 && paidParts(present).includes(wanted.part)
      // For ticked items the test is whether any line is left; a choice that still yields at least
      // one goes through.
      if (isTaken || linesOfChoice(present, wanted).length === 0) {
        throw new Error('تغيّر الطلب من جهاز آخر — راجع التقسيم ثم أكّد مرة أخرى')
      }
      // Gets the freshly loaded order, not the prop, so the bill rests on the same data that the
      // checks above have passed.
      startOrderCheckout(present, wanted)
    },
    refresh: orderQueries,
    onDone: onBilled,
  })

  return (
    <Modal
      open
      onClose={onClose}
      busy={toTill.busy}
      title={`تقسيم فاتورة الطلب ${order.order_number}`}
      footer={
        <>
          <DialogSums total={<SummaryRow bold label="هذه الفاتورة:" value={money.format(due)} />} />
          <Button onClick={onClose}>إلغاء</Button>
          <Button
            variant="primary"
            icon="point_of_sale"
            disabled={!choice || lines.length === 0}
            loading={toTill.busy}
            onClick={() => choice && void toTill.run(choice)}
          >
            إلى الكاشير
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-4">
        {sales.length > 0 && (
          <Notice>
            <span>فواتير سابقة على هذا الطلب:</span>{' '}
            <span className="num">{sales.map((sale) => sale.invoice_number).join('، ')}</span>
            {fixedParts > 1 && <span>{` — بالتساوي على ${fixedParts} (التالي: فاتورة ${part})`}</span>}
          </Notice>
        )}
        {isEqualOffered && fixedParts === 0 && (
          <SegmentedControl
            label="طريقة التقسيم"
            value={mode}
            onChange={setMode}
            options={[
              { value: 'equal', label: 'بالتساوي' },
              { value: 'items', label: 'بالبنود' },
            ]}
          />
        )}
        {isEqual ? (
          <div className="flex flex-col gap-2">
            <div className="flex flex-wrap items-center gap-3">
              <span className="font-bold">عدد الأشخاص</span>
              <Stepper
                till
                label="عدد الأشخاص"
                value={parts}
                min={2}
                max={20}
                disabled={fixedParts > 1}
                onChange={setPeople}
              />
              {fixedParts === 0 && (
                <span className="text-secondary">
                  <span>كل فاتورة ≈</span> <b className="num">{money.format(bill(order, lines).due)}</b>
                </span>
              )}
            </div>
            <p className="text-secondary text-sm">
              {`تُنشأ ${parts} فواتير متتابعة بكميات مقسومة (الأخيرة تأخذ الباقي)؛ يُغلق الطلب عند اكتمالها.`}
            </p>
          </div>
        ) : (
          <ul className="flex flex-col divide-y divide-border">
            {items.length === 0 && <li className="py-4 text-center text-secondary">كل البنود مفوترة</li>}
            {items.map((item) => (
              <li key={item.id}>
                <label className="flex min-h-12 cursor-pointer items-center gap-3">
                  <input
                    type="checkbox"
                    className="size-5 shrink-0 accent-primary"
                    checked={chosen.includes(item.id)}
                    onChange={({ target }) =>
                      setChosen(target.checked ? [...chosen, item.id] : chosen.filter((id) => id !== item.id))
                    }
                  />
                  <span className="num text-secondary">×{formatQty(openPieces(item))}</span>
                  <Name className="min-w-0 flex-1 font-semibold">{item.product_name}</Name>
                  <span className="num">
                    {money.format(bill(order, [{ item, quantity: openPieces(item) }]).due)}
                  </span>
                </label>
              </li>
            ))}
          </ul>
        )}
        {invoiced.length > 0 && (
          <p className="flex flex-wrap gap-x-1 text-secondary text-sm">
            <span>بنود مفوترة سابقاً:</span>
            <Name className="whitespace-normal">
              {invoiced.map((item) => `${item.product_name} (${item.meta.invoice_number ?? '—'})`).join('، ')}
            </Name>
          </p>
        )}
      </div>
    </Modal>
  )
}
