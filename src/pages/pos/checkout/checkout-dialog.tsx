import { useEffect, useId, useRef, useState } from 'react'
import { useIsOffline } from '#src/core/sync-status.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import type { PaymentMethod } from '#src/domain/sales/sale-payload.ts'
import { useSlotWait } from '#src/extensions/slot-host.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Notice, OfflineNotice } from '#src/ui/notice.tsx'
import { DialogSums } from '#src/ui/summary.tsx'
import { TillButton } from '#src/ui/till-button.tsx'
import { useUnsaved } from '#src/ui/unsaved.ts'
import { tillStore } from '../layout/till-store.ts'
import { SerialPickerDialog } from '../pickers/serial-picker.tsx'
import { Adjustments } from './adjustments.tsx'
import { ChangeScreen, needsChangeScreen } from './change-screen.tsx'
import { CheckoutExtra } from './checkout-extra.tsx'
import { isTransferSale } from './checkout-figures.ts'
import { AmountDue, CheckoutSummary } from './checkout-summary.tsx'
import { CreditTerms, CustomerChoice, LoyaltyPoints } from './customer-choice.tsx'
import { hasKeyboard, MethodRow, PaymentFields, SaleDateRow } from './payment-fields.tsx'
import { type CheckoutOutcome, linesAddedSince, type SoldCheckout } from './sell-cart.ts'
import { type CheckoutState, useCheckout } from './use-checkout.ts'
import { usePaymentKeys } from './use-payment-keys.ts'

export type { CheckoutOutcome }

export interface CheckoutDialogProps {
  /** The dialog, or its change screen, is shown. */
  open: boolean
  onClose: () => void
  /** Once for each finished sale. It may move the focus: a scan that ends the change screen is typed where it lies. */
  onDone: (outcome: CheckoutOutcome) => void
  preselectedCustomerId?: string | null | undefined
  initialMethod?: PaymentMethod | undefined
  /** Pays at once, without showing the dialog unless something speaks against it. */
  autoConfirm?: boolean | undefined
}

export function CheckoutDialog({ open, ...rest }: CheckoutDialogProps) {
  return open ? <Checkout key={`${rest.initialMethod} ${rest.autoConfirm}`} {...rest} /> : null
}

/** Milliseconds after which a cashier wonders whether the press counted. */
const patience = 300

function Checkout({ onClose, onDone, ...opening }: Omit<CheckoutDialogProps, 'open'>) {
  const [sold, setSold] = useState<SoldCheckout | null>(null)
  const end = (sale: SoldCheckout) => {
    onDone(sale.outcome)
    onClose()
  }
  const checkout = useCheckout({
    ...opening,
    // With one press nobody has seen yet that not all of it is to be collected.
    onSold: (sale) =>
      needsChangeScreen(sale) || (isHidden && sale.figures.partyAmount > 0) ? setSold(sale) : end(sale),
    onTakenOut: onClose,
  })
  const { form, serialRequest, gateModal, isReady, isSubmitting, submitCheckout } = checkout
  // The digits of a bank transfer have to be typed by somebody.
  const [isHidden, setHidden] = useState(opening.autoConfirm === true && form.method !== 'bankak')
  const [rungUp] = useState(checkout.items)
  // Until it is known whether the cart is sold, its button alone says so: an answer that takes long may bring a question.
  const paying = isHidden && !sold ? form.method : null
  useEffect(() => {
    if (!paying) return
    const show = setTimeout(() => tillStore.setState({ payingAtOnce: paying }), patience)
    return () => {
      clearTimeout(show)
      tillStore.setState({ payingAtOnce: null })
    }
  }, [paying])

  // Behind the screen, too: its outcome must find somebody.
  useUnsaved({ busy: isSubmitting })

  const slots = useSlotWait(paymentSlots, {
    active: isHidden && !sold,
    settled: isReady,
    onOutcome(outcome) {
      // Goods of the next customer must not be paid with these.
      const isMixed = linesAddedSince(rungUp, checkout.items).length > 0
      const isClear = outcome === 'ready' && !checkout.isCustomerLost && !isMixed
      if (!isClear) return setHidden(false)
      void submitCheckout().then((isSold) => {
        if (!isSold) setHidden(false)
      })
    },
  })

  const { readiness } = slots
  useEffect(() => {
    tillStore.setState({ paymentReadiness: readiness })
    return () => tillStore.setState({ paymentReadiness: null })
  }, [readiness])

  if (sold) return <ChangeScreen sold={sold} onClose={() => end(sold)} />
  return (
    <>
      {isHidden ? (
        <div hidden>
          <CheckoutExtra checkout={checkout} readiness={readiness} />
        </div>
      ) : (
        <PaymentDialog checkout={checkout} slots={slots} onClose={onClose} />
      )}
      {serialRequest && (
        <SerialPickerDialog
          open
          productId={serialRequest.line.productId}
          productName={serialRequest.line.productName}
          qty={serialRequest.count}
          scanned={serialRequest.scanned}
          onPicked={serialRequest.answer}
          onClose={() => serialRequest.answer(null)}
        />
      )}
      {gateModal}
    </>
  )
}

/** Who may still change the sum: no payment goes through before they have seen this cart and this customer. */
const paymentSlots = ['pos.pricing', 'pos.checkoutExtra'] as const

