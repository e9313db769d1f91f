/*
 * Shows one repair ticket in a dialog where it can be moved, edited, printed, deleted or
 * delivered. The dialog starts from the record the list had, goes over to the fetched one, and
 * derives from it a single open flag that decides which of these are offered. Moves, deletion and
 * delivery without an invoice are actions that name the repair queries to refresh. Delivery with
 * an invoice writes nothing to the ticket here: it sends the billable lines and what is left of
 * the deposit to the till and goes there.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { useNavigate } from 'react-router'
import { useMoney } from '#src/core/app-store.ts'
import { formatDateTime } from '#src/core/dates.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { leaveUntranslated } from '#src/core/language/translate.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useNow } from '#src/core/use-now.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import type { PickerProduct } from '#src/domain/catalogue/records.ts'
import { useTaxOn, useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { depositLeft } from '#src/domain/customers/customer-payments.ts'
import { usePaidOnThisDevice } from '#src/domain/customers/use-customers.ts'
import { useSoldHere } from '#src/domain/orders/paid-here.ts'
import { SoldHere } from '#src/domain/orders/sold-here.tsx'
import { TaxNote } from '#src/domain/reports/blocks.tsx'
import { salesApi } from '#src/domain/sales/sales.ts'
import { Button } from '#src/ui/button.tsx'
import { InfoRow, SectionHeading } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { confirmDialog } from '#src/ui/confirm.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { ActionsMenu } from '#src/ui/popover-menu.tsx'
import { usePrintedStore } from '#src/ui/printed-store.ts'
import { printDocumentHtml } from '#src/ui/report-print.ts'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { billableItems, sendRepairToTill } from './billing.ts'
import { repairIntakeReceiptHtml, repairTicketCardHtml } from './prints.ts'
import {
  isOpenRepairStatus,
  isRepairOverdue,
  type RepairStatus,
  repairMoves,
  repairStatusInfo,
} from './statuses.ts'
import { RepairItems } from './ticket-items.tsx'
import { heldOf, type RepairItem, type RepairTicket, repairsService } from './tickets.ts'
import {
  repairQueries,
  useRepairItems,
  useRepairSettings,
  useRepairTicket,
  useTechnicians,
} from './use-repairs.ts'

export interface RepairDetailDialogProps {
  /** As the list knows it, until the newest record has come. */
  ticket: RepairTicket
  /**
   * Also called after the ticket was deleted and after its lines were sent to the till.
   */
  onClose: () => void
  /**
   * Gets the fetched record where there is one, so that editing doesn't start from the list's
   * older copy.
   */
  onEdit: (ticket: RepairTicket) => void
}

/** A phone keeps them in a menu. */
interface DetailAction {
  /**
   * Must be unique among the actions: the phone's menu reports back only the key, and the action
   * to run is looked up by it.
   */
  key: string
  label: string
  icon: IconName
  danger?: boolean
  /**
   * Returns nothing, so an action that works asynchronously is started with void and not waited
   * for.
   */
  run: () => void
}

