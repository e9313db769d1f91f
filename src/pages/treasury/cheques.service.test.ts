/*
 * Runs the cheque service against a freshly made store and checks what the steps do to the ledger.
 * Each test posts an old debt as a journal entry, then receives or issues cheques against it and
 * reads back the party's open items or balance, the accounts concerned and the faults in the books
 * as a whole. One cheque goes through deposit and clearing, one meets conflicting steps sent at
 * once, and of two to a supplier one is cleared and the other cancelled.
 */
import { expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { todayIso } from '#src/core/dates.ts'
import { newId } from '#src/core/new-id.ts'
import { paymentsService } from '#src/domain/accounting/payments.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore } from '#tests/harness/store.ts'
import { type ChequeInput, chequesService } from './cheques.ts'

/**
 * Read once, so the dates on the cheques and the day the balances are asked for are the same.
 */
const today = todayIso()

/**
 * The spaces around the number let the first test see it trimmed: it expects `000417` back.
 * `other` is spread last and so overrides the defaults.
 */
const written = (partyId: string, other: Partial<ChequeInput> = {}): ChequeInput => ({
  partyId,
  chequeNumber: ' 000417 ',
  amount: 120,
  bankAccountCode: null,
  bankName: 'الراجحي',
  chequeDate: today,
  receivedDate: today,
  notes: null,
  ...other,
})

/** Somebody who owes, or is owed, an amount that falls due on a day of its own. */
async function partyWithDebt(owner: ApiClient, table: 'customers' | 'suppliers', amount: number) {
  const [party] = (await owner.insert(table, { name: 'منى' })) as { id: string }[]
  const isCustomer = table === 'customers'
  // Only the line on 1103 or 2101 names the party, which ties the debt to him; the line opposite
  // has just an account and an amount.
  const debt = {
    account_code: isCustomer ? '1103' : '2101',
    party_type: isCustomer ? ('customer' as const) : ('supplier' as const),
    party_id: party?.id as string,
  }
  // A customer's debt is a debit on 1103, a supplier's a credit on 2101. Both lines carry the same
  // amount, so the entry balances, and its date is what the open items later show as `entry_date`.
  await owner.rpc('post_journal_entry', {
    p_entry: { description: 'دين قديم', posting_date: '2026-03-01' },
    p_lines: isCustomer
      ? [
          { ...debt, debit: amount },
          { account_code: '4102', credit: amount },
        ]
      : [
          { account_code: '5201', debit: amount },
          { ...debt, credit: amount },
        ],
  })
  return party?.id as string
}

/**
 * The answers keep the order of `codes`, so a test can compare them place by place.
 */
const balances = async (owner: ApiClient, codes: readonly string[]) =>
  Promise.all(
    codes.map((code) =>
      owner.rpc('account_balance_as_of', { p_account_code: code, p_as_of: today, p_inclusive: true }),
    ),
  )

it('a received cheque pays the debt at once and the bank only when it is collected', async () => {
  const { owner, id } = await newStore()
  const customer = await partyWithDebt(owner, 'customers', 200)
  const debts = async () =>
    (await paymentsService.openItems(owner, '1103', customer)).map(({ residual, entry_date }) => [
      residual,
      entry_date,
    ])
  const chequeId = newId()
  const cheque = await chequesService.receive(owner, written(customer), chequeId)
  expect(cheque).toMatchObject({
    id: chequeId,
    cheque_number: '000417',
    party_name: 'منى',
    status: 'pending',
  })
  // The answer was lost; the person has typed something else and pressed again.
  expect(await chequesService.receive(owner, written(customer, { amount: 99 }), chequeId)).toEqual(cheque)
  // 200 owed less the cheque of 120 leaves 80. Had the repeat posted its 99 as well, the debt
  // would be more than covered.
  expect(await debts()).toEqual([[80, '2026-03-01']])

  await expect(chequesService.deposit(owner, chequeId, '1101')).rejects.toMatchObject({
    code: 'no_bank_account',
  })
  // The refused deposit has left the cheque pending, and a pending one cannot be collected yet.
  await expect(chequesService.clear(owner, chequeId)).rejects.toMatchObject({ code: 'cheque_state' })
  const deposited = await chequesService.deposit(owner, chequeId, '1102', today)
  expect(deposited).toMatchObject({
    status: 'deposited',
    bank_account_code: '1102',
    deposit_entry_id: expect.any(String),
  })
  // After the deposit the 120 still stands on 1106. Only clearing moves it to the bank account
  // 1102.
  expect(await balances(owner, ['1102', '1106'])).toEqual([0, 120])
  expect(await chequesService.clear(owner, chequeId)).toMatchObject({ status: 'cleared', status_date: today })
  expect(await balances(owner, ['1102', '1106'])).toEqual([120, 0])
  await expect(chequesService.bounce(owner, chequeId)).rejects.toThrow('دفعه البنك من قبل')
  expect(await debts()).toEqual([[80, '2026-03-01']])
  expect(await faultsInBooks(id)).toEqual([])
})

it('two people who press at once post once, and the second reads what has happened', async () => {
  const store = await newStore()
  const { owner } = store
  const customer = await partyWithDebt(owner, 'customers', 120)
  const other = await store.as('accountant', { cheques: true })
  const { id } = await chequesService.receive(owner, written(customer))
  // All three are sent before any is answered, so their order is open. `allSettled` keeps the
  // refusals as results instead of ending the test at the first one.
  const bounced = await Promise.allSettled([
    chequesService.bounce(owner, id, 'لا رصيد'),
    chequesService.bounce(other, id),
    chequesService.deposit(other, id, '1102'),
  ])
  const refused = bounced.filter((result) => result.status === 'rejected')
  // A deposit may come in between, and the cheque bounces after it.
  expect([1, 2]).toContain(refused.length)
  for (const { reason } of refused) expect(reason).toMatchObject({ status: 409, code: 'cheque_state' })
  // Whatever the order, one bounce is posted, and the whole 120 is open again under the date of
  // the old debt.
  expect(await owner.count('journal_entries', { source_type: 'eq.cheque_bounced' })).toBe(1)
  expect(await paymentsService.openItems(owner, '1103')).toMatchObject([
    { residual: 120, entry_date: '2026-03-01' },
  ])
  expect(await balances(owner, ['1106'])).toEqual([0])
  expect(await faultsInBooks(store.id)).toEqual([])
})

it('a cheque to a supplier lowers what he is owed until it is cancelled', async () => {
  const { owner, id: storeId } = await newStore()
  const supplier = await partyWithDebt(owner, 'suppliers', 500)
  const input = written(supplier, { bankAccountCode: '1102', amount: 300 })
  // The service itself refuses a blank account before it sends anything, so no third cheque enters
  // the figures below.
  await expect(chequesService.issue(owner, { ...input, bankAccountCode: ' ' })).rejects.toMatchObject({
    code: 'validation',
  })
  // Without an id the same input makes two cheques. Together they come to 600 against 500 owed,
  // hence the balance of -100 below.
  const [first, second] = [await chequesService.issue(owner, input), await chequesService.issue(owner, input)]
  // More than was owed: the rest is an advance, and no item of the list.
  expect(await paymentsService.openItems(owner, '2101')).toEqual([])
  expect(await owner.select('suppliers', { select: 'balance' })).toEqual([{ balance: -100 }])
  await chequesService.clear(owner, first.id)
  await chequesService.cancel(owner, second.id)
  // Cancelling gives the second 300 back to the debt: -100 + 300 = 200. Clearing the first changes
  // nothing for the supplier.
  expect(await owner.select('suppliers', { select: 'balance' })).toEqual([{ balance: 200 }])
  expect(await balances(owner, ['1102', '2104'])).toEqual([-300, 0])
  expect(await faultsInBooks(storeId)).toEqual([])
})
