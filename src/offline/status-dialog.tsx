/*
 * Shows how the till stands with the server in a modal, and lets the cashier post waiting work,
 * renew the local copy, open the queue of waiting invoices or save a backup. Connection state and
 * sale counts come from the sync status store; counts of other waiting work, in total and by staff
 * member, come from the outbox store, which the dialog asks to refresh when it opens. Both sync
 * buttons take one path: they obtain the engine first, then hand it to a function that rejects
 * with a reason if the work was not completed.
 */
import { useQueryClient } from '@tanstack/react-query'
import { type ReactNode, useEffect } from 'react'
import { useNavigate } from 'react-router'
import { useStore } from 'zustand'
import { useTenant } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useSyncStatus } from '#src/core/sync-status.ts'
import { useClockLag } from '#src/core/use-clock-lag.ts'
import { useNow } from '#src/core/use-now.ts'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, Notice } from '#src/ui/notice.tsx'
import { toast } from '#src/ui/toast.tsx'
import { toneMark } from '#src/ui/tones.ts'
import { useAction } from '#src/ui/use-action.ts'
import { useCountdown } from '#src/ui/use-countdown.ts'
import { saveBackupFile } from './backup-file.ts'
import { outboxStore, type StaffPendingCounts } from './outbox-counts.ts'
import {
  clockText,
  connectionStatusIcons,
  connectionStatusLabels,
  formatTimeSince,
  lastServerContactText,
  offlineQueueRoute,
} from './status-texts.ts'
import { postNow, refreshLocalData } from './sync-actions.ts'
import type { SyncEngine } from './sync-engine.ts'
import { startOfflineSync } from './wiring.ts'

/**
 * The tones a row's value can take; a row without one falls back to the primary text colour.
 */
type RowTone = 'success' | 'warning' | 'danger'

/** The cashier's view of the offline engine: what is connected, what waits, and three things to do about it. */
export function OfflineStatusDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  // The inner component is mounted only while the dialog is open, so its effect, countdown and
  // store subscriptions end on closing, and each opening asks for the outbox counts anew.
  return open ? <OpenStatusDialog onClose={onClose} /> : null
}

