/*
 * Runs account, cost centre and tax template upkeep against one store that is set up before the
 * first test and shared by all three. What a test posts stays in the books for the next, so their
 * order matters: the first expects 1101 to stand at 0, and the second credits it with 200.
 * Refusals are checked by their code, status or message.
 */
import { beforeAll, expect, it } from 'vitest'
import { newId } from '#src/core/new-id.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'
import { accountsApi } from './accounts.ts'
import { cashBankService } from './cash-bank.ts'
import { chartAccountsService } from './chart.ts'
import { costCenterAdminService } from './cost-centers.ts'
import { journalEntriesApi } from './journal.ts'
import { taxRatesApi } from './tax-rates.ts'

let store: TestStore

beforeAll(async () => {
  store = await newStore()
})

/**
 * A fresh identifier on each call makes every call an entry of its own.
 */
const entry = (lines: Parameters<typeof journalEntriesApi.createManual>[1]['lines']) =>
  journalEntriesApi.createManual(store.owner, { description: 'حركة', postingDate: null, lines }, newId())

it('makes an account once, and deletes only what nothing hangs on', async () => {
  const api = store.owner
  const id = newId()
  // The spaces around the code are meant: the entry below books to '1110', so the code has to be
  // stored trimmed.
  const input = { code: ' 1110 ', name: 'صندوق الفرع', type: 'asset' as const, parentCode: '1101' }
  const account = await chartAccountsService.create(api, input, id)
  // The same identifier answers with the account already made; a new one with the same code counts
  // as a second account and is refused.
  expect(await chartAccountsService.create(api, input, id)).toEqual(account)
  await expect(chartAccountsService.create(api, input, newId())).rejects.toMatchObject({ code: 'duplicate' })

  await entry([
    { account_code: '1110', debit: 30, credit: 0 },
    { account_code: '3101', debit: 0, credit: 30 },
  ])
  await expect(chartAccountsService.remove(api, account)).rejects.toMatchObject({ code: 'moves' })
  // The cash box has no moves yet, so this refusal rests on its being a system account.
  const cash = await accountsApi.byCode(api, '1101')
  if (!cash) throw new Error('Every store has a cash box')
  await expect(chartAccountsService.remove(api, cash)).rejects.toMatchObject({ code: 'system' })
  // The list must match in length too: the new account under 1101 joins the two that were there.
  // Its debit of 30 counts as today's, though the entry names no day.
  expect(await cashBankService.accounts(api)).toMatchObject([
    { code: '1101', balance: 0, unreconciled_count: 0 },
    { code: '1102' },
    { code: '1110', balance: 30, today_in: 30, today_out: 0, unreconciled_count: 0 },
  ])
  await chartAccountsService.update(api, account.id, { is_active: false })
  expect((await cashBankService.accounts(api)).map(({ code }) => code)).toEqual(['1101', '1102'])
})

it('adds up what cost centres earned and cost', async () => {
  const api = store.owner
  const center = await costCenterAdminService.create(api, { code: 'B1', name: 'فرع الروضة' }, newId())
  const unused = await costCenterAdminService.create(api, { code: 'B2', name: 'فرع النخيل' }, newId())
  const again = costCenterAdminService.create(api, { code: ' B1', name: 'آخر' }, newId())
  await expect(again).rejects.toMatchObject({ code: 'duplicate' })
  const cost_center_id = center.id
  // 500 balances 300 + 200, but the cash line names no centre, so the totals count two lines.
  await entry([
    { account_code: '5201', debit: 500, credit: 0, cost_center_id },
    { account_code: '4102', debit: 0, credit: 300, cost_center_id },
    { account_code: '1101', debit: 0, credit: 200 },
  ])
  // An exact match: the centre without lines is left out, not listed with zeros.
  expect(await costCenterAdminService.totals(api, {})).toEqual({
    [center.id]: { revenue: 300, expense: 500, lines: 2 },
  })
  expect(await costCenterAdminService.totals(api, { to: '2020-01-01' })).toEqual({})
  await expect(costCenterAdminService.remove(api, center.id)).rejects.toMatchObject({ code: 'moves' })
  await costCenterAdminService.remove(api, unused.id)
})

it('keeps one default tax template, active and in place', async () => {
  const api = store.owner
  const standard = (await taxRatesApi.list(api)).find((rate) => rate.is_default)
  if (!standard) throw new Error('Every store has a default template')
  const input = { name: 'مخفضة', rate: 5, kind: 'standard', isActive: true }
  const reduced = await taxRatesApi.create(api, input, newId())
  await expect(taxRatesApi.create(api, { ...input, kind: 'zero' }, newId())).rejects.toMatchObject({
    message: 'الفئة صفرية نسبتها صفر إلزاماً',
  })
  await taxRatesApi.setDefault(api, reduced)
  const [first, ...others] = await taxRatesApi.list(api)
  expect([first?.id, others.some((rate) => rate.is_default)]).toEqual([reduced.id, false])
  // Another window still shows it as an ordinary one.
  await expect(taxRatesApi.remove(api, reduced)).rejects.toMatchObject({ status: 409 })
  await expect(taxRatesApi.update(api, reduced, { ...input, isActive: false })).rejects.toMatchObject({
    status: 400,
  })

  const products = await Promise.all([newProduct(store), newProduct(store)])
  const ids = products.map(({ id }) => id)
  // No product is called 'none', so three identifiers give a count of 2.
  expect(await taxRatesApi.assign(api, [...ids, 'none'], standard.id)).toBe(2)
  expect(await taxRatesApi.productCounts(api)).toMatchObject({ [standard.id]: 2, [reduced.id]: 0 })
  // The copy poses as an ordinary template, so that the two products are what stops the removal.
  await expect(taxRatesApi.remove(api, { ...standard, is_default: false })).rejects.toMatchObject({
    message: 'لا يمكن الحذف: 2 صنف يستخدم هذا القالب',
  })
  expect(await taxRatesApi.assign(api, ids, null)).toBe(2)
})
