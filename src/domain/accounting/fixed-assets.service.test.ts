/*
 * Runs the asset register and the budgets against a new store in each test, and follows their
 * effect into the account balances. The asset tests count their dates back from today, so the
 * number of months to depreciate stays the same whenever they run. Several steps are pressed twice
 * at once or repeated with the same key, to show that the books move only once. The first two
 * tests end by asking the harness for faults in the books.
 */
import { expect, it } from 'vitest'
import { todayIso } from '#src/core/dates.ts'
import { newId } from '#src/core/new-id.ts'
import { faultsInBooks, lockUntil } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { budgetsService } from './budgets.ts'
import { cashBankService } from './cash-bank.ts'
import { depreciatedBy, type FixedAssetInput, fixedAssetsService } from './fixed-assets.ts'
import { openingBalancesService } from './opening-balances.ts'

/**
 * Noon in local time, well away from the change of day.
 */
const today = new Date(`${todayIso()}T12:00:00`)
/** A day of the month that lies so many before this one. */
const monthsAgo = (count: number, day = 1) =>
  todayIso(new Date(today.getFullYear(), today.getMonth() - count, day))
/**
 * The year and month alone, as in 2026-03. A negative count lies ahead: `period(-1)` is next
 * month.
 */
const period = (count: number) => monthsAgo(count).slice(0, 7)

/**
 * Loses (1000 - 100) / 3 = 300 a month. The spaces in the code are there to be trimmed.
 */
const van: FixedAssetInput = {
  code: ' V1 ',
  name: 'سيارة توصيل',
  cost: 1000,
  lifeMonths: 3,
  salvageValue: 100,
  purchaseDate: monthsAgo(2, 15),
  postPurchaseEntry: true,
  purchaseMethod: 'bank',
}

const balances = async ({ owner }: TestStore) =>
  Object.fromEntries((await cashBankService.accounts(owner)).map(({ code, balance }) => [code, balance]))

/** One of them goes through, the other is told why not. */
async function oneOfTwo(press: () => Promise<unknown>) {
  // Both calls start before either is awaited. Two refusals fail the check on `others`; none
  // leaves `refused` undefined, which the callers' matches reject.
  const answers = await Promise.allSettled([press(), press()])
  const [refused, ...others] = answers.flatMap((answer) =>
    answer.status === 'rejected' ? answer.reason : [],
  )
  expect(others).toEqual([])
  return refused
}

it('an asset is bought, loses its value month by month and is sold, once each whoever presses', async () => {
  const store = await newStore()
  const { owner } = store
  expect(await oneOfTwo(() => fixedAssetsService.create(owner, van))).toMatchObject({ code: 'duplicate' })
  const [asset] = await fixedAssetsService.list(owner)
  if (!asset) throw new Error('The asset was not registered')
  expect(asset).toMatchObject({ code: 'V1', status: 'active' })
  // The bank paid 1000 once, though the asset was sent twice.
  expect(await balances(store)).toMatchObject({ 1101: 0, 1102: -1000 })

  // Last month is run before the month of purchase, which is caught up below: the months needn't
  // be posted in order.
  const lastMonth = () => fixedAssetsService.runDepreciation(owner, asset.id, period(1))
  expect(await oneOfTwo(lastMonth)).toMatchObject({ code: 'already_run', status: 409 })
  await expect(fixedAssetsService.runAll(owner, period(-1))).rejects.toMatchObject({ code: 'future_date' })
  await expect(fixedAssetsService.runDepreciation(owner, asset.id, period(3))).rejects.toThrow('يسبق شراء')
  await expect(fixedAssetsService.remove(owner, asset.id)).rejects.toMatchObject({ code: 'depreciated' })
  expect(await fixedAssetsService.runAll(owner, period(2))).toEqual({ posted: 1, amount: 300, skipped: [] })
  const entries = await owner.select('journal_entries', {
    select: 'posting_date',
    filters: { source_type: 'eq.depreciation' },
    order: 'posting_date.asc',
  })
  // Day 0 is the last day of the month before, so these are the ends of the months two back and
  // one back.
  expect(entries).toEqual([{ posting_date: monthsAgo(1, 0) }, { posting_date: monthsAgo(0, 0) }])

  const sale = { assetId: asset.id, proceeds: 450.5, method: 'cash', date: todayIso() } as const
  // Depreciation is already posted for days after this one, so a sale can't be dated before it.
  const tooEarly = fixedAssetsService.dispose(owner, { ...sale, date: monthsAgo(2, 28) })
  await expect(tooEarly).rejects.toMatchObject({ code: 'depreciated' })
  expect(await oneOfTwo(() => fixedAssetsService.dispose(owner, sale))).toMatchObject({ code: 'disposed' })
  expect(await fixedAssetsService.list(owner, true)).toEqual([])
  expect(await balances(store)).toMatchObject({ 1101: 450.5, 1102: -1000 })
  // Two months of 300 leave 1000 - 600 = 400, and selling for 450.5 brings a gain of 50.5 to 4102
  // in the month of the sale.
  const actuals = await budgetsService.actuals(owner, today.getFullYear())
  // It stood in the books for 400.
  expect([actuals['4102']?.[today.getMonth()], actuals['5201']]).toEqual([50.5, undefined])
  expect(await faultsInBooks(store.id)).toEqual([])
})

