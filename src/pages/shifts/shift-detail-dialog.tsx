/*
 * Shows one shift, open or closed, with its times, notes and sums. Whether it is open decides the
 * icon, the heading and whether the footer offers to close it; that button merely calls
 * `onRequestClose`, and the caller does the rest. `ShiftSums` receives the stored closing balance
 * as the count, so a shift without one shows no difference.
 */
import { useMoney } from '#src/core/app-store.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { isShiftOpen, type Shift, shiftDifferenceClass, shiftDuration } from '#src/domain/shifts/shift.ts'
import { Button } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { DialogTitle } from './dialog-title.tsx'
import { Divider, LabelValueLine, Ltr } from './figure-lines.tsx'
import { shiftStatuses } from './shift-statuses.ts'
import { ShiftSums } from './shift-sums.tsx'

export type ShiftDetailDialogProps = {
  shift: Shift
  onClose: () => void
  /**
   * Asks the caller to begin closing the shift, whereas `onClose` just dismisses this dialog.
   * Swapping the two would still pass the type check.
   */
  onRequestClose: () => void
}

export function ShiftDetailDialog({ shift, onClose, onRequestClose }: ShiftDetailDialogProps) {
  // Its currency goes to `shiftDifferenceClass`, which judges the difference by it. Only a
  // shortage is shown in the danger tone; a surplus and a balanced drawer both count as success.
  const money = useMoney()
  const isOpen = isShiftOpen(shift)
  // Without a closing time the line says that the shift is not closed yet, and `shiftDuration`
  // receives the value as it is.
  const { closed_at: closedAt } = shift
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
      <ShiftSums
        shift={shift}
        counted={shift.closing_balance}
        verdict={(difference) => ({
          label: 'الفرق',
          tone: shiftDifferenceClass(difference, money.currency) === 'shortage' ? 'danger' : 'success',
        })}
      />
    </Modal>
  )
}