/** Where a ticket is worked on: its statuses, its parts and labour, its deposits, its papers, its delivery. */
export function RepairDetailDialog({ ticket: listed, onClose, onEdit }: RepairDetailDialogProps) {
  const api = useApi()
  const money = useMoney()
  // The listed record stands in as long as the query has no data, so the dialog has something to
  // show at once.
  const ticket = useRepairTicket(listed.id).data ?? listed
  const items = useRepairItems(ticket.id)
  const now = useNow()
  // One whose sale waits on this device is handed over, though the server doesn't know yet.
  const isSoldHere = useSoldHere().includes(ticket.id)
  // A ticket that is ready, but whose sale waits on this device, counts as closed here. That hides
  // deletion, editing, the moves and a second billing of the same lines.
  const isOpen = isOpenRepairStatus(ticket.status) && !isSoldHere
  // isRepairOverdue looks at the status by itself but knows nothing of a sale that waits on this
  // device, hence the check of isOpen before it.
  const isOverdue = isOpen && isRepairOverdue(ticket, now)
  // Looked up once for both the details on screen and the printed papers.
  const technician = useTechnicianName(ticket.technician_user_id)
  const prints = usePrints(ticket, technician)
  // The dialog closes when the lines go to the till. Delivery without an invoice doesn't call
  // this, so the dialog stays open.
  const billing = useDelivery(onClose)
  // The question also says what becomes of a deposit, if the ticket still holds one. The dialog
  // closes afterwards, as its ticket is gone.
  const remove = useAction({
    call: () => repairsService.remove(api, ticket.id),
    confirm: () => ({
      title: 'حذف التذكرة',
      body: `هل تريد حذف التذكرة "${ticket.ticket_number}"؟\nلا يمكن التراجع عن هذا الإجراء.`,
      also: depositStays(ticket, money),
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم حذف التذكرة',
    refresh: repairQueries,
    onDone: onClose,
  })
  const { phone } = useViewport()
  // One list serves the footer buttons and the phone's menu. Deleting and editing are offered
  // while the ticket is open, the two papers at any time. The card prints the lines too, so its
  // action does nothing until they have loaded; the receipt needs the ticket alone.
  const actions: DetailAction[] = [
    ...(isOpen
      ? [{ key: 'delete', label: 'حذف', icon: 'trash', danger: true, run: () => void remove.run() } as const]
      : []),
    { key: 'receipt', label: 'إيصال الاستلام', icon: 'print', run: prints.receipt },
    { key: 'card', label: 'بطاقة التذكرة', icon: 'print', run: () => items.data && prints.card(items.data) },
    ...(isOpen ? [{ key: 'edit', label: 'تعديل', icon: 'edit', run: () => onEdit(ticket) } as const] : []),
  ]
  // A status that isn't known here shows the badge of the received one, yet isOpen is false for
  // it, so the dialog offers no changes.
  const status = repairStatusInfo(ticket.status)
  return (
    <Modal
      open
      size="xl"
      busy={remove.busy || billing.busy}
      onClose={onClose}
      title={
        <span className="flex min-w-0 flex-wrap items-center gap-2">
          <Icon name="build" />
          <span className="num">{ticket.ticket_number}</span>
          <Badge tone={status.tone}>{status.label}</Badge>
          {isSoldHere && <SoldHere />}
          {isOverdue && <Badge tone="danger">متأخّرة عن الوعد</Badge>}
          {ticket.is_warranty && <Badge>ضمان</Badge>}
        </span>
      }
      footer={
        <>
          {phone && (
            <ActionsMenu
              actions={actions.map(({ key, label, danger }) => ({ key, label, danger }))}
              onSelect={(key) => actions.find((action) => action.key === key)?.run()}
            />
          )}
          <Button onClick={onClose}>إغلاق</Button>
          {!phone &&
            actions.map(({ key, label, icon, danger, run }) => (
              <Button key={key} icon={icon} variant={danger ? 'danger' : 'outline'} onClick={run}>
                {label}
              </Button>
            ))}
          {isOpen && (
            <Button
              variant="primary"
              icon="point_of_sale"
              // Lines that are still on their way would be missing on the invoice.
              disabled={!items.data || items.isFetching}
              loading={billing.busy}
              onClick={() => items.data && void billing.deliverAndBill(ticket, items.data)}
            >
              تسليم وفوترة
            </Button>
          )}
        </>
      }
    >
      <div className="flex flex-col gap-4">
        <Intake ticket={ticket} technician={technician} isOverdue={isOverdue} />
        <Assessment ticket={ticket} />
        {isOpen && <StatusMoves ticket={ticket} />}
        <RepairItems ticket={ticket} query={items} isOpen={isOpen} />
      </div>
    </Modal>
  )
}

/**
 * Gives null for a ticket without a technician, while the list is loading, and for somebody who
 * isn't in it. A person with a blank display name goes by the user id.
 */
function useTechnicianName(userId: string | null): string | null {
  const { data = [] } = useTechnicians()
  const person = data.find(({ user_id }) => user_id === userId)
  return person ? person.display_name || person.user_id : null
}

/**
 * Collects here what the two papers need from hooks, so that the functions that build their HTML
 * get it as one plain context.
 */
function usePrints(ticket: RepairTicket, technicianName: string | null) {
  const money = useMoney()
  const store = usePrintedStore()
  const { terms } = useRepairSettings()
  // Whether the papers count as taxed hangs on there being a wording for "before tax".
  const isTaxed = useTaxWords().beforeTax !== undefined
  const context = { store, money, terms, technicianName, isTaxed, taxOn: useTaxOn() }
  // Catches a failed print and shows it as a toast, because the callers don't wait for the
  // promise.
  const print = (html: string) => void printDocumentHtml(html).catch(toast.error)
  return {
    receipt: () => print(repairIntakeReceiptHtml(ticket, context)),
    card: (items: readonly RepairItem[]) => print(repairTicketCardHtml(ticket, items, context)),
  }
}

/**
 * What one delivery without an invoice is about. The call needs only the ticket; the lines are
 * there for the question asked before it.
 */
interface Delivery {
  ticket: RepairTicket
  items: readonly RepairItem[]
}

/** What becomes of money that no invoice will use up. */
const depositStays = (ticket: RepairTicket, money: MoneyFormatter): string | undefined =>
  heldOf(ticket) > 0 ? `يبقى عربونها ${money.format(heldOf(ticket))} رصيداً للعميل.` : undefined

/** What no invoice would hold, and the way onto it. */
function unbilled(items: readonly RepairItem[], money: MoneyFormatter) {
  // Shared by two questions, delivery without an invoice and billing of the rest, so each caller
  // adds its own label for the confirm button.
  const { left, leftTotal } = billableItems(items)
  return {
    title: 'أجرة لن تدخل الفاتورة',
    body: `بنود بلا صنف لا تُفوتَر من الكاشير، ومجموعها ${money.format(leftTotal)}:\n${left.map((item) => item.product_name).join('، ')}\n\nلتدخل الفاتورة أضِفها صنف خدمة من «قطعة من المخزون».`,
  }
}

/** Hands the ticket to the till, or its device back when there is nothing to pay. */
function useDelivery(onSent: () => void) {
  const api = useApi()
  const money = useMoney()
  const queries = useQueryClient()
  const navigate = useNavigate()
  // Reached when no line can be billed, for one of two reasons. A single labour line of 50 without
  // a product leaves a total of 50, so the question names that line and its sum. No lines, or only
  // lines worth nothing, leave 0, and the question speaks of a repair free of charge.
  const deliver = useAction({
    call: ({ ticket }: Delivery) => repairsService.deliver(api, ticket),
    confirm: ({ ticket, items }) => ({
      also: depositStays(ticket, money),
      ...(billableItems(items).leftTotal > 0
        ? unbilled(items, money)
        : {
            title: 'لا بنود للفوترة',
            body: 'التذكرة بلا قطع أو أجرة مربوطة بصنف. هل تريد تسليمها بلا فاتورة؟ (مناسب لإصلاح ضمن الضمان بلا مقابل)',
          }),
      confirmLabel: 'تسليم بلا فاتورة',
    }),
    success: (_done, { ticket }) => `تم تسليم التذكرة ${ticket.ticket_number}`,
    refresh: repairQueries,
  })

  // Splits the lines and takes one of three ways. With none billable it delivers without an
  // invoice; with some left over it asks first; otherwise it goes straight to the till. With two
  // billable lines and one left over, a yes sends the two, and a no changes nothing.
  async function deliverAndBill(ticket: RepairTicket, items: readonly RepairItem[]): Promise<void> {
    const { billable, left } = billableItems(items)
    // No question is asked here, since the deliver action brings its own.
    if (billable.length === 0) return void deliver.run({ ticket, items })
    const isAgreed =
      left.length === 0 || (await confirmDialog({ ...unbilled(items, money), confirmLabel: 'فوترة الباقي' }))
    if (!isAgreed) return
    // Reads the stock figures from the query cache and requests nothing. If the product picker
    // hasn't been loaded, the map for the till is empty.
    const known = queries.getQueryData<readonly PickerProduct[]>(['products', 'picker']) ?? []
    // Has to come before the hand-over, because its result replaces the ticket's own deposit in
    // the copy that the till gets.
    const deposit = await depositLeft(api, ticket)
    sendRepairToTill(
      { ...ticket, deposit },
      billable,
      new Map(known.map(({ id, stock_qty }) => [id, stock_qty])),
    )
    // The ticket isn't delivered yet at this point, which is why the message says that the
    // finished invoice will mark it so.
    toast.info(`حُمِّلت بنود التذكرة ${ticket.ticket_number} في نقطة البيع — تُوسم مسلَّمة بعد إتمام الفاتورة`)
    onSent()
    void navigate('/pos')
  }

  return { deliverAndBill, busy: deliver.busy }
}

/** Whole, with its own line breaks. */
const Typed = ({ children }: { children: ReactNode }) => (
  <bdi translate="no" className="whitespace-pre-line">
    {children}
  </bdi>
)
// Names, devices and notes are people's own words. The bdi element keeps a Latin device name from
// upsetting the order of the Arabic text around it, and translate="no" tells the browser to leave
// the words alone.
leaveUntranslated(Typed)

function Intake({
  ticket,
  technician,
  isOverdue,
}: {
  ticket: RepairTicket
  technician: string | null
  /**
   * Handed down rather than worked out again, so the promise row turns red exactly when the title
   * has its badge.
   */
  isOverdue: boolean
}) {
  const { customer_name: name, customer_phone: phone, sale_id: saleId } = ticket
  // Most optional details have a row only when they are filled in. A warranty claim keeps its
  // purchase invoice row even without a number, with a dash. That invoice is the one the device
  // was sold on; the one under sale_id bills the repair. A missing time of receipt falls back to
  // the time of creation.
  return (
    <div className="grid gap-x-6 rounded-lg bg-surface-variant px-3.5 py-2 sm:grid-cols-2">
      <InfoRow
        label="العميل"
        value={
          <>
            <Typed>{name || '—'}</Typed>
            {phone && (
              <>
                {' — '}
                <span className="num">{phone}</span>
              </>
            )}
          </>
        }
      />
      <InfoRow label="الجهاز" value={<Typed>{ticket.device}</Typed>} />
      {ticket.serial && <InfoRow ltr label="السيريال / IMEI" value={ticket.serial} />}
      {ticket.problem && <InfoRow label="العطل" value={<Typed>{ticket.problem}</Typed>} />}
      {ticket.accessories && <InfoRow label="الملحقات" value={<Typed>{ticket.accessories}</Typed>} />}
      <InfoRow label="الفني" value={technician ? <Typed>{technician}</Typed> : 'بلا فني'} />
      <InfoRow ltr label="الاستلام" value={formatDateTime(ticket.received_at ?? ticket.created_at)} />
      {ticket.promised_at && (
        <InfoRow
          ltr
          label="الوعد"
          value={formatDateTime(ticket.promised_at)}
          {...(isOverdue && { tone: 'danger' })}
        />
      )}
      {ticket.delivered_at && (
        <InfoRow ltr label="التسليم" value={formatDateTime(ticket.delivered_at)} tone="success" />
      )}
      {ticket.is_warranty && <InfoRow ltr label="فاتورة الشراء" value={ticket.source_invoice || '—'} />}
      {saleId && (
        <InfoRow ltr label="فاتورة الصيانة" value={<InvoiceNumber saleId={saleId} />} tone="success" />
      )}
      {ticket.notes && <InfoRow label="ملاحظات" value={<Typed>{ticket.notes}</Typed>} />}
    </div>
  )
}

/**
 * A component of its own, so that the sale is queried only for a ticket that has one: a hook can't
 * be called conditionally inside Intake.
 */
function InvoiceNumber({ saleId }: { saleId: string }) {
  const api = useApi()
  const { data: sale } = useQuery({
    queryKey: queryKeys.one('sales', saleId),
    queryFn: () => salesApi.byId(api, saleId),
  })
  // The ellipsis stands as long as there is no sale to read a number from.
  return sale?.invoice_number ?? '…'
}

function Assessment({ ticket }: { ticket: RepairTicket }) {
  const money = useMoney()
  // The hook has to run on every render, so a ticket without a registered customer passes a blank
  // id.
  const waiting = usePaidOnThisDevice(ticket.customer_id ?? '')
  // The deposit's label depends on what is still held. Of a deposit of 200 with 200 held it reads
  // as the deposit; with 150 held it reads as the rest of it and shows 150.
  return (
    <section>
      <SectionHeading>التشخيص والتقدير</SectionHeading>
      <p className={classNames('py-2 text-sm', !ticket.diagnosis && 'text-hint')}>
        {ticket.diagnosis ? <Typed>{ticket.diagnosis}</Typed> : 'لم يُسجَّل تشخيص بعد — من «تعديل»'}
      </p>
      <p className="flex flex-wrap gap-x-6 text-sm">
        <span>
          التقدير: <b className="num">{money.format(ticket.estimate)}</b> <TaxNote />
        </span>
        <span>
          {heldOf(ticket) === ticket.deposit ? 'العربون:' : 'باقي العربون:'}{' '}
          <b className="num">{money.format(heldOf(ticket))}</b>
        </span>
        {waiting > 0 && (
          <span className="text-secondary">
            سداد بانتظار الإرسال: <b className="num">{money.format(waiting)}</b>
          </span>
        )}
      </p>
    </section>
  )
}

/**
 * Statuses not named here get the plain outline button.
 */
const moveLook: Partial<Record<RepairStatus, 'danger' | 'primary'>> = {
  cancelled: 'danger',
  ready: 'primary',
}

/**
 * Offers the moves that repairTransitions allows from the current status, so a ticket being
 * diagnosed gets waiting for parts, ready and cancelled. Only cancelling has a question to
 * confirm; the other moves return null there, as they can be taken back by another move.
 */
function StatusMoves({ ticket }: { ticket: RepairTicket }) {
  const api = useApi()
  const money = useMoney()
  const move = useAction({
    call: (target: RepairStatus) => repairsService.setStatus(api, ticket, target),
    // From there no way leads back.
    confirm: (target) =>
      target === 'cancelled'
        ? {
            title: 'إلغاء التذكرة',
            body:
              heldOf(ticket) > 0
                ? `لا تُفتح التذكرة ${ticket.ticket_number} بعد إلغائها، ويبقى عربونها ${money.format(heldOf(ticket))} رصيداً للعميل.`
                : `لا تُفتح التذكرة ${ticket.ticket_number} بعد إلغائها.`,
            confirmLabel: 'إلغاء التذكرة',
            cancelLabel: 'رجوع',
            danger: true,
          }
        : null,
    refresh: repairQueries,
  })
  // All buttons are disabled while one move runs, since they were drawn for the status that is
  // about to change. The map also passes an index to repairStatusInfo, which takes just the
  // status; a second parameter there would receive that index.
  return (
    <div className="flex flex-wrap items-center gap-2">
      <span className="font-bold text-secondary text-sm">نقل إلى:</span>
      {repairMoves(ticket.status)
        .map(repairStatusInfo)
        .map(({ key, label, icon }) => (
          <Button
            key={key}
            size="sm"
            icon={icon}
            variant={moveLook[key] ?? 'outline'}
            disabled={move.busy}
            onClick={() => void move.run(key)}
          >
            {label}
          </Button>
        ))}
    </div>
  )
}
