/*
 * Closes a cashier's shift: shows the expected cash, takes the counted amount and a note, and
 * sends both off. The submit handler compares the count with the expected cash and either closes
 * at once, asks for confirmation of a shortage, or refuses until a note explains it. The
 * confirmation replaces the form rather than lying over it, while the typed values live on in the
 * outer component. Cashiers closing their own shift can also check out from work, which happens
 * only once the shift is closed.
 */
import { useState } from 'react'
import { useAppStore, useMoney, useOnline } from '#src/core/app-store.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { cashDifference, type Shift, shiftDifferenceClass } from '#src/domain/shifts/shift.ts'
import { closeShift } from '#src/domain/shifts/shift-actions.ts'
import { shiftReports } from '#src/domain/shifts/use-shifts.ts'
import { attendanceReports, checkOut, useMyTodayAttendance } from '#src/domain/workforce/attendance.ts'
import { Button } from '#src/ui/button.tsx'
import { TextAreaField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { LoadingBlock } from '#src/ui/states.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { DialogTitle } from './dialog-title.tsx'
import { Divider, DotStatRow } from './figure-lines.tsx'
import { CashLines } from './shift-sums.tsx'
import { useShiftFigures } from './use-shift-figures.ts'

export type CloseShiftDialogProps = {
  shift: Shift
  onClose: () => void
  /** With the closed shift, where its figures could be read, and the cash that was counted. */
  onClosed: (shift: Shift | null, counted: number | null) => void
}

export function CloseShiftDialog({ shift, onClose, onClosed }: CloseShiftDialogProps) {
  const api = useApi()
  const money = useMoney()
  const online = useOnline()
  const figures = useShiftFigures(shift)
  const expected = figures?.expected_cash ?? 0
  // Set while the shortage is being confirmed. It keeps the count as it was at submission, and
  // that same number is sent on confirmation.
  const [shortage, setShortage] = useState<{ counted: number; difference: number } | null>(null)
  // The count may be left blank, but what is typed must be a number of zero or more. Text that
  // does not parse becomes -1 and is refused along with negative amounts, while "0" passes, since
  // an empty drawer is a valid count.
  const form = useForm({ counted: '', notes: '', checkOut: false }, ({ counted }) => ({
    counted: counted.trim() !== '' && !((parseNumber(counted) ?? -1) >= 0) && 'أدخل مبلغ صحيح',
  }))
  const { values } = form

  const isOwn = useAppStore((state) => state.session?.user.id === shift.user_id)
  // Checking out concerns the signed-in user, so it is offered only on that user's own shift, not
  // when somebody else's is being closed. The conditions are repeated after the query because
  // attendance data from earlier may still be held when the connection drops.
  const atWork = useMyTodayAttendance(online && isOwn).data?.is_checked_in === true && online && isOwn
  const leaving = useAction({
    call: () => checkOut(api),
    failure: 'تعذّر تسجيل الانصراف',
    refresh: attendanceReports,
  })
  // A null count closes the shift without a counted amount, and a note of nothing but spaces is
  // sent as null.
  const closing = useAction({
    call: (counted: number | null) =>
      closeShift(api, { shift, closing: counted, notes: values.notes.trim() || null }),
    failure: 'تعذّر إغلاق الوردية',
    refresh: shiftReports,
    onDone: (closed, counted) => {
      // Runs after the closing, so a failed closing does not check anybody out. It is not awaited:
      // the dialog reports the closed shift at once, and a failed check-out shows its own message
      // without touching the closing. Testing atWork again ignores a tick whose checkbox has since
      // disappeared.
      if (values.checkOut && atWork) void leaving.run()
      onClosed(closed, counted)
    },
  })

  const counted = parseNumber(values.counted)
  // Without a count there is nothing to compare, so the difference is 0 rather than the whole
  // expected sum.
  const difference = counted === null ? 0 : cashDifference(counted, expected)
  const isShort = shiftDifferenceClass(difference, money.currency) === 'shortage'
  // Nobody has to explain money that this device may not know of.
  const needsNote = isShort && figures?.isComplete === true

  // Suppose 500 is expected and the figures are complete. A count of 510, or none, closes at once.
  // A count of 480, if classed as a shortage, is refused while the note is blank, and with a note
  // leads to the confirmation. With incomplete figures the confirmation still comes, but no note
  // is demanded.
  function check(): void {
    if (counted === null || !isShort) void closing.run(counted)
    else if (values.notes.trim() !== '' || !needsNote) setShortage({ counted, difference })
    else form.refuse({ notes: 'يوجد عجز — يجب كتابة ملاحظة توضح سبب العجز' })
  }

  // This return has to stay below the hooks above. As the form state belongs to this component,
  // going back shows the count and note as they were typed. If the closing fails, the confirmation
  // stays open for another try.
  if (shortage) {
    return (
      <ShortageDialog
        expected={expected}
        {...shortage}
        busy={closing.busy}
        onBack={() => setShortage(null)}
        onConfirm={() => void closing.run(shortage.counted)}
      />
    )
  }
  return (
    <FormDialog
      size="sm"
      title={<DialogTitle icon="pause">إغلاق الوردية</DialogTitle>}
      form={form}
      busy={closing.busy}
      disabled={!figures}
      onClose={onClose}
      onSubmit={check}
      submitLabel="إغلاق الوردية"
    >
      {figures ? (
        <>
          {!online && (
            <NoticeBox icon="wifiOff">
              وضع العمل بلا إنترنت — الأرقام أدناه تشمل مبيعاتك ومصروفاتك المحلية، وسيُحفظ إغلاق الوردية محلياً
              ويُرحَّل تلقائياً فور عودة الاتصال.
            </NoticeBox>
          )}
          <div className="rounded-xl border border-border bg-surface-variant/50 px-3.5 py-2">
            <CashLines shift={shift} figures={figures} />
            <Divider />
            <DotStatRow bold label="المتوقع نقداً" value={money.format(expected)} />
          </div>
          <AmountField
            autoFocus
            label="الرصيد الفعلي بالصندوق"
            placeholder="0.00"
            {...form.field('counted')}
          />
          <TextAreaField
            rows={2}
            label={needsNote ? 'ملاحظات — سبب العجز *' : 'ملاحظات (اختياري)'}
            {...form.field('notes')}
          />
          {atWork && (
            <label className="flex min-h-10 cursor-pointer items-center gap-2.5 text-sm">
              <input
                type="checkbox"
                className="size-4 accent-primary"
                checked={values.checkOut}
                onChange={(event) => form.set({ checkOut: event.target.checked })}
              />
              تسجيل انصراف نهاية الدوام أيضاً مع إغلاق الوردية
            </label>
          )}
        </>
      ) : (
        <LoadingBlock />
      )}
    </FormDialog>
  )
}

type ShortageDialogProps = {
  expected: number
  counted: number
  difference: number
  busy: boolean
  onBack: () => void
  onConfirm: () => void
}

/**
 * Dismissing this modal leads back to the form, not out of the closing altogether. While the
 * closing runs, the back button is disabled and the confirm button shows it as loading.
 */
function ShortageDialog({ expected, counted, difference, busy, onBack, onConfirm }: ShortageDialogProps) {
  const money = useMoney()
  return (
    <Modal
      open
      size="sm"
      busy={busy}
      onClose={onBack}
      title={
        <DialogTitle danger icon="warning">
          تحذير — عجز في الصندوق
        </DialogTitle>
      }
      footer={
        <>
          <Button disabled={busy} onClick={onBack}>
            إلغاء
          </Button>
          <Button variant="danger" loading={busy} onClick={onConfirm}>
            إغلاق بالعجز
          </Button>
        </>
      }
    >
      <div className="rounded-xl border border-danger/30 bg-danger-light px-3.5 py-2">
        <DotStatRow bold label="المتوقع" value={money.format(expected)} />
        <DotStatRow bold label="الفعلي" value={money.format(counted)} tone="warning" />
        <Divider />
        <DotStatRow bold label="العجز" value={money.format(difference)} tone="danger" />
      </div>
      <p className="mt-3 text-sm">سيتم إرسال إشعار بالعجز للإدارة.</p>
      <p className="text-sm">هل تريد المتابعة؟</p>
    </Modal>
  )
}
