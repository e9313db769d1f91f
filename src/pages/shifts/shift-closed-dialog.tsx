/*
 * Shows what closing a shift came to: its times, its duration and its cash, with a warning when
 * the count just typed is not the one that stands. The typed count is compared with the closing
 * balance stored in the shift, and the one that holds goes to `ShiftSums`. That component works
 * out the difference and asks back through `verdict` for its wording and tone.
 */
import { useMoney } from '#src/core/app-store.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { type Shift, shiftDuration } from '#src/domain/shifts/shift.ts'
import { Button } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { DialogTitle } from './dialog-title.tsx'
import { Divider, LabelValueLine, Ltr } from './figure-lines.tsx'
import { ShiftSums } from './shift-sums.tsx'

export type ShiftClosedDialogProps = {
  shift: Shift
  /** Null when nobody counted. */
  counted: number | null
  onClose: () => void
}

/** What the closing came to. */
export function ShiftClosedDialog({ shift, counted: typed, onClose }: ShiftClosedDialogProps) {
  const money = useMoney()
  // Somebody has closed it before, and their count stands.
  const first = shift.closing_balance
  // The tolerance keeps floating-point noise from counting as another count. With 150 typed and
  // 150 stored this is false; with 120 stored it is true, and the warning names both amounts. A
  // stored null also differs from any typed number: that shift was closed without a count.
  const isOther = typed !== null && (first === null || Math.abs(first - typed) > 0.0001)
  // In the case of 120 stored and 150 typed, 120 goes on to the sums. A null here makes
  // `ShiftSums` leave out the counted and difference rows.
  const counted = isOther ? first : typed
  return (
    <Modal
      open
      size="sm"
      onClose={onClose}
      title={<DialogTitle icon="check_circle">تم إغلاق الوردية</DialogTitle>}
      footer={
        <Button variant="primary" onClick={onClose}>
          حسناً
        </Button>
      }
    >
      {isOther && (
        <Notice kind="warning" className="mb-3">
          {first === null
            ? `هذه الوردية مغلقة من قبل بلا عدّ — لم يُحتسب العدد ${money.format(typed)}`
            : `هذه الوردية مغلقة من قبل بالعدد ${money.format(first)} — لم يُحتسب العدد ${money.format(typed)}`}
        </Notice>
      )}
      <LabelValueLine
        label={withEnglish('فتح', 'Opened')}
        value={<Ltr>{formatDateTime(shift.opened_at)}</Ltr>}
      />
      <LabelValueLine
        label={withEnglish('إغلاق', 'Closed')}
        value={shift.closed_at ? <Ltr>{formatDateTime(shift.closed_at)}</Ltr> : '-'}
      />
      <LabelValueLine label="المدة" value={shiftDuration(shift.opened_at, shift.closed_at)} />
      <Divider />
      <ShiftSums
        shift={shift}
        counted={counted}
        verdict={(difference) => ({
          label: difference > 0 ? 'فائض' : difference < 0 ? 'عجز' : 'الفرق',
          tone: difference >= 0 ? 'success' : 'danger',
        })}
      />
    </Modal>
  )
}
