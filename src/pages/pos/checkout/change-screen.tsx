/*
 * Works out what a finished sale leaves to tell the cashier and shows it until a button or a key
 * ends it. The change and the warnings are plain functions of the sold checkout, so the checkout
 * dialog can ask beforehand whether the screen is needed at all, and the screen then draws from
 * the same answers. While it is mounted it listens to the keyboard of the whole window. The first
 * key that writes something closes it and is passed on, so that a scan begun over this screen
 * loses no character.
 */
import { useEffect, useEffectEvent } from 'react'
import { flushSync } from 'react-dom'
import { useMoney } from '#src/core/app-store.ts'
import { roundMoney } from '#src/core/rounding.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { writtenBy } from '#src/ui/scan-watch.ts'
import { SummaryRow } from '#src/ui/summary.tsx'
import { TillButton } from '#src/ui/till-button.tsx'
import { shareLabel } from './checkout-summary.tsx'
import type { SoldCheckout } from './sell-cart.ts'

/** What goes back to the customer in cash. */
export function changeDue({ form, figures, rules }: SoldCheckout): number {
  // Only cash gives change: 400 paid on 345 due returns 55, while a payment below the due amount
  // gives 0 and not a negative sum.
  return form.method === 'cash' ? roundMoney(Math.max(0, figures.paid - figures.due), rules.decimals) : 0
}

/** What the cashier has to be told of the sale, beside its change. */
export function saleWarnings({ outcome, form }: SoldCheckout): string[] {
  // A credit sale saved offline was judged by the balance this device last received, so the
  // cashier is told so.
  const isFromMemory = outcome.pending && form.method === 'credit'
  const own = isFromMemory ? ['بيع آجل بلا اتصال — رصيد العميل كما في آخر تحديث'] : []
  // The set drops repeated texts. The screen uses each warning as its React key, so they have to
  // be unique.
  return [...new Set([...own, ...outcome.warnings])]
}

/**
 * When this is false the dialog ends the sale without a screen. A payment with one press also
 * opens it when another party bears a share, even if nothing here asks for it.
 */
export const needsChangeScreen = (sold: SoldCheckout): boolean =>
  changeDue(sold) > 0 || sold.outcome.pending || saleWarnings(sold).length > 0

/** The last thing that the cashier reads of a sale. The next customer's first scan ends it. */
export function ChangeScreen({ sold, onClose }: { sold: SoldCheckout; onClose: () => void }) {
  const money = useMoney()
  const { figures, outcome } = sold
  const { pending, invoiceNumber } = outcome
  const change = changeDue(sold)

  // An effect event sees the onClose of the latest render, although the listener below is
  // registered only once.
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    // The press that paid may still be held down.
    if (event.repeat) event.preventDefault()
    // Keys that write nothing, and a blank, are left to the dialog and its focused button.
    if (event.repeat || writtenBy(event).trim() === '') return
    if (event.ctrlKey || event.altKey || event.metaKey || event.isComposing) return
    // The closing has to be rendered before the next line asks for the focus; otherwise that would
    // still be on the button of this screen.
    flushSync(onClose)
    // The key is typed into whatever has the focus by now. Where nothing takes it, the page gets it as a scanner's.
    if (document.activeElement?.matches('input, textarea')) return
    event.preventDefault()
    const { key, code, shiftKey } = event
    // It bubbles from the body, so listeners on the document and the window hear it like a pressed
    // key.
    const again = { key, code, shiftKey, bubbles: true, cancelable: true }
    document.body.dispatchEvent(new KeyboardEvent('keydown', again))
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKey(event)
    // Capturing lets this run before the handlers of the focused element. The removal needs the
    // same flag, or the listener would stay.
    window.addEventListener('keydown', listener, true)
    return () => window.removeEventListener('keydown', listener, true)
  }, [])

  return (
    <Modal
      open
      size={pending ? 'md' : 'sm'}
      closeOnBackdrop={false}
      onClose={onClose}
      title={pending ? `حُفظت الفاتورة بلا اتصال — ${invoiceNumber}` : `تم البيع — ${invoiceNumber}`}
      footer={
        <TillButton autoFocus variant="primary" onClick={onClose} className="w-full">
          تم (Enter)
        </TillButton>
      }
    >
      <div className="flex flex-col items-center gap-3 text-center">
        <Icon
          name={pending ? 'cloud_off' : 'check_circle'}
          size={48}
          className={pending ? 'text-warning' : 'text-success'}
        />
        {change > 0 && (
          <div>
            <p className="font-bold text-lg text-secondary">الباقي للعميل</p>
            <p className="num font-extrabold text-[3.25rem] text-primary-ink leading-tight">
              {money.format(change)}
            </p>
          </div>
        )}
        {figures.partyAmount > 0 && (
          <div className="w-full">
            <SummaryRow label="الإجمالي" value={money.format(figures.total)} />
            <SummaryRow label={shareLabel(sold)} value={money.format(-figures.partyAmount)} tone="danger" />
            <SummaryRow
              bold
              label="المستحق من العميل"
              value={money.format(figures.due)}
              className="text-xl"
            />
          </div>
        )}
        {pending && (
          <>
            <p className="font-bold">حُفظت الفاتورة على هذا الجهاز بلا اتصال</p>
            <p className="num font-extrabold text-2xl">{invoiceNumber}</p>
            <p className="text-secondary text-sm">رقم مؤقت — يُستبدل برقم رسمي عند الاتصال</p>
            <p className="text-secondary text-xs">
              تُرحَّل تلقائياً عند عودة الاتصال فتحمل رقماً رسمياً INV-…، وتظهر حتى ذلك في «المبيعات» و«الفواتير
              المعلّقة» بهذا الرقم المؤقت. رصيد الأصناف المباعة خُصم محلياً.
            </p>
          </>
        )}
        {saleWarnings(sold).map((warning) => (
          <Notice key={warning} kind="warning" className="w-full text-start">
            {warning}
          </Notice>
        ))}
      </div>
    </Modal>
  )
}