it('months of closed books wait, and an asset entered by mistake leaves no trace in them', async () => {
  const store = await newStore()
  const { owner } = store
  const old = await fixedAssetsService.create(owner, { ...van, postPurchaseEntry: false })
  // Closes the books up to the end of the month of purchase; the two months after it stay open.
  await lockUntil(store.id, monthsAgo(1, 0))
  await expect(fixedAssetsService.runDepreciation(owner, old.id, period(2))).rejects.toMatchObject({
    code: 'period_locked',
  })
  // A run over all assets doesn't fail on a locked month but names the asset's code. `backfill`
  // below names the months it passed over instead.
  expect(await fixedAssetsService.runAll(owner, period(2))).toEqual({ posted: 0, amount: 0, skipped: ['V1'] })
  const missed = { posted: 2, amount: 600, skipped: [period(2)] }
  expect(await fixedAssetsService.backfill(owner, old.id, 'key')).toEqual(missed)
  // The same key brings the same answer again, and the schedule still holds just two months.
  expect(await fixedAssetsService.backfill(owner, old.id, 'key')).toEqual(missed)
  expect((await fixedAssetsService.schedule(owner, old.id)).map((row) => row.period)).toEqual([
    period(1),
    period(0),
  ])

  const bought = await fixedAssetsService.create(owner, {
    ...van,
    code: 'V2',
    purchaseDate: null,
    purchaseMethod: 'cash',
  })
  // Without a date of purchase today is taken.
  expect(bought.purchase_date).toBe(todayIso())
  expect(await balances(store)).toMatchObject({ 1101: -1000 })
  // Nothing has been depreciated yet, so removal is allowed and the cash returns to 0.
  await fixedAssetsService.remove(owner, bought.id)
  expect(await balances(store)).toMatchObject({ 1101: 0 })
  const cashier = await store.as('cashier')
  await expect(fixedAssetsService.create(cashier, van)).rejects.toMatchObject({ status: 403 })
  expect(await faultsInBooks(store.id)).toEqual([])
})

it('what an asset had lost before the first day is lost once', async () => {
  const store = await newStore()
  const { owner } = store
  // The last day of the month five back. The opening entry on that day already holds the cost and
  // the 2400 lost.
  const opened = monthsAgo(4, 0)
  await openingBalancesService.post(owner, { 1200: 3600, 1202: 2400 }, opened)
  expect(await openingBalancesService.openingDay(owner)).toBe(opened)
  const old = { ...van, cost: 3600, salvageValue: 0, lifeMonths: 36, purchaseDate: monthsAgo(28, 9) }
  const worth = { cost: 3600, salvage_value: 0, life_months: 36, purchase_date: old.purchaseDate }
  // 3600 over 36 months is 100 a month. From 28 months back to five back, both counted, are 24
  // months: 2400.
  const depreciatedBefore = depreciatedBy(opened, worth)
  expect(depreciatedBefore).toBe(2400)

  const register = { ...old, postPurchaseEntry: false, depreciatedBefore }
  // One more than the asset cost can't have been lost.
  await expect(
    fixedAssetsService.create(owner, { ...register, depreciatedBefore: 3601 }),
  ).rejects.toMatchObject({ status: 400 })
  const { id } = await fixedAssetsService.create(owner, register)
  await expect(fixedAssetsService.runDepreciation(owner, id, period(5))).rejects.toThrow('قبل تسجيل')
  // The four months since the opening day and the current one, at 100 each.
  expect(await fixedAssetsService.backfill(owner, id)).toEqual({ posted: 5, amount: 500, skipped: [] })
  expect(await fixedAssetsService.list(owner)).toMatchObject([{ accumulated_depreciation: 2900 }])
  // The far date takes in all postings: 2400 from the opening entry and 500 from the backfill. Had
  // registering posted its 2400 as well, this would be -4900.
  const lost = await owner.rpc('account_balance_as_of', { p_account_code: '1202', p_as_of: '2999-01-01' })
  expect(lost).toBe(-2900)

  const wrong = await fixedAssetsService.create(owner, { ...register, code: 'V2', depreciatedBefore: 3600 })
  expect(wrong.status).toBe('fully_depreciated')
  // Six months back lies before the opening day, so the sale is refused. The asset can still be
  // removed.
  const sale = { assetId: wrong.id, proceeds: 10, method: 'bank', date: monthsAgo(6) } as const
  await expect(fixedAssetsService.dispose(owner, sale)).rejects.toThrow('القيد الافتتاحي')
  await fixedAssetsService.remove(owner, wrong.id)
})

