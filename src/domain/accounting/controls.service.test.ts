import { expect, it } from 'vitest'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell } from '#tests/harness/till.ts'
import { acctSettingsService } from './acct-settings.ts'
import { auditTrailService } from './audit-trail.ts'
import { chartAccountsService } from './chart.ts'
import { type RecurringTemplateInput, recurringEntriesService } from './recurring.ts'

/** So many days from today in Riyadh. */
const day = (days: number) =>
  new Date(Date.now() + days * 86_400_000 + 3 * 3_600_000).toISOString().slice(0, 10)

it('money goes to the account of its way to pay, and credit runs as long as the settings say', async () => {
  const { owner, ...shop } = await newStore()
  await chartAccountsService.create(
    owner,
    { code: '1110', name: 'بنك الشبكة', type: 'asset', parentCode: '1102' },
    crypto.randomUUID(),
  )
  const opened = await acctSettingsService.load(owner)
  await acctSettingsService.save(owner, { ...opened, defaultDueDays: 12 }, opened)
  // Another window that was opened before writes its own change alone.
  await acctSettingsService.save(owner, { ...opened, methodAccounts: { card: '1110' } }, opened)
  expect(await acctSettingsService.load(owner)).toEqual({
    ...opened,
    defaultDueDays: 12,
    methodAccounts: { card: '1110' },
  })
  await expect(acctSettingsService.save(owner, { ...opened, defaultDueDays: 20 }, opened)).rejects.toThrow(
    'عدّل شخص آخر',
  )

  const store = { owner, ...shop } as TestStore
  const product = await newProduct(store)
  const customer = await newCustomer(store)
  await sell(owner, saleOf([{ product, quantity: 2 }], { payment_method: 'card' }))
  await sell(
    owner,
    saleOf([{ product, quantity: 1 }], { payment_method: 'credit', customer_id: customer.id }),
  )
  const lines = (code: string) =>
    owner.select('journal_entry_lines', {
      select: 'debit,due_date',
      filters: { account_code: `eq.${code}`, debit: 'gt.0' },
    })
  expect(await lines('1110')).toMatchObject([{ debit: 23 }])
  expect(await lines('1103')).toEqual([{ debit: 11.5, due_date: day(12) }])
})

it('a template’s first run follows its schedule, and no form takes a run back', async () => {
  const { owner } = await newStore()
  const input: RecurringTemplateInput = {
    name: ' إيجار ',
    description: '',
    frequency: 'daily',
    interval_count: 1,
    start_date: day(-3),
    end_date: null,
    lines: [
      { account_code: '5201', debit: 100, credit: 0 },
      { account_code: '1102', debit: 0, credit: 100 },
    ],
    journal_type: 'general',
    auto_post: false,
    is_active: true,
    notes: null,
  }
  const made = await recurringEntriesService.create(owner, input)
  expect(made).toMatchObject({ name: 'إيجار', next_run_date: day(-3), runs_count: 0 })
  const moved = await recurringEntriesService.update(owner, made, { ...input, start_date: day(-1) })
  expect(moved.next_run_date).toBe(day(-1))

  expect(await recurringEntriesService.postDue(owner)).toEqual({ posted: 2, errors: [] })
  // The form was opened before the runs.
  const changed = await recurringEntriesService.update(owner, moved, {
    ...input,
    start_date: day(-1),
    frequency: 'weekly',
    notes: 'عقد جديد',
  })
  expect(changed).toMatchObject({ next_run_date: day(1), runs_count: 2, notes: 'عقد جديد' })
  expect(await recurringEntriesService.runsOf(owner, made.id)).toMatchObject([
    { posting_date: day(0) },
    { posting_date: day(-1) },
  ])
  await expect(
    owner.update('recurring_entries', { lines_json: [{ debit: 'كثير' }] }, { id: `eq.${made.id}` }),
  ).rejects.toMatchObject({ code: 'wrong_lines' })

  await recurringEntriesService.remove(owner, made.id)
  const { rows, total } = await auditTrailService.page(owner, { search: 'إيجار' }, 0)
  expect(rows.map(({ action }) => action)).toEqual([
    'delete',
    'recurring_updated',
    'recurring_run',
    'recurring_run',
    'recurring_updated',
    'recurring_created',
  ])
  expect(total).toBe(6)
  expect(await auditTrailService.actions(owner)).toContain('recurring_created')
  expect(await auditTrailService.users(owner)).toMatchObject([{ name: 'المالك' }])
})
