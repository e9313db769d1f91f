/*
 * Asks for the cash in the drawer and opens a shift with it. The form keeps the amount as text and
 * checks it; on submit the text is parsed and handed to the action, which calls `openShift`,
 * refreshes the shift reports and closes the dialog when done.
 */
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { openShift } from '#src/domain/shifts/shift-actions.ts'
import { shiftReports } from '#src/domain/shifts/use-shifts.ts'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { DialogTitle } from './dialog-title.tsx'

export function OpenShiftDialog({ onClose }: { onClose: () => void }) {
  const api = useApi()
  // An empty field passes the check, and the submit falls back to 0. Where `parseNumber` gives
  // null, the -1 makes the text fail the same `>= 0` test as a negative amount; "0" passes.
  const form = useForm({ opening: '' }, ({ opening }) => ({
    opening: opening.trim() !== '' && !((parseNumber(opening) ?? -1) >= 0) && 'أدخل مبلغ صحيح',
  }))
  const opening = useAction({
    call: (amount: number) => openShift(api, amount),
    // One that was opened without a connection has said so already.
    success: (shift) => (shift.posted === null ? null : 'تم فتح الوردية بنجاح'),
    failure: 'تعذّر فتح الوردية',
    refresh: shiftReports,
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title={<DialogTitle icon="play">فتح وردية جديدة</DialogTitle>}
      form={form}
      busy={opening.busy}
      onClose={onClose}
      onSubmit={() => opening.run(parseNumber(form.values.opening) ?? 0)}
      submitLabel="فتح الوردية"
    >
      <NoticeBox>أدخل المبلغ الموجود في الصندوق عند بداية الوردية</NoticeBox>
      <AmountField autoFocus label="الرصيد الافتتاحي" placeholder="0.00" {...form.field('opening')} />
    </FormDialog>
  )
}
