/*
 * Finds a sale, lets the cashier pick what comes back, and posts a refund or an exchange, which is
 * a refund followed by a new sale. The picked lines become goods, the goods a plan, and the plan
 * with the replacement totals gives the sums on screen. Confirming runs the checks, then the
 * approval, then useGiveBack, which holds what is already posted. Once the refund is posted or its
 * fate is unknown, the sale, the lines and the mode are locked, and a further confirm carries on
 * from there. The journal entry must be written before the refund is sent and closed only when its
 * outcome has been shown.
 */
import { useRef, useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useSupervisorApproval } from '#src/auth/supervisor-pin.tsx'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore, useMoney } from '#src/core/app-store.ts'
import { newId } from '#src/core/new-id.ts'
import { useApi } from '#src/core/runtime.tsx'
import { zatcaService } from '#src/domain/einvoice/zatca-service.ts'
import { classifySyncError } from '#src/offline/failures.ts'
import { leaveScreen } from '#src/offline/journal.ts'
import { Button } from '#src/ui/button.tsx'
import { confirmDialog } from '#src/ui/confirm.tsx'
import { TextAreaField, TextField } from '#src/ui/fields.tsx'
import { figureFault } from '#src/ui/figure-at-rest.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Notice, OfflineNotice } from '#src/ui/notice.tsx'
import { useScansOfDialog } from '#src/ui/scan-guard.ts'
import { keyRunOf } from '#src/ui/scan-watch.ts'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { LoadingBlock } from '#src/ui/states.tsx'
import { DialogSums, SummaryRow } from '#src/ui/summary.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import type { SaleCorrections } from '../../cart/corrections.ts'
import { bundlePartIds } from '../../catalogue/bundles.ts'
import { readMedicalAttrs, rxRequirementMode } from '../../catalogue/medical.ts'
import { posProductLookup } from '../../catalogue/product-lookup.ts'
import { usePosTaxRates, useRenewTaxes } from '../../catalogue/use-catalogue.ts'
import { tellInterrupted } from '../../interrupted/interrupted.ts'
import { outcomeIsShown } from '../../interrupted/interrupted-store.ts'
import { usePosTaxSettings } from '../../settings/pos-settings.ts'
import { countRefund, dropRefund, keepRefund } from '../interrupted-refunds.ts'
import { planRefund, type RefundableSale, type RefundPlan, settleExchange } from '../refund-plan.ts'
import { type RefundInput, type RefundResult, refundsApi } from '../refunds.ts'
import type { SaleLookupRow } from '../sale-records.ts'
import { correctionsIn } from '../submit-sale.ts'
import { refundOfflineMessage, useFindSale, useRefundOffline } from './find-sale.ts'
import {
  correctedReplacements,
  goodsHandedIn,
  needsSerials,
  type Replacement,
  type ReturnedLines,
  replacementTotals,
  returnedQuantity,
  sellReplacement,
} from './give-back.ts'
import { RecentSales } from './recent-sales.tsx'
import { Replacements } from './replacements.tsx'
import { ReturnLines } from './return-lines.tsx'

export interface RefundExchangeDialogProps {
  open: boolean
  onClose: () => void
  /**
   * Called after success, and also when an exchange is left with only its refund posted; the kind
   * is then 'refund'. Not called when the fate of the refund is unknown.
   */
  onDone?: (done: { refundId: string; refundNumber: string | null; kind: 'refund' | 'exchange' }) => void
  /** Chosen at once. */
  initialSale?: SaleLookupRow
  /** `quick` is the till's wording. */
  variant?: 'new' | 'quick'
}

/** Takes goods back for cash or for other goods. What it says to hand over or to collect is what the drawer expects. */
export const RefundExchangeDialog = ({ open, ...rest }: RefundExchangeDialogProps) =>
  open ? <OpenDialog {...rest} /> : null

type Mode = 'refund' | 'exchange'

/**
 * Mounted only while the dialog is open, so closing drops the chosen sale, the lines, the
 * replacements and the state of the postings. Whatever has to outlive the dialog must be in the
 * journal.
 */