it('a year is planned, copied with a rise and compared with what the store and a centre spent', async () => {
  const store = await newStore()
  const { owner } = store
  const [center] = (await owner.insert('cost_centers', { code: 'B1', name: 'فرع' })) as { id: string }[]
  const costCenterId = center?.id ?? ''
  const rent = {
    fiscalYear: 2026,
    accountCode: '5201',
    costCenterId: '',
    amounts: [100, 33.33],
    notes: ' إيجار ',
  }
  // Two amounts are filled up with zeros to twelve months.
  const planned = await budgetsService.upsert(owner, rent, newId())
  expect(planned).toMatchObject({
    total: 133.33,
    notes: 'إيجار',
    amounts_json: [100, 33.33, ...Array(10).fill(0)],
  })
  // Somebody else writes the note while the dialog is open.
  await budgetsService.upsert(owner, { ...rent, notes: 'إيجار المعرض' }, newId())
  // `planned` is what the dialog had opened. Its note was not changed there, so the one written
  // meanwhile stays, while the new amounts replace the old.
  const raised = await budgetsService.upsert(owner, { ...rent, amounts: [200] }, newId(), planned)
  expect(raised).toMatchObject({ id: planned.id, total: 200, notes: 'إيجار المعرض' })
  // Two people plan months of their own, from what both had opened.
  const both = await Promise.all(
    [
      [200, 0, 7],
      [200, 0, 0, 9],
    ].map((amounts) => budgetsService.upsert(owner, { ...rent, amounts }, newId(), raised)),
  )
  // Each changed one month against `raised`, and both changes are kept: 200 + 7 + 9 = 216. Only
  // the later answer shows the full sum, hence the maximum.
  expect(Math.max(...both.map(({ total }) => total))).toBe(216)
  // Without an opened version the amounts replace what is stored, which brings the total back to
  // 200 for the copy.
  await budgetsService.upsert(owner, { ...rent, amounts: [200], notes: 'إيجار المعرض' }, newId())
  await budgetsService.upsert(owner, { ...rent, costCenterId }, newId())

  const copy = { from: 2026, to: 2027, factor: 1.1, costCenterId: '' }
  // Only the plan without a centre is copied, at 200 × 1.1 = 220. The second copy finds it there
  // and adds nothing.
  expect(await budgetsService.copyFromYear(owner, copy)).toBe(1)
  expect(await budgetsService.copyFromYear(owner, copy)).toBe(0)
  expect(await budgetsService.year(owner, 2027)).toMatchObject([{ account_code: '5201', total: 220 }])
  expect(await budgetsService.years(owner)).toEqual([2026, 2027])

  const spend = (amount: number, cost_center_id?: string) =>
    owner.rpc('post_journal_entry', {
      p_entry: { description: 'مصروف', posting_date: '2026-03-05' },
      p_lines: [
        { account_code: '5201', debit: amount, cost_center_id },
        { account_code: '1101', credit: amount },
      ],
    })
  await spend(70)
  await spend(30, costCenterId)
  // Index 2 is March. Without a centre the figure takes in all spending, 70 + 30; with one, only
  // its own 30.
  const march = async (of?: string) => (await budgetsService.actuals(owner, 2026, of))['5201']?.[2]
  expect([await march(), await march(costCenterId)]).toEqual([100, 30])
})
