export type ChequeDirection = 'in' | 'out'
export type ChequeStatus = 'pending' | 'deposited' | 'cleared' | 'bounced' | 'cancelled'
export type ChequeMove = 'deposit' | 'clear' | 'bounce' | 'cancel'

interface ChequeState {
  /** `in` came from a customer, `out` was given to a supplier. */
  direction: ChequeDirection
  status: ChequeStatus
}

/** The states in which a cheque may be moved on. */
const moves: Record<ChequeDirection, Partial<Record<ChequeMove, readonly ChequeStatus[]>>> = {
  in: { deposit: ['pending'], clear: ['deposited'], bounce: ['pending', 'deposited'] },
  out: { clear: ['pending'], cancel: ['pending'] },
}

export const mayMoveCheque = ({ direction, status }: ChequeState, move: ChequeMove): boolean =>
  moves[direction][move]?.includes(status) ?? false

export const isIncomingCheque = ({ direction }: Pick<ChequeState, 'direction'>): boolean => direction === 'in'
export const canDepositCheque = (cheque: ChequeState): boolean => mayMoveCheque(cheque, 'deposit')
export const canClearCheque = (cheque: ChequeState): boolean => mayMoveCheque(cheque, 'clear')
export const canBounceCheque = (cheque: ChequeState): boolean => mayMoveCheque(cheque, 'bounce')
export const canCancelCheque = (cheque: ChequeState): boolean => mayMoveCheque(cheque, 'cancel')

/** Something is still to happen to it. */
export const isChequeLive = (cheque: ChequeState): boolean =>
  Object.values(moves[cheque.direction]).some((states) => states.includes(cheque.status))

type DatedCheque = ChequeState & { cheque_date: string }
const dueDay = ({ cheque_date }: DatedCheque) => cheque_date.slice(0, 10)

/** `today` is `YYYY-MM-DD`, here and below. */
export const isChequeOverdue = (cheque: DatedCheque, today: string): boolean =>
  isChequeLive(cheque) && dueDay(cheque) < today

export const isChequeDueToday = (cheque: DatedCheque, today: string): boolean =>
  isChequeLive(cheque) && dueDay(cheque) === today

export const chequeOverdueDays = (cheque: DatedCheque, today: string): number =>
  isChequeOverdue(cheque, today)
    ? Math.round((Date.parse(today) - Date.parse(dueDay(cheque))) / 86_400_000)
    : 0

/** What is still open, of both directions. */
export function chequeSummary(cheques: readonly (DatedCheque & { amount: number })[], today: string) {
  const live = cheques.filter(isChequeLive)
  const those = (direction: ChequeDirection, status: ChequeStatus) =>
    live.filter((cheque) => cheque.direction === direction && cheque.status === status)
  const sum = (some: readonly { amount: number }[]) => some.reduce((total, { amount }) => total + amount, 0)
  const pendingIn = those('in', 'pending')
  const deposited = those('in', 'deposited')
  const pendingOut = those('out', 'pending')
  return {
    pendingInCount: pendingIn.length,
    pendingInAmount: sum(pendingIn),
    depositedCount: deposited.length,
    depositedAmount: sum(deposited),
    dueTodayCount: live.filter((cheque) => isChequeDueToday(cheque, today)).length,
    overdueCount: live.filter((cheque) => isChequeOverdue(cheque, today)).length,
    pendingOutCount: pendingOut.length,
    pendingOutAmount: sum(pendingOut),
  }
}
