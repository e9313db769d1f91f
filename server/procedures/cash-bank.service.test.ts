/*
 * Follows money through the cash bank service: a sale fills the cash box, a transfer carries part
 * of it to a new bank account, and the balances, day book and transfer list must agree on the
 * result. Each step builds on the sums left by the one before.
 */
import { expect, it } from 'vitest'
import { cashBankService } from '#src/domain/accounting/cash-bank.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

it('money goes from the cash box to a new bank account, and both books say so day by day', async () => {
  const store = await newStore()
  const { id, owner } = store
  await sell(owner, saleOf([{ product: await newProduct(store), quantity: 10 }]))
  // Opened at the same moment, the two take turns at a lock. Either may get 1110, hence the
  // sorting below.
  const opened = await Promise.all([
    cashBankService.create(owner, { name: 'مصرف', subtype: 'bank', iban: ' SA03 ' }, 'first'),
    cashBankService.create(owner, { name: 'خزنة', subtype: 'cash' }),
  ])
  expect(opened.map(({ code }) => code).sort()).toEqual(['1110', '1111'])
  const bank = opened[0].code
  // Rounded to 15.01 when booked, which leaves 115 − 15.01 = 99.99 in the box.
  const transfer = { fromCode: '1101', toCode: bank, amount: 15.005 }
  const { entryNumber } = await cashBankService.transfer(owner, transfer, 'key')
  // Repeating the key returns the first entry, and the balances below show that the money moved
  // once.
  expect(await cashBankService.transfer(owner, transfer, 'key')).toEqual({ entryNumber })

  const accounts = new Map((await cashBankService.accounts(owner)).map((account) => [account.code, account]))
  expect(accounts.get('1101')).toMatchObject({ balance: 99.99, today_in: 115, today_out: 15.01 })
  expect(accounts.get(bank)).toMatchObject({ balance: 15.01, bank_iban: 'SA03', account_subtype: 'bank' })
  // Only days with movement give a row, so the wide range still yields today first.
  const [day] = await cashBankService.dailyCashBook(owner, '1101', '2000-01-01', '2999-01-01')
  expect(day).toMatchObject({ opening: 0, receipts: 115, payments: 15.01, closing: 99.99 })
  expect(await cashBankService.recentTransfers(owner)).toMatchObject([
    { entry_number: entryNumber, from_code: '1101', to_code: bank, amount: 15.01 },
  ])
  await expect(cashBankService.transfer(owner, { ...transfer, toCode: '1103' })).rejects.toMatchObject({
    status: 400,
  })
  expect(await faultsInBooks(id)).toEqual([])

  // Who looks after cash and banks reads their ledgers, and no others.
  const treasurer = await store.as('accountant', { cash_bank: true })
  const ledger = (p_account_code: string) => treasurer.rpc('general_ledger_by_code', { p_account_code })
  expect(await ledger(bank)).toMatchObject({ closing: 15.01, total_count: 1 })
  await expect(ledger('4101')).rejects.toMatchObject({ status: 403 })
})