interface PaymentDialogProps {
  checkout: CheckoutState
  slots: ReturnType<typeof useSlotWait>
  onClose: () => void
}

function PaymentDialog({ checkout, slots, onClose }: PaymentDialogProps) {
  const { form, figures, rules, isSubmitting } = checkout
  const isReady = checkout.isReady && !slots.isWaiting
  const isOffline = useIsOffline()
  const { narrow } = useViewport()
  const id = useId()
  const formRef = useRef<HTMLFormElement>(null)
  const confirmRef = useRef<HTMLButtonElement>(null)
  // Where a field would open a keyboard on the screen, the payment begins with its button.
  const [beginsWithButton] = useState(
    () => !hasKeyboard() && ['cash', 'card', 'wallet'].includes(form.method),
  )
  usePaymentKeys(formRef, confirmRef, checkout)
  // It could not take the focus while the prices were still being looked up.
  useEffect(() => {
    const isTyping = document.activeElement?.matches('input, textarea, select')
    if (isReady && !isTyping) confirmRef.current?.focus()
  }, [isReady])

  const leave = () => {
    if (!checkout.isUnderWay()) onClose()
  }
  const isCredit = form.method === 'credit'
  const isTransfer = isTransferSale(form, figures, rules.isSudan)
  const buttons = (
    <>
      <TillButton
        ref={confirmRef}
        type="submit"
        form={id}
        autoFocus={beginsWithButton}
        variant="primary"
        icon="check"
        loading={isSubmitting || !isReady}
        className={narrow ? 'order-1 self-end max-sm:grow sm:min-w-56' : 'min-h-16 w-full text-xl'}
      >
        {isCredit ? 'تأكيد البيع الآجل' : isTransfer ? 'تسجيل بانتظار المطابقة' : 'تأكيد البيع'}
      </TillButton>
      <TillButton disabled={isSubmitting} onClick={leave} className={narrow ? 'self-end' : undefined}>
        إلغاء
      </TillButton>
    </>
  )
  return (
    <Modal
      open
      steady
      size={narrow ? 'lg' : 'xl'}
      busy={isSubmitting}
      closeOnBackdrop={false}
      onClose={leave}
      title={
        <span className="flex items-center gap-2">
          <Icon name="point_of_sale" size={20} className="text-accent-ink" />
          <span>إتمام البيع</span>
        </span>
      }
      footer={
        narrow && (
          <>
            <DialogSums total={<AmountDue checkout={checkout} />}>
              <CheckoutSummary checkout={checkout} />
            </DialogSums>
            {buttons}
          </>
        )
      }
    >
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the press is made good for the keyboard, which needs no such help */}
      <form
        id={id}
        ref={formRef}
        noValidate
        data-takes-scans="dialog"
        className="flex items-start gap-6"
        onSubmit={(event) => {
          event.preventDefault()
          event.stopPropagation()
          // A day that nobody could read, or a customer who was typed and not chosen, is not what the cashier means.
          const unchosen = event.currentTarget.querySelector<HTMLElement>('[data-unchosen]')
          if (unchosen) unchosen.focus()
          else if (isReady) void checkout.submitCheckout()
        }}
        onClick={(event) => {
          // After a choice, and after any press with a finger or the mouse, Enter pays and presses no button again.
          const target = event.target as Element
          const button = event.currentTarget.contains(target) && target.closest('button')
          if (button && (event.detail > 0 || button.ariaPressed)) confirmRef.current?.focus()
        }}
      >
        <div className="flex min-w-0 flex-1 flex-col gap-4">
          {/* First, where nothing that a choice brings with it can push them away. */}
          <MethodRow checkout={checkout} />
          {isOffline && (
            <OfflineNotice>
              بلا اتصال: ستُحفظ الفاتورة برقم مؤقت OFF-… وتُرحَّل تلقائياً عند العودة. الأرصدة كما في آخر تحديث،
              وكميات الأصناف بعد خصم ما بِيع بلا اتصال على هذا الجهاز.
            </OfflineNotice>
          )}
          {slots.missing.length > 0 && (
            <Notice kind="warning">
              {`لم يكتمل بعد: ${slots.missing.join('، ')} — راجع المبلغ، ويمكنك الدفع بدونه`}
            </Notice>
          )}
          {checkout.unsure && <Notice kind="warning">{checkout.unsure.message}</Notice>}
          {rules.maySellBackdated && <SaleDateRow checkout={checkout} />}
          <CheckoutExtra checkout={checkout} readiness={slots.readiness} />
          <PaymentFields checkout={checkout} />
          <CustomerChoice checkout={checkout} />
          {isCredit && checkout.customer && <CreditTerms checkout={checkout} customer={checkout.customer} />}
          <LoyaltyPoints checkout={checkout} />
          <Adjustments checkout={checkout} />
        </div>
        {!narrow && (
          <aside className="sticky top-0 flex w-72 shrink-0 flex-col gap-2">
            {/* As high as the sums of most sales: total and buttons stay where they are, whatever is chosen. */}
            <div className="flex min-h-64 flex-col rounded-xl bg-surface-variant p-4">
              <div className="grow">
                <CheckoutSummary checkout={checkout} />
              </div>
              <AmountDue checkout={checkout} />
            </div>
            {buttons}
          </aside>
        )}
      </form>
    </Modal>
  )
}
