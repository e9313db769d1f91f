/*
 * Lists the sales queued on this device by state and lets the user post, retry, export or discard
 * them. The page first checks that the offline database exists, then Queue reads the sales through
 * a hook and splits them into tabs. Actions go through the sync engine, looked up at the moment of
 * use, and share one busy flag that locks the buttons. Discarding alone takes two steps: the card
 * opens a dialog, and only its confirmation reaches the engine.
 */
import { type ReactNode, useState } from 'react'
import { useNavigate } from 'react-router'
import { useIsAdmin } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { getSyncEngine, type QueuedSale, type SyncEngine, useSyncStatus } from '#src/core/sync-status.ts'
import { isOfflineDbAvailable } from '#src/offline/database.ts'
import { namedGoods, saleStatusLabels } from '#src/offline/queued-sale.ts'
import { Button } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { downloadBlob } from '#src/ui/csv.ts'
import { TextField } from '#src/ui/fields.tsx'
import { FormDialog } from '#src/ui/form-dialog.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, NoticeBox } from '#src/ui/notice.tsx'
import { Tabs } from '#src/ui/segmented.tsx'
import { EmptyState, ErrorState, LoadingBlock } from '#src/ui/states.tsx'
import { toast } from '#src/ui/toast.tsx'
import { toneMark } from '#src/ui/tones.ts'
import { useAction } from '#src/ui/use-action.ts'
import { formatQueueTime, queuedTotal, queueFile, queueTabs } from './queue-view.ts'
import { useSaleQueue } from './use-sale-queue.ts'

/** The sales that this device made without a connection: what waits, what the server refused, what has been posted. */
export function OfflineQueuePage() {
  const navigate = useNavigate()
  const back = () => void navigate('/sales')
  // Queue is a component of its own so that its hooks, which read the queue, run only where the
  // database is available.
  if (isOfflineDbAvailable()) return <Queue onBack={back} />
  return (
    <Page>
      <PageHeader title={title} onBack={back} />
      <NoticeBox tone="warning">طابور البيع بلا اتصال متاح في النسخة السحابية (المتصفح) فقط</NoticeBox>
    </Page>
  )
}

const title = 'الفواتير المعلّقة — البيع بلا اتصال'

/**
 * Holds the chosen tab and the sale about to be discarded, while the sales themselves stay with
 * useSaleQueue. Sales are undefined until the first load, which is why they are defaulted to an
 * empty list wherever they are counted or exported.
 */
function Queue({ onBack }: { onBack: () => void }) {
  const money = useMoney()
  const mayDiscard = useIsAdmin()
  const { data: sales, error, refetch } = useSaleQueue()
  const [tabId, setTab] = useState<(typeof queueTabs)[number]['id']>('pending')
  // Keeps the sale itself, not its id, so the open dialog goes on showing the same reference and
  // amount even when the list behind it changes.
  const [discarded, setDiscarded] = useState<QueuedSale | null>(null)
  // The callback clears the discarded sale, which closes the dialog once the discard is done.
  const { busy, post, retry, discard } = useQueueActions(() => setDiscarded(null))
  // Each tab picks its sales from the full list, so the counts in the labels and the cards below
  // come from one selection. During loading the counts are zero.
  const tabs = queueTabs.map((tab) => ({ ...tab, sales: tab.select(sales ?? []) }))
  // Falls back to the first tab when the id matches none.
  const tab = tabs.find(({ id }) => id === tabId) ?? tabs[0]
  // Affects only the label of the export button. What goes into the export is decided by
  // queueFile, which receives the full list and returns the count that the toast reports.
  const hasFailed = sales?.some(({ status }) => status === 'failed')

  function exportQueue(): void {
    const { name, text, count } = queueFile(sales ?? [])
    downloadBlob(new Blob([text], { type: 'application/json;charset=utf-8' }), name)
    toast.success(`صُدِّرت ${count} فاتورة إلى ملف JSON`)
  }

  // The order matters: a failed first load has no sales either, so testing for loading first would
  // hide the error behind an endless spinner. The empty text comes from the tab, as each state has
  // its own.
  let body: ReactNode
  if (error) body = <ErrorState error={error} onRetry={() => void refetch()} />
  else if (!sales || !tab) body = <LoadingBlock />
  else if (tab.sales.length === 0) body = <EmptyState icon="receipt" title={tab.empty} />
  else {
    // Without admin rights onDiscard is undefined, and the card then draws no discard button at
    // all.
    body = (
      <ul className="grid gap-2">
        {tab.sales.map((sale) => (
          <QueuedSaleCard
            key={sale.id}
            sale={sale}
            money={money}
            busy={busy}
            onRetry={() => void retry(sale)}
            onDiscard={mayDiscard ? () => setDiscarded(sale) : undefined}
          />
        ))}
      </ul>
    )
  }

  return (
    <Page>
      <PageHeader
        title={title}
        onBack={onBack}
        subtitle={<Connection />}
        actions={
          <>
            <Button size="sm" icon="download" disabled={busy || !sales?.length} onClick={exportQueue}>
              {hasFailed ? 'تصدير الفاشلة JSON' : 'تصدير JSON'}
            </Button>
            <Button size="sm" variant="primary" icon="repeat" loading={busy} onClick={() => void post()}>
              ترحيل الآن
            </Button>
          </>
        }
      />
      <Tabs
        label="حالة الفواتير"
        value={tabId}
        onChange={setTab}
        tabs={tabs.map(({ id, label, sales: listed }) => ({ value: id, label: label(listed.length) }))}
      />
      {body}
      {discarded && (
        <DiscardQueuedSaleDialog
          sale={discarded}
          money={money}
          busy={busy}
          onClose={() => setDiscarded(null)}
          onConfirm={(reason) => void discard({ sale: discarded, reason })}
        />
      )}
    </Page>
  )
}

