import { useMoney } from '#src/core/app-store.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { cashDifference, expectedCash, type Shift, shiftDuration } from '#src/domain/shifts/shift.ts'
import { Button } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { DialogTitle } from './dialog-title.tsx'
import { Divider, DotStatRow, LabelValueLine, Ltr } from './figure-lines.tsx'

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
  const isOther = typed !== null && (first === null || Math.abs(first - typed) > 0.0001)
  const counted = isOther ? first : typed
  const expected = expectedCash(shift)
  const difference = counted === null ? 0 : cashDifference(counted, expected)
  const verdict = difference > 0 ? 'فائض' : difference < 0 ? 'عجز' : 'الفرق'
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
      <ShiftSums shift={shift} />
      <Divider />
      <DotStatRow bold label="المتوقع" value={money.format(expected)} />
      {counted !== null && (
        <>
          <DotStatRow bold label="الفعلي" value={money.format(counted)} />
          <DotStatRow
            bold
            label={verdict}
            value={money.format(difference)}
            tone={difference >= 0 ? 'success' : 'danger'}
          />
        </>
      )}
    </Modal>
  )
}

type Sums = Pick<Shift, 'opening_balance' | 'total_sales' | 'total_refunds' | 'total_expenses'>

export function ShiftSums({ shift }: { shift: Sums }) {
  const money = useMoney()
  return (
    <>
      <DotStatRow label="الافتتاحي" value={money.format(shift.opening_balance)} tone="info" />
      <DotStatRow label="المبيعات" value={money.format(shift.total_sales)} tone="success" />
      <DotStatRow label="المرتجعات" value={money.format(shift.total_refunds)} tone="danger" />
      <DotStatRow label="المصروفات" value={money.format(shift.total_expenses)} tone="warning" />
    </>
  )
}