function OpenDialog({
  onClose,
  onDone,
  initialSale,
  variant = 'new',
}: Omit<RefundExchangeDialogProps, 'open'>) {
  const api = useApi()
  const money = useMoney()
  const isOffline = useRefundOffline()
  // Whoever may not sell would end an exchange with its refund.
  const maySell = useHasPermission('pos')
  const found = useFindSale(initialSale)
  const { sale } = found
  // Stays 'refund' for a user without the permission to sell, because the switch that changes it
  // is not drawn for them.
  const [mode, setMode] = useState<Mode>('refund')
  // Kept with the id of its sale, so quantities picked for one invoice are never applied to
  // another. Reading the same sale again keeps them.
  const [returned, setReturned] = useState<{ saleId: string; lines: ReturnedLines } | null>(null)
  const [replacements, setReplacements] = useState<readonly Replacement[]>([])
  const [reason, setReason] = useState('')
  /** The invoice was found by scanner or keyboard, and the next key is a quantity. */
  const [isByKey, setByKey] = useState(true)
  const invoiceRef = useRef<HTMLInputElement>(null)
  const { requestApproval, gateModal } = useSupervisorApproval()

  const { data: taxRates = [] } = usePosTaxRates()
  const { taxRate } = usePosTaxSettings()
  // Falls back to the shared empty map when no sale is chosen or the stored lines belong to a
  // different one.
  const lines = (sale && returned?.saleId === sale.id && returned.lines) || noLines
  const goods = sale ? goodsHandedIn(sale, lines) : []
  // Null while nothing is picked, which also takes the sums out of the footer.
  const plan = sale && goods.length > 0 ? planRefund(sale, goods) : null
  const bought = replacementTotals(replacements, taxRates, taxRate)
  const isInsured = sale !== null && isSharedByInsurer(sale)
  // A sale shared by an insurer is handled here as a refund, even if the switch was set to
  // exchange for an earlier sale.
  const isExchange = mode === 'exchange' && !isInsured
  // True only if the prescriptions feature is on and the shop's mode is to block. In any other
  // mode the replacements are not checked before posting.
  const asksPrescription = useAppStore(
    ({ profile, settings }) =>
      profile?.features.prescriptions === true && rxRequirementMode(settings) === 'block',
  )

  const renewTaxes = useRenewTaxes()
  // A refused refund makes the sale be read again, since its remaining quantities may have
  // changed. When the replacement sale comes back with corrections, they are written into the list
  // here, and the tax rates are renewed if a corrected line concerns tax.
  const giveBack = useGiveBack(sale, plan?.total ?? 0, bought, found.readAgain, async (corrections) => {
    setReplacements((now) => correctedReplacements(now, corrections))
    if (corrections.lines.some((line) => line.tax)) await renewTaxes()
  })
  // The refund stands, or nobody knows whether it does: until that is settled it must not be changed.
  const isFixed = giveBack.refund !== null || giveBack.isUnsure
  // What was really posted goes before the plan, so after the first half the difference is worked
  // out from the recorded refund.
  const paidBack = giveBack.refund ?? plan
  const search = (scanned?: string) => {
    // Another invoice must not replace this one while its refund is half done or unsettled. The
    // guard sits here because scans arrive without passing the disabled field.
    if (isFixed) return
    setByKey(true)
    found.search(scanned)
  }
  // Once a sale is chosen in an exchange, a scanned code means a replacement product, so this
  // field gives up the dialog's scans to the product picker.
  const takesInvoices = !isFixed && !(sale && isExchange)
  useScansOfDialog(invoiceRef, takesInvoices ? search : null)
  // Null for a plain refund. Positive or zero is due to the customer, negative is to be collected:
  // -15 is shown as 15 under the label for what the customer pays.
  const difference = paidBack && isExchange ? settleExchange(paidBack, bought.total).toCustomer : null

  // Goes through the checks from cheap to costly: what is on screen, then the catalogue, then the
  // connection, then a supervisor. Each can stop it with the dialog still open and the entries
  // kept. After a failed posting the same function is the retry.
  async function confirm(): Promise<void> {
    // Enter in a quantity field comes here without the button, so the button's loading state alone
    // would not hold it back.
    if (!sale || giveBack.busy) return
    // The catalogue is asked only if the entries themselves have no fault, and only for an
    // exchange whose original sale carries no prescription.
    const refusal =
      refusalOf(sale, lines, isExchange ? replacements : null) ??
      (isExchange && asksPrescription && !sale.has_prescription
        ? await prescriptionRefusal(api, replacements)
        : null)
    if (refusal) {
      toast.warning(refusal)
      return
    }
    // Needed besides the disabled button, because Enter in a quantity field also confirms.
    if (isOffline) {
      toast.error(refundOfflineMessage)
      return
    }
    // A locked refund can only come from an earlier run, which had passed this approval, so a
    // retry does not ask for it twice.
    const approved =
      isFixed ||
      (await requestApproval({
        action: isExchange ? 'pos_exchange' : 'pos_refund',
        actionLabel: isExchange ? 'اعتماد استبدال فاتورة' : 'اعتماد مرتجع مبيعات',
        details: `الفاتورة ${sale.invoice_number} — إجمالي المرتجع ${money.format(plan?.total)}`,
        sum: { documentId: sale.id, amount: plan?.total ?? 0 },
      }))
    if (!approved) return
    const words = reason.trim()
    // An exchange is never sent without a reason: exchangeReason puts the marker word in front of
    // the notes, uses it alone when they are blank, and leaves them as they are if they already
    // contain it. A plain refund with blank notes sends null.
    const given = await giveBack.run({
      refund: { saleId: sale.id, items: goods, reason: isExchange ? exchangeReason(words) : words || null },
      isExchange,
    })
    // Without a result the posting failed. The dialog stays open, with the notices and the lock
    // showing how far it got.
    if (!given) return
    const { refund, warnings } = given
    // Taken from the posted refund and not from the plan, so the amount named to the cashier
    // matches what was recorded.
    const cash = isExchange ? settleExchange(refund, bought.total).toCustomer : refund.cash
    const done = isExchange
      ? 'تم الاستبدال بنجاح'
      : variant === 'quick'
        ? 'تم المرتجع بنجاح'
        : 'تم إنشاء المرتجع بنجاح'
    // An even exchange has nothing to hand over; handOver then gives null and the filter drops it
    // together with the dash.
    const message = [done, handOver(cash, (amount) => money.format(amount))].filter(Boolean).join(' — ')
    // One toast takes the place of another, and what a warning says may cost money.
    if (warnings.length === 0) toast.success(message)
    else
      void confirmDialog({
        title: message,
        body: warnings.join('\n'),
        confirmLabel: 'حسناً',
        notice: true,
      })
    // Comes after the message, because it marks the outcome as shown in the journal.
    giveBack.end()
    onDone?.({ refundId: refund.id, refundNumber: refund.refundNumber, kind: mode })
    onClose()
  }

  // Leaving has three cases. With the refund posted but no replacement, the cashier is told to pay
  // out the refund's own cash, not the difference. With the outcome unknown, the journal entry is
  // left for a later notice. With nothing posted, no entry is held and end() does nothing.
  function leave(): void {
    const { refund } = giveBack
    // Set only in an exchange, because a plain refund never stores its result in this state.
    if (refund) {
      void confirmDialog({
        title: 'سُجّل المرتجع بلا بديل',
        body: `المرتجع ${refund.refundNumber} مسجَّل — سلّم العميل ${money.format(refund.cash)} نقداً`,
        confirmLabel: 'حسناً',
        notice: true,
      })
      onDone?.({ refundId: refund.id, refundNumber: refund.refundNumber, kind: 'refund' })
    }
    if (giveBack.isUnsure) giveBack.leaveUnsure()
    else giveBack.end()
    onClose()
  }

  const quick = variant === 'quick'
  return (
    <Modal
      open
      size="lg"
      onClose={leave}
      busy={giveBack.busy}
      title={
        <span className="flex items-center gap-2">
          <Icon
            name={isExchange ? 'swap' : 'undo'}
            size={20}
            className={isExchange ? 'text-accent-ink' : 'text-danger'}
          />
          {quick ? (isExchange ? 'استبدال سريع' : 'مرتجع سريع') : 'مرتجع جديد'}
        </span>
      }
      footer={
        <>
          {plan && (
            <DialogSums
              total={
                difference === null ? (
                  <>
                    <SummaryRow label="إجمالي المرتجع" value={money.format(plan.total)} tone="danger" bold />
                    {plan.cash !== plan.total && (
                      <SummaryRow label="يُسلَّم للعميل نقداً" value={money.format(plan.cash)} bold />
                    )}
                  </>
                ) : (
                  <SummaryRow
                    label={difference >= 0 ? 'يستحق العميل' : 'يدفع العميل'}
                    value={money.format(Math.abs(difference))}
                    tone={difference >= 0 ? 'danger' : 'success'}
                    bold
                  />
                )
              }
            >
              {(isExchange || plan.cash !== plan.total) && (
                <WhereItGoes plan={plan} bought={isExchange ? bought.total : null} />
              )}
            </DialogSums>
          )}
          <Button disabled={giveBack.busy} onClick={leave}>
            إلغاء
          </Button>
          {sale && (
            <Button
              variant={isExchange ? 'primary' : 'danger'}
              icon={isExchange ? 'swap' : 'undo'}
              loading={giveBack.busy}
              disabled={isOffline}
              title={isOffline ? refundOfflineMessage : undefined}
              onClick={() => void confirm()}
            >
              {isExchange ? 'تأكيد الاستبدال' : 'تأكيد المرتجع'}
            </Button>
          )}
        </>
      }
    >
      <div className="flex flex-col gap-4">
        {isOffline && <OfflineNotice>{refundOfflineMessage}</OfflineNotice>}
        <form
          className="flex items-end gap-2"
          onSubmit={(event) => {
            event.preventDefault()
            // A typed search passes no code; a scan passes its own.
            search()
          }}
        >
          <TextField
            label={quick ? 'رقم الفاتورة أو الباركود' : 'رقم الفاتورة'}
            placeholder="يكفي آخر الأرقام — مثال: 123"
            ltr
            autoFocus={!initialSale}
            autoComplete="off"
            disabled={isFixed}
            value={found.text}
            ref={invoiceRef}
            data-takes-scans={takesInvoices || undefined}
            onKeyDown={(event) => {
              if (event.key !== 'Enter') return
              // A scanner ends its code with Enter like a person does. For a scan the code is
              // taken from the run of keys, not from the field, which may still hold older text.
              // Enter pressed by hand goes on to the form's submit.
              const { isScan, text } = keyRunOf(event.nativeEvent)
              if (!isScan) return
              // Otherwise the same Enter would also submit the form and start a second search.
              event.preventDefault()
              search(text)
            }}
            onChange={(event) => found.setText(event.target.value)}
            className="flex-1"
          />
          <Button type="submit" icon="search" loading={found.busy} disabled={isFixed}>
            بحث
          </Button>
        </form>
        {found.error && <Notice kind="danger">{found.error}</Notice>}
        {found.busy && <LoadingBlock />}
        {!sale && !found.busy && (
          <RecentSales
            onChoose={(row, byKey) => {
              // Decides whether the cursor jumps to the first quantity once the sale is drawn; a
              // row chosen by pointer leaves the focus alone.
              setByKey(byKey)
              void found.choose(row)
            }}
          />
        )}
        {sale && (
          <>
            {giveBack.refund && (
              <Notice kind="warning">
                {`المرتجع ${giveBack.refund.refundNumber} مسجَّل، ولم يُسجَّل البديل بعد — أكّد مرة أخرى لتسجيل البديل وحده`}
              </Notice>
            )}
            {giveBack.isUnsure && (
              <Notice kind="danger">
                لم يصل رد على المرتجع وقد يكون سُجّل — أكّد مرة أخرى ليُعرف مصيره، ولن يُسجَّل مرتين
              </Notice>
            )}
            {maySell && isInsured && (
              <Notice>يتحمّل التأمين جزءاً من هذه الفاتورة — تُرتجع أصنافها ولا تُستبدل</Notice>
            )}
            {maySell && !isFixed && !isInsured && (
              <SegmentedControl
                label="نوع العملية"
                value={mode}
                onChange={setMode}
                options={[
                  { value: 'refund', label: 'مرتجع نقدي', icon: 'undo' },
                  { value: 'exchange', label: 'استبدال', icon: 'swap' },
                ]}
              />
            )}
            <ReturnLines
              title={quick ? 'العناصر المرتجعة:' : 'اختر العناصر والكميات المرتجعة:'}
              lines={sale.lines.filter((line) => line.remaining_qty > 0)}
              returned={lines}
              parts={plan?.parts ?? []}
              onChange={(next) => setReturned({ saleId: sale.id, lines: next })}
              disabled={isFixed}
              autoFocus={isByKey && !found.error}
              onConfirm={() => void confirm()}
            />
            {isExchange && (
              <Replacements replacements={replacements} total={bought.total} onChange={setReplacements} />
            )}
            <TextAreaField
              label={isExchange ? 'ملاحظات' : 'سبب المرتجع'}
              placeholder="اختياري"
              rows={2}
              disabled={isFixed}
              value={reason}
              onChange={(event) => setReason(event.target.value)}
            />
          </>
        )}
      </div>
      {gateModal}
    </Modal>
  )
}

