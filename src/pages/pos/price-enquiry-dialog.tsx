/*
 * Answers a typed or scanned text with an item's price and stock. A pause in typing and the Enter
 * key both lead to enquire, which asks enquirePrice and stores the outcome in one answer state
 * that the body draws by its kind. Two refs are shared along the way: the pending timer, and a
 * running number that tells the newest enquiry from those it has overtaken. The dialog is mounted
 * only while open, so each opening starts with an empty box.
 */
import { useEffect, useRef, useState } from 'react'
import { useAppStore, useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQty } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { usePriceWithTax } from '#src/domain/catalogue/use-price-with-tax.ts'
import { usePosFeatures } from '#src/domain/settings/pos-settings.ts'
import { Button } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { SearchBox } from '#src/ui/search-input.tsx'
import { LoadingBlock } from '#src/ui/states.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { TaxIncluded } from './layout/amount-due.tsx'
import { enquirePrice, type PriceEnquiry } from './price-enquiry.ts'

/** Tells price and stock of an item without touching the cart. */
export const PriceEnquiryDialog = ({ open, onClose }: { open: boolean; onClose: () => void }) =>
  open ? <EnquiryDialog onClose={onClose} /> : null

/**
 * One state instead of several flags, so a message and a found item can never show together.
 */
type Answer =
  { kind: 'none' | 'busy' } | { kind: 'failed'; message: string } | { kind: 'found'; found: PriceEnquiry }

function EnquiryDialog({ onClose }: { onClose: () => void }) {
  const api = useApi()
  const features = usePosFeatures()
  const [text, setText] = useState('')
  const [answer, setAnswer] = useState<Answer>({ kind: 'none' })
  // Number of the newest enquiry. It is a ref because replies that arrive later must read its
  // present value, and raising it needs no render.
  const latest = useRef(0)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(
    () => () => {
      clearTimeout(timer.current)
      // With the number raised on closing, a reply still under way is no longer the latest: it
      // sets no state, and enquirePrice stops after its product look-up without a note in the log.
      latest.current += 1
    },
    [],
  )

  // Starts an enquiry and makes all earlier ones stale. The number goes up before the blank check,
  // so emptying the box also drops a reply that is still on its way.
  async function enquire(typed: string): Promise<void> {
    clearTimeout(timer.current)
    latest.current += 1
    const own = latest.current
    const isLatest = () => own === latest.current
    const wanted = typed.trim()
    if (wanted === '') return setAnswer({ kind: 'none' })
    setAnswer({ kind: 'busy' })
    try {
      const found = await enquirePrice(api, wanted, {
        customerId: cartStore.getState().priceCustomerId,
        userId: useAppStore.getState().session?.user.id ?? null,
        features,
        isLatest,
      })
      // Must come before the result is read: enquirePrice returns null both for no match and for
      // an overtaken enquiry, and only the first may show the message that nothing matches.
      if (!isLatest()) return
      setAnswer(
        found ? { kind: 'found', found } : { kind: 'failed', message: `لا يوجد صنف مطابق لـ «${wanted}»` },
      )
    } catch {
      // The failure of an overtaken enquiry stays silent, as it would otherwise replace the newer
      // answer.
      if (isLatest()) setAnswer({ kind: 'failed', message: 'تعذّر تنفيذ الاستعلام' })
    }
  }

  return (
    <Modal
      open
      onClose={onClose}
      title="استعلام سعر ورصيد (F8)"
      footer={<Button onClick={onClose}>إغلاق</Button>}
    >
      <SearchBox
        autoFocus
        icon="barcode"
        placeholder="امسح الباركود أو اكتب اسم الصنف"
        aria-label="امسح الباركود أو اكتب اسم الصنف"
        value={text}
        onChange={(event) => {
          const typed = event.target.value
          setText(typed)
          clearTimeout(timer.current)
          // Each change restarts the 300 ms, so 6, 2 and 8 typed 100 ms apart lead to one enquiry,
          // for 628. An enquiry already under way remains the latest until this timer fires.
          timer.current = setTimeout(() => void enquire(typed), 300)
        }}
        onKeyDown={(event) => {
          // While an input method is composing, Enter confirms the composed word and is no request
          // to search.
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
          event.preventDefault()
          // The next scan takes the place of this one.
          event.currentTarget.select()
          // No second enquiry follows from the typing timer, since enquire clears it first.
          void enquire(text)
        }}
      />
      <div aria-live="polite" className="flex min-h-48 flex-col justify-center pt-3">
        {answer.kind === 'none' && (
          <p className="text-center text-hint text-sm">النتيجة تظهر هنا — لا يُضاف شيء للسلة.</p>
        )}
        {answer.kind === 'busy' && <LoadingBlock />}
        {answer.kind === 'failed' && (
          <p className="text-center font-semibold text-danger">{answer.message}</p>
        )}
        {answer.kind === 'found' && <Found {...answer.found} />}
      </div>
    </Modal>
  )
}

/**
 * Draws the batch and serial rows by the same product flags under which enquirePrice loads those
 * figures. Without the flags they are just 0 and null, and are not shown.
 */
function Found({ product, price, batchQty, nearestExpiry, serialCount }: PriceEnquiry) {
  const money = useMoney()
  // The large figure is the price with tax. The untaxed price gets a row of its own only when the
  // rate is above zero, as the two would otherwise be equal.
  const { percent, price: asPaid } = usePriceWithTax()(price, product.tax_rate_id)
  return (
    <div className="rounded-xl border border-border p-4">
      <Name className="whitespace-normal font-extrabold text-xl">{product.name}</Name>
      <p className="my-2 flex items-center justify-between gap-3 border-border border-b pb-2">
        <span className="flex flex-col leading-tight">
          <span>السعر</span>
          {percent > 0 && <TaxIncluded />}
        </span>
        {/* It is read out to the customer, who is going to pay it. */}
        <span className="num font-extrabold text-3xl text-primary">{money.format(asPaid)}</span>
      </p>
      {percent > 0 && <SummaryRow label="قبل الضريبة" value={money.format(price)} />}
      <SummaryRow
        label={withEnglish('الرصيد', 'Stock')}
        value={product.is_service ? 'صنف خدمة (بلا مخزون)' : formatQty(product.stock_qty)}
        bold
      />
      {product.barcode && <SummaryRow label="الباركود" value={product.barcode} />}
      {product.track_batch && (
        <SummaryRow
          label="الدفعات المتاحة"
          value={
            <span className="inline-block rtl:[direction:rtl]">
              <span>{formatQty(batchQty)}</span>
              {nearestExpiry && <span>{` · أقرب انتهاء ${formatDate(nearestExpiry)}`}</span>}
            </span>
          }
        />
      )}
      {product.track_serial && <SummaryRow label="أرقام تسلسلية متاحة" value={serialCount} />}
    </div>
  )
}