/** One at a time: while one runs, none of the others can be pressed. */
function useQueueActions(onDiscarded: () => void) {
  // Wraps an action so that it gets the engine as its first argument. The engine is looked up on
  // each call, not on render, so one that became ready later is found. A missing engine throws
  // inside the async function, so it turns into a rejected promise and reaches onError like any
  // other failure.
  const withEngine =
    <Input, Result>(run: (engine: SyncEngine, input: Input) => Promise<Result>) =>
    async (input: Input) => {
      const engine = getSyncEngine()
      if (!engine) throw new Error('طابور العمل بلا اتصال غير جاهز بعد')
      return run(engine, input)
    }
  // Anything can be thrown, so a value that is not an Error is turned into text instead of being
  // read for a message.
  const onError = (error: unknown) =>
    toast.error(`تعذّر التنفيذ: ${error instanceof Error ? error.message : String(error)}`)

  const posting = useAction<void>({
    call: withEngine(async (engine) => {
      // The state is read after the wait, since reading it earlier would report the counts from
      // before the posting.
      await engine.syncNow()
      const { status, lastFlush, counts } = engine.state
      if (status === 'offline') toast.error('لا يزال الاتصال مقطوعاً — سيُرحَّل تلقائياً عند العودة')
      else {
        // Without a finished flush the counts fall back to zero. A flush that posted 3 and failed
        // 1 with 2 still waiting is announced as 3, 1 and 2; it appears as a success toast even
        // when some failed.
        const { synced = 0, failed = 0 } = lastFlush ?? {}
        toast.success(`رُحِّل ${synced} · فشل ${failed} · معلّق ${counts.pending}`)
      }
    }),
    onError,
  })
  // Takes the whole sale for the convenience of the card but passes on only its id.
  const retrying = useAction({ call: withEngine((engine, { id }: QueuedSale) => engine.retry(id)), onError })
  const discarding = useAction<{ sale: QueuedSale; reason: string }, QueuedSale | null>({
    call: withEngine((engine, { sale, reason }) => engine.discard(sale.id, reason || undefined)),
    // A null result means that no sale came back, and then no message claims that one was
    // discarded.
    success: (removed) => removed && `تم تجاهُل ${removed.offlineRef}`,
    onDone: onDiscarded,
    onError,
  })
  // One flag for all three actions, so a sale cannot be discarded from here while it is being
  // retried or posted.
  return {
    busy: posting.busy || retrying.busy || discarding.busy,
    post: () => posting.run(),
    retry: retrying.run,
    discard: discarding.run,
  }
}

/**
 * Keyed by the status of the engine. A new status needs an entry here, or Connection has nothing
 * to take its label and tone from.
 */
const connections = {
  online: { label: 'متصل', tone: 'success' },
  offline: { label: 'غير متصل', tone: 'danger' },
  syncing: { label: 'يرحّل…', tone: 'warning' },
} as const

/**
 * Reads the status through a hook in a component of its own, so a change of connection redraws
 * this subtitle without depending on a render of the queue. The last posting time is left out
 * until there is one.
 */
function Connection() {
  const { status, lastFlushAt } = useSyncStatus()
  const { label, tone } = connections[status]
  return (
    <>
      <Badge tone={tone}>
        <span className="size-1.5 rounded-full bg-current" />
        {label}
      </Badge>
      {lastFlushAt && (
        <span>
          آخر ترحيل: <span className="num">{formatQueueTime(lastFlushAt)}</span>
        </span>
      )}
    </>
  )
}

/**
 * Border and badge colour for each status. A sale being posted looks like a waiting one, because
 * its outcome is still open.
 */
const frames = {
  pending: { frame: 'border-s-warning', tone: 'warning' },
  posting: { frame: 'border-s-warning', tone: 'warning' },
  failed: { frame: 'border-s-danger', tone: 'danger' },
  synced: { frame: 'border-s-success', tone: 'success' },
} as const

/**
 * A method without an entry here is shown by its raw name, so an unknown one still appears on the
 * card.
 */
const queuedPaymentLabels: Readonly<Record<string, string>> = {
  cash: 'نقدي',
  card: 'شبكة',
  credit: 'آجل',
  split: 'مقسّم',
  wallet: 'محفظة',
  bankak: 'بنكك',
}

type QueuedSaleCardProps = {
  sale: QueuedSale
  money: MoneyFormatter
  busy: boolean
  onRetry: () => void
  /** Absent for those who may not. */
  onDiscard: (() => void) | undefined
}

