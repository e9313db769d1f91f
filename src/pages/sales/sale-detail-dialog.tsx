/*
 * Shows one sale in a modal: its facts, goods, tax and totals, with footer actions that depend on
 * its state. Refunding, voiding, reprinting and closing are handed back to the caller, while
 * signing the e-invoice runs here through useEInvoice. A sale still queued on this device, marked
 * by offline_pending, takes its own path: the e-invoice hook gets no id, the footer links to the
 * offline queue in place of the journal entries, and a notice explains the wait. The lines from
 * useSaleItems feed both the goods list and the tax breakdown, so the two agree on the items.
 */
import { Link } from 'react-router'
import { useCanAccess } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { formatDateTime } from '#src/core/dates.ts'
import {
  deviceCodeFromInvoice,
  OfflinePendingChip,
  PaymentMethodBadge,
  type SalesRegisterRow,
} from '#src/domain/sales/sales-register.tsx'
import { ExtensionSlot } from '#src/extensions/slot-host.tsx'
import { offlineQueueRoute } from '#src/offline/status-texts.ts'
import { Button } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, Notice } from '#src/ui/notice.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { EInvoiceBadge, useEInvoice } from './e-invoice.tsx'
import { Fact, Facts } from './facts.tsx'
import { CustomerName, isPosted, isRefundable, type SaleActions, voidedText } from './sale-columns.tsx'
import { SaleItems, useSaleItems } from './sale-items.tsx'
import { taxBreakdownRows } from './tax-lines.ts'
import { TransferBox } from './transfer-box.tsx'

/**
 * Both picked callbacks are tested for presence before their buttons are drawn, so a caller
 * withholds an action by leaving its callback out. The sales list does so when the user lacks the
 * refund or void permission.
 */
export type SaleDetailDialogProps = Pick<SaleActions, 'onRefund' | 'onVoid'> & {
  sale: SalesRegisterRow
  /** The sale is being voided. */
  busy: boolean
  /**
   * Also called by the footer links, so that the dialog does not stay open over the page they lead
   * to.
   */
  onClose: () => void
  /**
   * The download button asks for 'escpos' and the primary button for 'print'. Neither is disabled
   * by busy, so a reprint can be requested while a void is running.
   */
  onReprint: (sale: SalesRegisterRow, mode: 'print' | 'escpos') => void
}

