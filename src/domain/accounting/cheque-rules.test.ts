import { expect, it } from 'vitest'
import { type ChequeDirection, type ChequeStatus, chequeOverdueDays, chequeSummary } from './cheque-rules.ts'

const cheque = (direction: ChequeDirection, status: ChequeStatus, cheque_date: string, amount: number) => ({
  direction,
  status,
  cheque_date,
  amount,
})

it('counts what is still open, and as late only what the bank has not paid', () => {
  const today = '2026-03-01'
  const cheques = [
    cheque('in', 'pending', '2026-02-27', 10),
    cheque('in', 'deposited', '2026-03-01', 200),
    cheque('in', 'cleared', '2026-01-01', 3000),
    cheque('in', 'bounced', '2026-01-01', 3000),
    cheque('out', 'pending', '2025-12-31T00:00:00', 40_000),
    cheque('out', 'cancelled', '2026-01-01', 3000),
  ]
  expect(cheques.map((one) => chequeOverdueDays(one, today))).toEqual([2, 0, 0, 0, 60, 0])
  expect(chequeSummary(cheques, today)).toEqual({
    pendingInCount: 1,
    pendingInAmount: 10,
    depositedCount: 1,
    depositedAmount: 200,
    dueTodayCount: 1,
    overdueCount: 2,
    pendingOutCount: 1,
    pendingOutAmount: 40_000,
  })
})
