import { useAppStore } from '#src/core/app-store.ts'
import { toast } from '#src/ui/toast.tsx'
import { isShiftOpen, type Shift } from './shift.ts'

/** For a till whose shift somebody closed on another device: it stops selling into it. */
export function leaveClosedShift(shiftId: string, { isTold = false } = {}): void {
  const { shift, setShift } = useAppStore.getState()
  if (shift?.id !== shiftId) return
  setShift(null)
  if (!isTold) toast.warning('أُغلقت ورديتك من جهاز آخر — افتح وردية جديدة قبل متابعة البيع')
}

/** Looks for the till's own shift among those that the server has just shown. */
export function noticeClosedShift(shifts: readonly Shift[]): void {
  for (const shift of shifts) if (!isShiftOpen(shift)) leaveClosedShift(shift.id)
}