/**
 * One shared map for all sales without picked lines. It must never be changed in place, or the
 * change would show up in other sales.
 */
const noLines: ReturnedLines = new Map()

/** The registers tell an exchange from a refund by this word. */
const exchangeReason = (words: string): string =>
  // untranslated: it is stored with the refund
  words.includes('استبدال') ? words : ['استبدال', words].filter(Boolean).join(' — ')

/**
 * Gives the first fault as a message, or null if the entries can be posted. A null list of
 * replacements means a plain refund and skips the exchange checks; an empty list is itself a
 * fault.
 */
function refusalOf(
  sale: RefundableSale,
  returned: ReturnedLines,
  replacements: readonly Replacement[] | null,
): string | null {
  // Comes before the quantities are used, so a figure that can't be read is named to the cashier
  // instead of being counted as some number.
  const unread = sale.lines.find(({ id }) => figureFault(returned.get(id)?.typed ?? '', 'quantity'))
  if (unread) return `أدخل كمية صحيحة للصنف "${unread.product_name}"`
  const taken = sale.lines.map((line) => ({ line, quantity: returnedQuantity(line, returned) }))
  if (taken.every(({ quantity }) => quantity === 0)) return 'اختر عنصراً واحداً على الأقل'
  // The number of serials must match exactly, so too many are refused as well: with quantity 2,
  // neither one nor three chosen serials pass.
  const unnamed = taken.find(
    ({ line, quantity }) =>
      needsSerials(line, quantity) && returned.get(line.id)?.serials.length !== quantity,
  )
  if (unnamed) return serialsMissing(unnamed.quantity, unnamed.line.product_name)
  if (!replacements) return null
  if (replacements.length === 0) return 'أضف منتجات بديلة للاستبدال'
  const unpicked = replacements.find(
    ({ product, quantity, serials }) => product.track_serial && serials.length !== quantity,
  )
  return unpicked ? serialsMissing(unpicked.quantity, unpicked.product.name) : null
}