function OpenStatusDialog({ onClose }: { onClose: () => void }) {
  const api = useApi()
  const queries = useQueryClient()
  const navigate = useNavigate()
  const tenant = useTenant()
  const status = useSyncStatus()
  const outbox = useStore(outboxStore)
  const lag = useClockLag()
  // The rows that tell how long ago something happened are all measured against this one value, so
  // they agree with one another within a render.
  const now = useNow(15_000)
  const offline = status.status === 'offline'
  // Undefined and zero mean different things here, and `nextProbeText` words them apart. The row
  // that shows it exists only while offline.
  const secondsToProbe = useCountdown(status.nextProbeAt, offline)
  const tenantId = tenant?.id

  useEffect(() => {
    // Depends on the id and not on the tenant object, so a new object for the same store causes no
    // second refresh. It is not awaited: the dialog shows the counts the store already holds until
    // new ones arrive.
    if (tenantId) void outboxStore.getState().refresh(tenantId)
  }, [tenantId])

  // Asks for the engine when a button is pressed, not at render, since it may not have been ready
  // when the dialog opened. A missing engine becomes an error; returning quietly would let the
  // action end as though the work had been done.
  const withEngine = async (run: (engine: SyncEngine) => Promise<void>) => {
    const engine = await startOfflineSync(api, tenantId)
    if (!engine) throw new Error('طابور العمل بلا اتصال غير جاهز بعد')
    await run(engine)
  }
  // `postNow` resolves only when no failed or pending sale is left, the outbox reported no error
  // and the time of the catalogue copy has changed. That is why the success text can speak of both
  // posting and renewal. One sale refused earlier is enough to make it fail.
  const post = useAction({
    call: () => withEngine((engine) => postNow(api, queries, engine)),
    success: 'تم ترحيل الفواتير والسندات والمصروفات وتحديث النظام',
  })
  // Rejects when the time of the catalogue copy is the same afterwards as before, even if the back
  // office data and the recovery vault were renewed on the way.
  const refresh = useAction({
    call: () => withEngine((engine) => refreshLocalData(api, queries, engine)),
    success: 'حُدِّثت نسخة الكاشير والمحاسبة المحلية بالكامل',
  })
  // Either action disables both buttons, so a posting and a renewal started from here cannot
  // overlap. The `loading` mark stays with the action that is running.
  const busy = post.busy || refresh.busy

  // One tone serves both the icon in the title and the connection row, so the two cannot disagree.
  const { icon, tone } = connectionStatusIcons[status.status]
  // Vouchers, expenses and customers share one row, so waiting and failed ones are added up: 2
  // pending and 1 failed show as 3. Invoices keep separate rows, because a failed one is marked as
  // danger there.
  const waitingOps = outbox.pending + outbox.failed

  return (
    <Modal
      open
      onClose={onClose}
      size="sm"
      title={
        <span className="flex items-center gap-2">
          <Icon name={icon} size={20} className={toneMark[tone]} />
          حالة الاتصال والبيع بلا اتصال
        </span>
      }
      footer={
        <div className="grid w-full grid-cols-2 gap-2">
          <Button size="sm" onClick={onClose}>
            إغلاق
          </Button>
          <Button
            size="sm"
            icon="receipt"
            data-testid="offline-open-queue"
            onClick={() => {
              // Closes before navigating, so that the dialog does not stay open over the queue
              // page.
              onClose()
              void navigate(offlineQueueRoute)
            }}
          >
            الفواتير المعلّقة
          </Button>
          <Button
            size="sm"
            icon="arrowDown"
            loading={refresh.busy}
            disabled={busy || offline}
            onClick={() => void refresh.run()}
          >
            تحديث البيانات المحلية
          </Button>
          <Button
            size="sm"
            variant="primary"
            icon="repeat"
            data-testid="offline-sync-now"
            loading={post.busy}
            disabled={busy || offline}
            onClick={() => void post.run()}
          >
            {busy ? 'جارٍ الترحيل…' : 'ترحيل الآن'}
          </Button>
        </div>
      }
    >
      <div
        ref={takeFocus}
        tabIndex={-1}
        id="offline-status-dialog"
        data-testid="offline-status-dialog"
        className="flex flex-col gap-4 outline-none"
      >
        <dl>
          <KeyValueRow k="حالة الاتصال" v={connectionStatusLabels[status.status]} tone={tone} />
          <KeyValueRow
            k="فواتير معلّقة"
            v={status.counts.pending}
            tone={aboveZero(status.counts.pending, 'warning')}
          />
          <KeyValueRow
            k="سندات ومصروفات وعملاء معلّقون"
            v={waitingOps}
            tone={aboveZero(waitingOps, 'warning')}
          />
          <KeyValueRow
            k="فواتير فاشلة"
            v={status.counts.failed}
            tone={aboveZero(status.counts.failed, 'danger')}
          />
          <KeyValueRow k="مُرحَّلة (7 أيام)" v={status.counts.synced} />
          <KeyValueRow k="آخر ترحيل" v={formatTimeSince(status.lastFlushAt, now)} />
          <KeyValueRow
            k="البيانات المحلية"
            v={status.lastSnapshotAt ? formatTimeSince(status.lastSnapshotAt, now) : 'لا نسخة محلية بعد'}
            tone={status.lastSnapshotAt ? undefined : 'danger'}
          />
          <KeyValueRow
            k="آخر اتصال بالخادم"
            v={lastServerContactText(status, now)}
            tone={offline ? 'danger' : 'success'}
          />
          {offline && <KeyValueRow k="المحاولة التالية" v={nextProbeText(secondsToProbe)} tone="warning" />}
          {lag !== 0 && <KeyValueRow k="ساعة هذا الجهاز" v={clockText(lag)} tone="danger" />}
        </dl>
        {lag !== 0 && (
          <Notice kind="danger">
            صحّح ساعة هذا الجهاز وتاريخه من إعداداته. يبيع حتى ذلك بوقت الخادم، وما يُباع بعد تشغيله بلا اتصال
            قد يُسجَّل في يوم خاطئ.
          </Notice>
        )}
        {status.lastError && <p className="text-danger text-xs">{status.lastError}</p>}
        {outbox.byStaff.length > 0 && <StaffAttribution staff={outbox.byStaff} />}
        <OfflineSections onSaveBackup={() => saveBackup(tenant)} />
      </div>
    </Modal>
  )
}

/**
 * The value is rendered as it is, without a truth test, so a count of 0 appears as a digit and not
 * as an empty cell.
 */
export function KeyValueRow({ k, v, tone }: { k: ReactNode; v: ReactNode; tone?: RowTone | undefined }) {
  return (
    <div className="flex items-baseline justify-between gap-4 border-border border-b py-1.5 text-sm last:border-b-0">
      <dt className="text-secondary">{k}</dt>
      <dd className={classNames('text-end font-bold', tone ? toneMark[tone] : 'text-primary')}>{v}</dd>
    </div>
  )
}