/**
 * One queued sale with its state. Once synced it shows its invoice number and posting time when it
 * has them, and it loses its buttons and its last error, as there is nothing left to retry or
 * discard.
 */
function QueuedSaleCard({ sale, money, busy, onRetry, onDiscard }: QueuedSaleCardProps) {
  const { status, items, lastError } = sale
  const { frame, tone } = frames[status]
  // The payload is loosely typed, so the method is forced to text, and a sale without one counts
  // as cash.
  const method = String(sale.sale.payment_method ?? 'cash')
  // Lines without a name are dropped from the list of names but still counted: three items with
  // one unnamed show a count of 3 and at most two names. The list is cut to namedGoods entries.
  const names = items.map((item) => String(item.product_name ?? '')).filter(Boolean)
  return (
    <li
      className={classNames('card flex flex-wrap items-center gap-x-4 gap-y-2 border-s-4 p-3 text-sm', frame)}
    >
      <div className="min-w-0 flex-1 basis-72">
        <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
          <b className="num">{sale.offlineRef}</b>
          {status === 'synced' && sale.invoiceNumber && <b className="num">{`⇄ ${sale.invoiceNumber}`}</b>}
          <Badge tone={tone}>{saleStatusLabels[status]}</Badge>
          <b className="num">{money.format(queuedTotal(sale))}</b>
          <span>{queuedPaymentLabels[method] ?? method}</span>
          <span className="text-secondary">{`${items.length} صنف`}</span>
          <span className="num text-secondary text-xs">{formatQueueTime(sale.createdAt)}</span>
        </div>
        {names.length > 0 && (
          <p className="truncate text-secondary text-xs">
            <Name>{names.slice(0, namedGoods).join('، ')}</Name>
          </p>
        )}
        {status === 'synced' && sale.syncedAt && (
          <p className="text-xs">
            رُحِّلت <span className="num">{formatQueueTime(sale.syncedAt)}</span>
          </p>
        )}
        {sale.warnings.map((warning) => (
          <p key={warning} className="flex items-center gap-1 text-warning-ink text-xs">
            <Icon name="warning" size={14} className={toneMark.warning} />
            {warning}
          </p>
        ))}
        {status !== 'synced' && lastError && <LastError sale={sale} />}
      </div>
      {status !== 'synced' && (
        <div className="flex gap-2">
          <Button size="sm" icon="refresh" disabled={busy} onClick={onRetry}>
            {status === 'failed' ? 'إعادة المحاولة' : 'المحاولة الآن'}
          </Button>
          {onDiscard && (
            <Button size="sm" disabled={busy} onClick={onDiscard} className="text-danger">
              تجاهل
            </Button>
          )}
        </div>
      )}
    </li>
  )
}

/**
 * Tells a refusal from an attempt that will be repeated. A failed sale shows only the reason,
 * while a sale in another state also shows how many attempts were made and, if one is planned,
 * when the next is due.
 */
function LastError({ sale: { status, lastError, attempts, nextAttemptAt } }: { sale: QueuedSale }) {
  if (status === 'failed') {
    return (
      <p className="text-danger text-xs">
        رفض القاعدة: <span>{lastError}</span>
      </p>
    )
  }
  return (
    <p className="text-secondary text-xs">
      <span>{`آخر محاولة (${attempts}):`}</span> <span>{lastError}</span>
      {nextAttemptAt && (
        <>
          {' — '}
          <span>التالية</span> <span className="num">{formatQueueTime(nextAttemptAt)}</span>
        </>
      )}
    </p>
  )
}

type DiscardQueuedSaleDialogProps = {
  sale: QueuedSale
  money: MoneyFormatter
  busy: boolean
  onClose: () => void
  onConfirm: (reason: string) => void
}

/**
 * Asks for confirmation with the reference and the total in view, because discarding cannot be
 * undone from this page. Confirming does not close it: the parent does that when the action is
 * done, and busy covers the time between.
 */
function DiscardQueuedSaleDialog({ sale, money, busy, onClose, onConfirm }: DiscardQueuedSaleDialogProps) {
  // Lives as long as the dialog is mounted, so each opening starts with an empty reason. It is
  // trimmed on submit, so a reason of spaces alone counts as none.
  const [reason, setReason] = useState('')
  return (
    <FormDialog
      size="sm"
      title="تجاهُل فاتورة بلا اتصال"
      danger
      busy={busy}
      submitLabel="تجاهُل نهائي"
      onClose={onClose}
      onSubmit={() => onConfirm(reason.trim())}
    >
      <p className="text-sm">
        {`ستُحذف الفاتورة ${sale.offlineRef} بقيمة ${money.format(queuedTotal(sale))} من الطابور ولن تصل القاعدة أبداً — البضاعة التي خرجت لن تُخصم من المخزون. يُسجَّل التجاهُل في سجل النشاط.`}
      </p>
      <TextField
        label="سبب التجاهُل (اختياري)"
        value={reason}
        onChange={(event) => setReason(event.target.value)}
      />
    </FormDialog>
  )
}
