/*
 * Fills a fresh test store with ten movements, namely seven customer payments, one voucher paid
 * out and two received cheques, one of which bounces. The register is then read page by page and
 * summed under several filters, so each expected figure follows from those few amounts.
 */
import { expect, it } from 'vitest'
import { allDatesRange, dayRange } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { newId } from '#src/core/new-id.ts'
import { newStore } from '#tests/harness/store.ts'
import { chequesService } from './cheques.ts'
import { paymentsRegisterService, type RegisterFilter } from './payments-register.ts'

it('pages through every movement once, under the sums of all that match', async () => {
  const { owner } = await newStore()
  const [customer] = (await owner.insert('customers', { name: 'هند (الرياض)' })) as { id: string }[]
  const customerId = customer?.id ?? ''
  // The amounts run from 1 to 7 and add up to 28.
  for (let payment = 1; payment <= 7; payment++) {
    await owner.rpc('post_customer_payment', {
      // Of one moment, as payments of a chosen day are.
      p_payment: { id: newId(), customer_id: customerId, amount: payment, payment_date: '2026-05-05' },
    })
  }
  await owner.rpc('post_voucher', {
    p_voucher: { id: newId(), type: 'payment', amount: 4, account_code: '5201', method: 'bank' },
  })
  const cheque = {
    partyId: customerId,
    chequeNumber: '9',
    amount: 100,
    bankAccountCode: null,
    bankName: null,
    chequeDate: todayIso(),
    receivedDate: todayIso(),
    notes: null,
  }
  await chequesService.receive(owner, cheque)
  const { id } = await chequesService.receive(owner, { ...cheque, amount: 1000 })
  await chequesService.bounce(owner, id)

  const all: RegisterFilter = { date: allDatesRange, kind: 'all', method: '', search: '' }
  const seen = new Set<string>()
  // Ten rows at three a page come as 3, 3, 3 and 1. A row shown on two pages would leave the set
  // short of ten.
  for (let page = 0; page < 4; page++) {
    const { rows, total } = await paymentsRegisterService.page(owner, all, { page, pageSize: 3 })
    expect(total).toBe(10)
    for (const row of rows) seen.add(row.id)
  }
  expect(seen.size).toBe(10)
  // The cheque that bounced is listed, and has brought nothing.
  const totals = (filter: Partial<RegisterFilter>) =>
    paymentsRegisterService.totals(owner, { ...all, ...filter })
  // In: 28 + 100 = 128, without the bounced 1000. Out: the voucher's 4.
  expect(await totals({})).toEqual({ inTotal: 128, outTotal: 4, net: 124 })
  // The voucher names no party, so a search for the customer drops it. The brackets must be
  // searched as plain text.
  expect(await totals({ search: '(الرياض)' })).toEqual({ inTotal: 128, outTotal: 0, net: 128 })
  expect(await totals({ date: dayRange('2026-05-05') })).toMatchObject({ net: 28 })
  expect(await totals({ kind: 'cheque_in', method: 'cheque' })).toMatchObject({ net: 100 })
  expect(await paymentsRegisterService.methods(owner)).toEqual(['bank', 'cash', 'cheque'])
})
