/*
 * Draws one table as a card that either offers to start a session or shows the one running, with
 * its time and estimated price. The clock and the session come in from the parent, so time moves
 * on only when the parent passes a new `now`. Stopping and cancelling are confirmed first, then
 * sent through the sessions service, and refresh the same queries. The price shown before stopping
 * is an estimate; the final one comes with the server's answer.
 */
import { useMoney } from '#src/core/app-store.ts'
import { formatTime } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import type { DiningTable } from '#src/domain/orders/records.ts'
import { billableMinutes, sessionAmount, sessionElapsedMinutes } from '#src/domain/orders/table-time.ts'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { toneFrame, toneTint } from '#src/ui/tones.ts'
import { useAction } from '#src/ui/use-action.ts'
import { sessionDurationText, sessionQueries, type TableSession, tableSessionsService } from './sessions.ts'

/**
 * `table` and `session` must belong together: the card does not compare the session's `table_id`
 * with the table.
 */
interface TableCardProps {
  table: DiningTable
  /** The one that is running there. */
  session: TableSession | undefined
  /** By the server's clock, which bills it. */
  now: number
  /** Carries the price of the time; without one nobody is charged. */
  productId: string | null
  onStart: () => void
}

/** A table with the time that runs at it. */
export function TableCard({ table, session, now, productId, onStart }: TableCardProps) {
  // Whether a session is given decides everything here: colour, icon, and the running figures or
  // the start button. The child with the stop and cancel actions exists only while there is one.
  return (
    <article
      className={classNames(
        'flex min-h-32 flex-col gap-1.5 rounded-xl border-2 p-3',
        session ? [toneTint.primary, toneFrame.primary].join(' ') : 'border-border bg-surface',
      )}
    >
      <span className="flex items-center gap-2">
        <Icon
          name={session ? 'timer' : 'timer_off_outlined'}
          size={18}
          className={session ? 'shrink-0 text-primary-ink' : 'shrink-0 text-hint'}
        />
        <span className="flex min-w-0 flex-1">
          <Name className="font-extrabold text-base">{table.name}</Name>
        </span>
      </span>
      <span className="flex min-w-0 gap-1 text-secondary text-xs">
        {table.zone?.trim() ? <Name>{table.zone}</Name> : <span>عام</span>}
        <span className="shrink-0">{`· ${table.seats} مقاعد`}</span>
      </span>
      {session ? (
        <RunningSession session={session} now={now} productId={productId} />
      ) : (
        <Button size="sm" icon="play_arrow" className="mt-auto" onClick={onStart}>
          بدء جلسة
        </Button>
      )}
    </article>
  )
}

/**
 * Takes the session as required, unlike the card, so nothing below has to handle its absence.
 */
function RunningSession({
  session,
  now,
  productId,
}: Pick<TableCardProps, 'now' | 'productId'> & { session: TableSession }) {
  const api = useApi()
  const money = useMoney()
  const { beforeTax } = useTaxWords()
  const { id, session_number: number, min_minutes: least } = session
  // Derived afresh on each render and not kept in state, so the duration, the estimate and the
  // question before stopping all rest on the same minutes.
  const minutes = sessionElapsedMinutes(session.started_at, now)
  const since = formatTime(session.started_at)
  // Worked out from the session's own terms, which may differ from the current defaults, and with
  // the currency's number of decimals.
  const estimate = money.format(sessionAmount(session, minutes, money.decimals))

  const stop = useAction({
    // `productId` may be null; the session is then closed without a line on the order, and the
    // question below says so.
    call: (sessionId: string, key) => tableSessionsService.stop(api, sessionId, productId, key),
    confirm: () => {
      const duration = sessionDurationText(minutes)
      // The minimum applies when the billable minutes exceed the elapsed ones. If 12 minutes are
      // billed as 30, the question names the minimum, which explains why the estimate is higher
      // than the time suggests. Once the session has outlasted it, the minimum goes unmentioned.
      const isShort = billableMinutes(minutes, least) > minutes
      const charged = isShort
        ? `المدة ${duration} (الحد الأدنى ${least} د) — المبلغ التقريبي ${estimate} يُضاف بنداً على طلب الطاولة.`
        : `المدة ${duration} — المبلغ التقريبي ${estimate} يُضاف بنداً على طلب الطاولة.`
      // For a shop that has not chosen a session product. The cashier learns before confirming
      // that the time will not be put on the order.
      const free = isShort
        ? `المدة ${duration} (الحد الأدنى ${least} د) — المبلغ التقريبي ${estimate} — لا صنف بند جلسة في الإعدادات: ستُغلق الجلسة بلا بند.`
        : `المدة ${duration} — المبلغ التقريبي ${estimate} — لا صنف بند جلسة في الإعدادات: ستُغلق الجلسة بلا بند.`
      return {
        title: `إيقاف الجلسة ${number}`,
        body: productId ? charged : free,
        confirmLabel: 'إيقاف وإضافة للطلب',
      }
    },
    // These figures are the server's and can differ from the estimate, as time went on while the
    // question was open. The order is mentioned only if the answer names one.
    success: ({ billable_minutes: billed, amount, order_id }) =>
      order_id
        ? `أُوقفت الجلسة — ${billed} د بمبلغ ${money.format(amount)} على طلب الطاولة`
        : `أُوقفت الجلسة — ${billed} د بمبلغ ${money.format(amount)}`,
    refresh: sessionQueries,
  })
  // Ends the session without billing it, which cannot be read off the button alone, so the
  // question says it and is marked as dangerous.
  const cancel = useAction({
    call: (sessionId: string, key) => tableSessionsService.cancel(api, sessionId, key),
    confirm: () => ({
      title: 'إلغاء الجلسة',
      body: 'إلغاء بلا فوترة؟',
      confirmLabel: 'إلغاء الجلسة',
      cancelLabel: 'رجوع',
      danger: true,
    }),
    refresh: sessionQueries,
  })
  // Either request blocks both buttons, so a session cannot be stopped and cancelled at once from
  // this card. Each button still shows only its own loading state.
  const busy = stop.busy || cancel.busy
  return (
    <>
      <span className="flex flex-wrap items-baseline justify-between gap-x-2">
        <b className="text-lg text-primary-ink">{sessionDurationText(minutes)}</b>
        <b className="num">{estimate}</b>
      </span>
      <span className="flex flex-wrap gap-x-1 text-2xs text-secondary">
        <span className="num">{number}</span>
        <span>{withEnglish(`· منذ ${since}`, `· since ${since}`)}</span>
        <span>{`· ${money.number(session.rate_per_hour)}/س`}</span>
        {session.per_head && <span className="num">× {session.guests}</span>}
        {beforeTax && <span>· {beforeTax}</span>}
      </span>
      <span className="mt-auto flex gap-2">
        <Button
          size="sm"
          variant="primary"
          icon="pause"
          className="flex-1"
          loading={stop.busy}
          disabled={busy}
          onClick={() => void stop.run(id)}
        >
          إيقاف
        </Button>
        <Button size="sm" loading={cancel.busy} disabled={busy} onClick={() => void cancel.run(id)}>
          إلغاء
        </Button>
      </span>
    </>
  )
}