/**
 * Someone other than the customer carries part of the sale. With 80 on party A and customer B this
 * is true; with 80 on the customer's own account, or with 0 on A, it is false.
 */
const isSharedByInsurer = (sale: RefundableSale): boolean =>
  sale.credit_party_amount > 0 && sale.credit_party_id !== sale.customer_id

/** Without a prescription of the sale before it the server would refuse the second half. */
async function prescriptionRefusal(
  api: ApiClient,
  replacements: readonly Replacement[],
): Promise<string | null> {
  const products = replacements.map(({ product }) => product)
  // A bundle may hold a prescription item without being marked itself, so its parts are looked up
  // and checked too.
  const partIds = bundlePartIds(products)
  // Without an answer nothing is known of them, and the server decides.
  const parts = partIds.length > 0 ? await posProductLookup.byIds(api, partIds).catch(() => []) : []
  // Maps a product to its name or to an empty list, which flatMap drops, so only the names that
  // need a prescription remain.
  const names = [...products, ...parts].flatMap(({ name, attrs }) =>
    readMedicalAttrs(attrs).rx_required ? name : [],
  )
  return names.length > 0
    ? `لا يُصرف في الاستبدال ما يحتاج وصفة طبية: ${names.join('، ')} — أرجع الصنف، ثم بع البديل بوصفته`
    : null
}

