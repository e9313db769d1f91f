import { useMoney } from '#src/core/app-store.ts'
import { formatDateTime } from '#src/core/dates.ts'
import {
  cashDifference,
  expectedCash,
  isShiftOpen,
  type Shift,
  shiftDifferenceClass,
  shiftDuration,
} from '#src/domain/shifts/shift.ts'
import { Button } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { DialogTitle } from './dialog-title.tsx'
import { Divider, DotStatRow, LabelValueLine, Ltr } from './figure-lines.tsx'
import { ShiftSums } from './shift-closed-dialog.tsx'
import { shiftStatuses } from './shift-statuses.ts'
import { useShiftFigures } from './use-shift-figures.ts'

export type ShiftDetailDialogProps = {
  shift: Shift
  onClose: () => void
  onRequestClose: () => void
}

export function ShiftDetailDialog({ shift, onClose, onRequestClose }: ShiftDetailDialogProps) {
  const money = useMoney()
  const figures = useShiftFigures(shift)
  const isOpen = isShiftOpen(shift)
  const expected = figures?.expected_cash ?? expectedCash(shift)
  const { closing_balance: counted, closed_at: closedAt } = shift
  const difference = counted === null ? 0 : cashDifference(counted, expected)
  return (
    <Modal
      open
      size="sm"
      onClose={onClose}
      title={
        <DialogTitle icon={isOpen ? 'clock' : 'history'}>
          {isOpen ? 'وردية مفتوحة' : 'تفاصيل الوردية'}
          <Badge {...shiftStatuses.badge(shift.status)} />
        </DialogTitle>
      }
      footer={
        <>
          {isOpen && (
            <Button variant="primary" onClick={onRequestClose}>
              إغلاق الوردية
            </Button>
          )}
          <Button onClick={onClose}>إغلاق</Button>
        </>
      }
    >
      <LabelValueLine label="المستخدم" value={<Name>{shift.user_name ?? '-'}</Name>} />
      <LabelValueLine label="الفتح" value={<Ltr>{formatDateTime(shift.opened_at)}</Ltr>} />
      <LabelValueLine
        label="الإغلاق"
        value={closedAt ? <Ltr>{formatDateTime(closedAt)}</Ltr> : 'لم تُغلق بعد'}
      />
      <LabelValueLine label="المدة" value={shiftDuration(shift.opened_at, closedAt)} />
      {shift.notes && (
        <LabelValueLine label="ملاحظات" value={<Name className="whitespace-pre-line">{shift.notes}</Name>} />
      )}
      <Divider />
      <ShiftSums shift={{ ...shift, ...figures }} />
      <Divider />
      <DotStatRow bold label="المتوقع" value={money.format(expected)} />
      {counted !== null && (
        <>
          <DotStatRow bold label="الفعلي" value={money.format(counted)} />
          <DotStatRow
            bold
            label="الفرق"
            value={money.format(difference)}
            tone={shiftDifferenceClass(difference, money.currency) === 'shortage' ? 'danger' : 'success'}
          />
        </>
      )}
    </Modal>
  )
}