/** One sale with all that can still be done about it. */
export function SaleDetailDialog({
  sale,
  busy,
  onClose,
  onReprint,
  onRefund,
  onVoid,
}: SaleDetailDialogProps) {
  const money = useMoney()
  // Decides whether the journal entry link is offered. A queued sale ignores it, as its footer
  // links to the offline queue instead.
  const seesEntries = useCanAccess('/journal-entries').allowed
  // A set pending means the sale has not been handed over to the server yet; the branches below
  // rely on that. Its number is then a provisional OFF-… one instead of an official INV-… one.
  const { invoice_number: number, offline_pending: pending } = sale
  // Called here and not inside SaleItems because taxBreakdownRows needs the same items further
  // down. Until they load, items is undefined and the breakdown works on an empty list, which
  // gives a single tax line when there is tax.
  const lines = useSaleItems(sale)
  // A queued sale passes null instead of its id. Of the results, isDocumented disables voiding,
  // while document draws the badge and hides the footer's sign button. Once there is a document,
  // signing is offered through the badge's again property, and only while canSign holds.
  const { document, isDocumented, canSign, signing } = useEInvoice(
    'sale',
    pending ? null : sale.id,
    isRefundable(sale),
    {
      signed: `تم توثيق الفاتورة ${number} لدى زاتكا بنجاح`,
      prepared: (status) => `تم إنشاء التوقيع الرقمي للفاتورة (${status})`,
      failure: 'تعذّر توقيع الفاتورة لزاتكا',
    },
  )
  // The device code is read out of the invoice number itself; when that yields nothing, the device
  // fact is left out.
  const device = deviceCodeFromInvoice(number)
  // Refund is hidden when isRefundable fails, whereas void stays visible but disabled for a
  // documented or pending sale, with its title giving the reason. Void disappears only without a
  // callback, for an unposted sale or for one already voided. Discount, extra fee, paid and change
  // get a row only above zero. The discount is held as a positive amount and negated for display,
  // so 10 is shown as minus 10. Extensions get their slot for posted sales alone, with a small
  // object built for them instead of the whole row.
  return (
    <Modal
      open
      size="lg"
      busy={busy}
      onClose={onClose}
      title={
        <span className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <span>
            فاتورة <span className="num">{number}</span>
          </span>
          <span className="num font-normal text-secondary text-xs">{formatDateTime(sale.created_at)}</span>
          <PaymentMethodBadge method={sale.payment_method} />
          {sale.status === 'pending' && <Badge tone="warning">بانتظار المطابقة</Badge>}
          {sale.status === 'voided' && <Badge tone="danger">{voidedText()}</Badge>}
          {pending && <OfflinePendingChip status={pending.status} />}
        </span>
      }
      footer={
        <>
          <Button size="sm" disabled={busy} onClick={onClose}>
            إغلاق
          </Button>
          {pending ? (
            <Link to={offlineQueueRoute} onClick={onClose} className="btn btn-outline btn-sm">
              الفواتير المعلّقة
            </Link>
          ) : (
            seesEntries && (
              <Link
                to={`/journal-entries?source=${encodeURIComponent(sale.id)}`}
                onClick={onClose}
                className="btn btn-outline btn-sm"
              >
                القيد المحاسبي
              </Link>
            )
          )}
          <Button
            size="sm"
            title="ملف ESC/POS لطابعة الشبكة (عبر جسر لاحقاً)"
            onClick={() => onReprint(sale, 'escpos')}
          >
            تنزيل ملف الطباعة
          </Button>
          {onRefund && isRefundable(sale) && (
            <Button size="sm" variant="danger" disabled={busy} onClick={() => onRefund(sale)}>
              مرتجع من الفاتورة
            </Button>
          )}
          {onVoid && isPosted(sale) && sale.status !== 'voided' && (
            <Button
              size="sm"
              variant="danger"
              loading={busy}
              disabled={isDocumented || sale.status === 'pending'}
              title={isDocumented ? signedRefusal : sale.status === 'pending' ? awaitedRefusal : undefined}
              onClick={() => onVoid(sale)}
            >
              إلغاء الفاتورة
            </Button>
          )}
          {canSign && !document && (
            <Button size="sm" loading={signing.busy} onClick={() => void signing.run()}>
              توقيع وإرسال لزاتكا
            </Button>
          )}
          <Button size="sm" variant="primary" icon="print" onClick={() => onReprint(sale, 'print')}>
            طباعة
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-3">
        {pending && <WaitingNotice pending={pending} />}
        <Facts>
          <Fact label="العميل">
            <CustomerName sale={sale} />
          </Fact>
          <Fact label="البائع">
            <Name>{sale.user_name ?? '-'}</Name>
          </Fact>
          {device && (
            <Fact label="الجهاز">
              <span className="num">{device}</span>
            </Fact>
          )}
          <Fact label="الحالة">{pending ? 'معلّقة — بلا اتصال' : stateText(sale.status)}</Fact>
        </Facts>
        <TransferBox sale={sale} />
        {document && (
          <EInvoiceBadge
            document={document}
            title={`موثّقة إلكترونياً (زاتكا ٢ — ${document.subtype === '0100000' ? 'ضريبية B2B' : 'مبسّطة B2C'})`}
            states={documentStates}
            fileName={number}
            again={canSign && signing}
          />
        )}
        <SaleItems sale={sale} {...lines} />
        <div className="border-border border-t pt-2">
          <SummaryRow label="المجموع الفرعي" value={money.format(sale.subtotal)} />
          {sale.discount > 0 && <SummaryRow label="الخصم" value={money.format(-sale.discount)} />}
          {sale.coupon_code && <SummaryRow label={`كوبون (${sale.coupon_code})`} value="مطبَّق" />}
          {taxBreakdownRows(sale, lines.items ?? []).map(({ label, amount }) => (
            <SummaryRow key={label} label={label} value={money.format(amount)} />
          ))}
          {sale.extra_fee > 0 && <SummaryRow label="رسوم إضافية" value={money.format(sale.extra_fee)} />}
          <SummaryRow
            bold
            label="الإجمالي"
            value={money.format(sale.total)}
            className="mt-1 border-border border-t pt-1.5 text-base"
          />
          {sale.paid > 0 && <SummaryRow label="المدفوع" value={money.format(sale.paid)} />}
          {sale.change_amount > 0 && <SummaryRow label="الباقي" value={money.format(sale.change_amount)} />}
          {sale.notes && (
            <p className="mt-2 text-secondary text-sm">
              ملاحظات:{' '}
              <Name written className="whitespace-pre-line">
                {sale.notes}
              </Name>
            </p>
          )}
        </div>
        {isPosted(sale) && (
          <div className="flex flex-wrap justify-end gap-2 border-border border-t pt-3 empty:hidden">
            <ExtensionSlot
              name="sale.detailActions"
              ctx={{
                sale: {
                  id: sale.id,
                  invoiceNumber: number,
                  totalText: money.format(sale.total),
                  customerId: sale.customer_id,
                  customerName: sale.customer_name,
                  customerPhone: sale.customer_phone,
                  isVoided: sale.status === 'voided',
                },
              }}
            />
          </div>
        )}
      </div>
    </Modal>
  )
}

/**
 * The title of the void button once the sale is documented; it directs the user to a refund, which
 * issues a credit note. Standing below the component is no problem, because the value is read at
 * render time, after the module has loaded.
 */
const signedRefusal =
  'لا يمكن إلغاء فاتورة موقّعة لزاتكا — استخدم «مرتجع من الفاتورة» لإصدار إشعار دائن نظامي (381)'
/**
 * Reached only when the sale is not documented, since the button tests isDocumented first. The
 * transfer has to be accepted or rejected before voiding is possible.
 */
const awaitedRefusal = 'الفاتورة بانتظار مطابقة التحويل — اقبل التحويل أو ارفضه أولاً'

/**
 * The voided status is missing here because stateText takes its wording from voidedText, as the
 * badge in the title does.
 */
const states: Readonly<Record<string, string>> = {
  completed: 'مكتملة',
  pending: 'بانتظار المطابقة',
}
/**
 * A status without an entry is shown as it came, so an unknown 'held' would read 'held' and not
 * leave the fact blank.
 */
const stateText = (status: string) => (status === 'voided' ? voidedText() : (states[status] ?? status))

/**
 * These keys are states of the e-invoice document, not of the sale: pending here means it is being
 * sent, while a pending sale awaits the matching of its transfer.
 */
const documentStates = { cleared: 'معتمدة (Cleared)', reported: 'مبلّغة (Reported)', pending: 'قيد الإرسال' }

/**
 * The type excludes null, so the caller must check offline_pending before rendering this. Only
 * 'failed' gets the text about a rejected invoice; other statuses read as saved and waiting.
 */
function WaitingNotice({ pending }: { pending: NonNullable<SalesRegisterRow['offline_pending']> }) {
  // The colon belongs to the optional part, so a failure without a stored error ends cleanly
  // before the advice on where to handle it.
  return (
    <Notice kind="warning">
      {pending.status === 'failed' ? (
        <>
          فاتورة معلّقة رفضتها القاعدة عند الترحيل{pending.lastError && `: ${pending.lastError}`}{' '}
          <span>— تُعالَج من شاشة الفواتير المعلّقة (إعادة المحاولة أو التجاهُل).</span>
        </>
      ) : (
        'فاتورة محفوظة على هذا الجهاز بلا اتصال برقم مؤقت OFF-… وتُرحَّل تلقائياً عند عودة الاتصال فتحمل رقماً رسمياً INV-…. المرتجع والإلغاء متاحان بعد الترحيل.'
      )}
    </Notice>
  )
}