const serialsMissing = (count: number, name: string) => `يلزم اختيار ${count} رقم تسلسلي للصنف "${name}"`

/**
 * Puts the sign into words: 12 tells the cashier to hand over 12, -12 to collect 12, and 0 says
 * nothing.
 */
const handOver = (cash: number, format: (amount: number) => string): string | null => {
  if (cash === 0) return null
  return cash > 0 ? `سلّم العميل ${format(cash)}` : `حصّل من العميل ${format(-cash)}`
}

interface WhereItGoesProps {
  plan: Pick<RefundPlan, 'total' | 'toParty' | 'deposit' | 'offDebt' | 'cash'>
  /** What the goods taken instead cost; null for a refund. */
  bought: number | null
}

/** How the money in the cashier's hand comes about. */
function WhereItGoes({ plan, bought }: WhereItGoesProps) {
  const money = useMoney()
  // For a refund this settles against a purchase of 0, so both kinds share the same rows.
  const { onAccount, deposit } = settleExchange(plan, bought ?? 0)
  // Signed steps from the refund total to the cash. plan.deposit cancels out between the second
  // and third row: with plan.deposit 20, toParty 50 and a settled deposit of 0, they show -30 and
  // -20, together -50. The total is 0 for a refund because the footer already shows it, and rows
  // of 0 are filtered out.
  const rows: [string, number][] = [
    ['إجمالي المرتجع', bought === null ? 0 : plan.total],
    ['لحساب الجهة المتحمّلة', plan.deposit - plan.toParty],
    ['لحساب العميل', deposit - plan.deposit],
    ['يُخصم من دين العميل', onAccount - plan.offDebt],
    ['إجمالي البديل', -(bought ?? 0)],
  ]
  return (
    <>
      {rows
        .filter(([, amount]) => amount !== 0)
        .map(([label, amount]) => (
          <SummaryRow key={label} label={label} value={money.format(amount)} sub />
        ))}
    </>
  )
}

