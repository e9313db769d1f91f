/*
 * Takes payments from customers and to suppliers, moves them between debts and compares what stays
 * open after each step. Every test has its own store, puts old debts straight into the journal,
 * and ends by asking whether the books still hold together.
 */
import { expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { newId } from '#src/core/new-id.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore } from '#tests/harness/store.ts'
import { type PartyPaymentInput, paymentsService } from './payments.ts'

/**
 * The other values are spread last, so they win over these defaults.
 */
const pay = (partyId: string, amount: number, other: Partial<PartyPaymentInput> = {}): PartyPaymentInput => ({
  partyId,
  amount,
  method: 'cash',
  notes: null,
  date: '2026-05-05',
  isAdvance: false,
  ...other,
})

async function customerOwing(owner: ApiClient, ...amounts: number[]): Promise<string> {
  const [customer] = (await owner.insert('customers', { name: 'سعد' })) as { id: string }[]
  const party = { account_code: '1103', party_type: 'customer' as const, party_id: customer?.id }
  // One debt a month in the order given, so the first amount is the oldest. The month is built
  // with a single leading zero, which holds for up to nine amounts.
  for (const [index, amount] of amounts.entries()) {
    await owner.rpc('post_journal_entry', {
      p_entry: { description: 'فاتورة قديمة', posting_date: `2026-0${index + 1}-01` },
      p_lines: [
        { ...party, debit: amount },
        { account_code: '4102', credit: amount },
      ],
    })
  }
  return customer?.id as string
}

it('moves a payment from the oldest debt to the chosen one, and back', async () => {
  const { owner, id } = await newStore()
  const customer = await customerOwing(owner, 100, 60)
  const open = async () => (await paymentsService.openItems(owner, '1103')).map(({ residual }) => residual)
  // Both are read before anything is paid: a settled invoice drops out of the open items, and its
  // entry could no longer be found there.
  const [oldest, newest] = await paymentsService.openItems(owner, '1103')
  const paymentId = newId()
  const paid = await paymentsService.recordCustomerPayment(
    owner,
    pay(customer, 70, { isAdvance: true }),
    paymentId,
  )
  // The 70 goes to the oldest debt first: 100 - 70 leaves 30, and the 60 is untouched.
  expect(await open()).toEqual([30, 60])
  // Sent again with another amount: what is on record is answered, and nothing is added.
  expect(await paymentsService.recordCustomerPayment(owner, pay(customer, 90), paymentId)).toEqual(paid)

  const allocation = {
    invoiceEntryId: newest?.entry_id ?? '',
    accountCode: '1103',
    amount: 70,
    paymentEntryId: paid.entryId ?? '',
    partyId: customer,
    partyType: 'customer',
    mayExceed: true,
  } as const
  await expect(paymentsService.allocate(owner, { ...allocation, mayExceed: false })).rejects.toMatchObject({
    code: 'more_than_due',
  })
  // The refused move must not have loosened the payment from the oldest debt on its way.
  expect(await open()).toEqual([30, 60])
  // Pressed twice, it settles the same 60 and takes no more.
  for (const _press of [1, 2]) expect(await paymentsService.allocate(owner, allocation)).toBe(60)
  // The ten that are too much are held for the customer: an advance is not owed.
  expect(await open()).toEqual([100])
  // 160 owed less 70 paid: the balance counts the ten held, while the open items show the full
  // 100.
  expect(await owner.select('customers', { select: 'balance' })).toEqual([{ balance: 90 }])

  // What somebody else has paid meanwhile takes nothing more, and the payment stays settled as it was.
  const late = await paymentsService.recordCustomerPayment(owner, pay(customer, 40))
  // The 40 had already gone to the oldest debt, 100 - 40 = 60. The newest is fully paid, so even
  // mayExceed doesn't let the payment move there.
  await expect(
    paymentsService.allocate(owner, { ...allocation, amount: 40, paymentEntryId: late.entryId ?? '' }),
  ).rejects.toMatchObject({ code: 'more_than_due' })
  expect(await open()).toEqual([60])

  // The answer is the amount set free, so a second call finds 0.
  expect(await paymentsService.deallocate(owner, paid.entryId ?? '')).toBe(60)
  expect(await paymentsService.deallocate(owner, paid.entryId ?? '')).toBe(0)
  // A part to each of them.
  await paymentsService.allocate(owner, { ...allocation, amount: 30 })
  // Both debts stand at 60 again before these two calls. The second part adds to the first instead
  // of replacing it: 60 - 40 and 60 - 30 remain.
  await paymentsService.allocate(owner, { ...allocation, amount: 40, invoiceEntryId: oldest?.entry_id ?? '' })
  expect(await open()).toEqual([20, 30])
  // An invoice is no payment.
  await expect(paymentsService.deallocate(owner, newest?.entry_id ?? '')).rejects.toMatchObject({
    status: 404,
  })
  expect(await faultsInBooks(id)).toEqual([])
})

it('takes what the open invoices come to, also beside money that is held for something else', async () => {
  const { owner, id } = await newStore()
  const customer = await customerOwing(owner, 115)
  const [ticket] = (await owner.insert('repair_orders', {
    ticket_number: 'R1',
    device: 'هاتف',
    customer_id: customer,
  })) as { id: string }[]
  const deposit = { type: 'deposit' as const, document: { kind: 'repair', id: String(ticket?.id) } }
  await owner.rpc('post_customer_payment', {
    p_payment: { id: newId(), customer_id: customer, amount: 50, ...deposit },
  })
  const status = async () => owner.rpc('customer_credit_status', { p_customer_id: customer })
  // The deposit lowers the balance, 115 - 50 = 65, but settles no invoice, so 115 stays open.
  expect(await status()).toMatchObject([{ balance: 65, open_total: 115 }])
  expect(await paymentsService.heldAdvances(owner, '1103', customer)).toBe(50)
  // The limit is the open total, not the balance: 116 is refused, while 115 passes below although
  // the balance is just 65.
  await expect(paymentsService.recordCustomerPayment(owner, pay(customer, 116))).rejects.toMatchObject({
    code: 'more_than_due',
  })
  await paymentsService.recordCustomerPayment(owner, pay(customer, 115))
  expect(await paymentsService.openItems(owner, '1103')).toEqual([])
  // 65 - 115 = -50, which is the deposit still held for the repair.
  expect(await status()).toMatchObject([{ balance: -50, open_total: 0 }])
  expect(await faultsInBooks(id)).toEqual([])
})

it('takes more than is owed only as an advance, into the drawer that is open now', async () => {
  const { owner, id } = await newStore()
  const customer = await customerOwing(owner, 50)
  const shift = newId()
  await owner.rpc('open_shift', { p_opening: 10, p_shift_id: shift })
  await expect(paymentsService.recordCustomerPayment(owner, pay(customer, 51))).rejects.toThrow(
    'السماح بتجاوز المتبقّي',
  )
  await paymentsService.recordCustomerPayment(owner, pay(customer, 51, { isAdvance: true }))
  // 10 at opening plus 51 paid. The payment bears another day, which the register keeps, but its
  // cash counts in the open shift.
  expect(await owner.rpc('shift_live_stats', { p_shift_id: shift })).toMatchObject({ expected_cash: 61 })
  expect(await owner.select('payments_register')).toMatchObject([{ paid_day: '2026-05-05', amount: 51 }])

  const [supplier] = (await owner.insert('suppliers', { name: 'المورد' })) as { id: string }[]
  const advance = pay(supplier?.id ?? '', 20, { method: 'bank' })
  // Nothing is owed to this supplier, so without the advance mark any amount is too much.
  await expect(paymentsService.recordSupplierPayment(owner, advance)).rejects.toMatchObject({
    code: 'more_than_due',
  })
  await paymentsService.recordSupplierPayment(owner, { ...advance, isAdvance: true })
  // An advance leaves no open item behind.
  expect(await paymentsService.openItems(owner, '2101')).toEqual([])
  expect(await faultsInBooks(id)).toEqual([])
})