/**
 * Lists who made the work that still waits; the dialog leaves the card out when nobody has any.
 * `userId` serves as the React key and as part of the element ids, so it has to be unique in the
 * list. The counts are compared with zero because React would print a bare 0 if the number itself
 * stood before `&&`.
 */
function StaffAttribution({ staff }: { staff: readonly StaffPendingCounts[] }) {
  return (
    <section
      id="offline-staff-attribution-card"
      data-testid="offline-staff-attribution-card"
      className="rounded-lg border border-border p-3"
    >
      <h3 className="mb-2 flex items-start gap-2 font-bold text-primary text-xs">
        <Icon name="shield" size={16} />
        توثيق العمليات المعلّقة حسب الموظف (معزولة ومختومة رقمياً)
      </h3>
      <ul className="flex flex-col gap-1.5">
        {staff.map(({ userId, actorName, salesCount, opsCount, shiftsCount }) => (
          <li
            key={userId}
            id={`offline-staff-row-${userId}`}
            data-testid={`offline-staff-row-${userId}`}
            className="flex flex-wrap items-center justify-between gap-2 text-sm"
          >
            <Name written>{actorName}</Name>
            <span className="flex flex-wrap gap-1">
              {salesCount > 0 && <Badge tone="warning">فواتير: {salesCount}</Badge>}
              {opsCount > 0 && <Badge tone="warning">سندات/مصروفات: {opsCount}</Badge>}
              {shiftsCount > 0 && <Badge tone="warning">ورديات: {shiftsCount}</Badge>}
            </span>
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * A fixed text list that does not follow the engine's state. Each entry is also its own React key,
 * so no two may be the same.
 */
const offlineSections = [
  'نقطة البيع والورديات',
  'المصروفات اليومية',
  'سندات القبض والصرف',
  'إضافة وبحث العملاء',
  'الأصناف والتقارير المحاسبية',
]

/**
 * Unlike the two sync buttons, the backup button is never disabled here: it can be pressed while
 * offline and while a posting runs.
 */
function OfflineSections({ onSaveBackup }: { onSaveBackup: () => void }) {
  return (
    <section className="rounded-lg bg-surface-variant p-3">
      <h3 className="mb-2 font-bold text-primary text-xs">الأقسام العاملة بدون إنترنت (للكاشير والمحاسب):</h3>
      <p className="flex flex-wrap gap-1">
        {offlineSections.map((section) => (
          <Badge key={section} tone="success">
            {section}
          </Badge>
        ))}
      </p>
      <div className="mt-3 flex items-center justify-between gap-3 border-border border-t pt-3">
        <span className="text-secondary text-xs">حماية البيانات والإعدادات حتى بعد حذف التطبيق</span>
        <Button
          size="sm"
          id="export-recovery-backup-btn"
          data-testid="export-recovery-backup-btn"
          onClick={onSaveBackup}
        >
          حفظ نسخة استرجاع
        </Button>
      </div>
    </section>
  )
}

/**
 * Settles both outcomes itself, so the caller needs neither to wait nor to catch. With both
 * handlers in one `then`, the error toast answers only for the saving, not for a fault in showing
 * the success toast. A null store is passed on as it is.
 */
function saveBackup(store: { id: string; slug: string } | null): void {
  saveBackupFile(store).then(
    () => toast.success('تم حفظ نسخة الاسترجاع الاحتياطية على جهازك بنجاح'),
    () => toast.error('تعذّر تصدير ملف النسخة الاحتياطية'),
  )
}

/** The first button stands at the end: with the focus there, the dialog would open scrolled past the status. */
const takeFocus = (element: HTMLElement | null) => element?.focus({ preventScroll: true })

/**
 * Colours a count only when there is something to act on: 0 gives no tone, 1 or more gives the one
 * passed in.
 */
const aboveZero = (count: number, tone: RowTone) => (count > 0 ? tone : undefined)

/**
 * Without a countdown the next attempt is said to come when the network returns. That test must
 * compare with undefined, since 0 is a real value and means that the attempt is due now; 7 reads
 * as "in 7 s".
 */
function nextProbeText(seconds: number | undefined): string {
  if (seconds === undefined) return 'عند عودة الشبكة'
  return seconds === 0 ? 'الآن…' : `خلال ${seconds} ث`
}