/**
 * The kind travels with the request, so both halves follow what was confirmed.
 */
type Request = { refund: RefundInput; isExchange: boolean }

/** The two postings. What is posted stays posted: after a failure only the missing one is sent again. */
function useGiveBack(
  sale: RefundableSale | null,
  /** Of the goods that come back. */
  total: number,
  bought: ReturnType<typeof replacementTotals>,
  onRefused: () => Promise<void>,
  onCorrected: (corrections: SaleCorrections) => Promise<void>,
) {
  const api = useApi()
  // Set once the refund of an exchange is posted. From then on a retry skips the refund and sends
  // only the sale.
  const [refund, setRefund] = useState<RefundResult | null>(null)
  // True after a failure that leaves open whether the refund was recorded. Cleared by an answer or
  // by a definite refusal.
  const [isUnsure, setUnsure] = useState(false)
  // Drawn once for the opened dialog, so each attempt at the replacement sale, and the journal
  // entry of the refund, carry the same id.
  const [saleId] = useState(newId)
  /** In the device's journal, until its outcome has been read. */
  const kept = useRef<string | null>(null)

  // Posts the refund under the given id and sorts its failures. An uncertain one keeps the journal
  // entry and locks the dialog; a refusal removes the entry and frees the dialog for changes. Both
  // are thrown on to the caller.
  async function takeBack(request: Request, id: string): Promise<RefundResult> {
    kept.current = id
    // Awaited before the request goes out. If the app stops in between, the journal still knows of
    // a refund that may have been posted.
    await keepRefund({
      id,
      invoiceNumber: sale?.invoice_number ?? '',
      total,
      exchangeSaleId: request.isExchange ? saleId : null,
    })
    try {
      const posted = await refundsApi.create(api, request.refund, id)
      setUnsure(false)
      // Neither the count nor the signing is waited for: the refund already stands, and they must
      // not hold up the replacement sale.
      void countRefund(posted)
      void zatcaService.signSafe(api, 'refund', posted.id)
      return posted
    } catch (error) {
      // A transient failure, such as a lost answer, does not prove that the server recorded
      // nothing.
      const mayBePosted = classifySyncError(error) === 'transient'
      setUnsure(mayBePosted)
      if (!mayBePosted) {
        // Cleared so that leaving the dialog later does not touch the dropped entry.
        kept.current = null
        await dropRefund(id)
        void onRefused()
      }
      throw error
    }
  }

  const action = useAction({
    call: async (request: Request, key: string): Promise<{ refund: RefundResult; warnings: string[] }> => {
      // The key of the action serves as the id of the refund and of its journal entry.
      const posted = refund ?? (await takeBack(request, key))
      // A plain refund ends here and leaves the state unset, as there is no second half to resume.
      if (!request.isExchange || !sale) return { refund: posted, warnings: [] }
      // Must come before the sale is sent: if that fails, this is what keeps the next confirm from
      // refunding again.
      setRefund(posted)
      const replaced = { id: posted.id, sale, deposit: settleExchange(posted, bought.total).deposit }
      // Corrections are applied while the action is still running, and the error is thrown on
      // regardless. The cashier sees the corrected list and total and has to confirm again.
      const sold = await sellReplacement(api, replaced, bought, saleId).catch(async (error) => {
        const corrections = correctionsIn(error)
        if (corrections) await onCorrected(corrections)
        throw error
      })
      // A sale that is still pending is not signed here.
      if (!sold.pending) void zatcaService.signSafe(api, 'sale', sold.saleId)
      return { refund: posted, warnings: sold.warnings }
    },
    refresh: [['sales'], ['refunds']],
  })
  return {
    ...action,
    refund,
    isUnsure,
    /** Its outcome stands on the screen. */
    end() {
      if (kept.current) outcomeIsShown(kept.current)
    },
    /** Nobody knows what became of it, and the next notice says more. */
    leaveUnsure() {
      // The entry is not marked as shown, since its outcome was never on the screen.
      if (kept.current) leaveScreen(kept.current)
      void tellInterrupted(api).catch(() => undefined) // The next start tells it.
    },
  }
}
