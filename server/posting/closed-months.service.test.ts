/*
 * Plays a random but seeded story of a shop through the server's procedures and checks that its
 * books still agree. Each step moves a simulated clock on and picks one action: posting, undoing,
 * closing or reopening a month, or moving the lock date. Refusals are expected and swallowed,
 * while other errors fail the test. After every tenth step the accounts are compared with the
 * documents behind them, and at the end the aged balances of customers and suppliers with the
 * trial balance on three days.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { callProcedure } from '#server/procedure.ts'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import { loadProcedures } from '#server/procedures/registry.ts'
import { Refusal } from '#server/refusal.ts'
import { callerOf } from '#server/seed/history.ts'
import { agingTotals, ledgerReportsService } from '#src/domain/accounting/statements.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { database, newStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf } from '#tests/harness/till.ts'

const hour = 3_600_000

/** Where an account is not what its documents come to; the closings of periods stand apart. */
const accountsWithoutDocuments = (storeId: string) =>
  database().platform(
    (db) => db.rows`
      with booked as (
        select account_code as code, sum(debit - credit) as amount from store.account_days
         where tenant_id = ${storeId} and not is_closing group by 1
      ), pay as (
        select amount, type, settled_entry_id is null as is_open from store.employee_ledger where tenant_id = ${storeId}
      ), assets as (
        select * from store.fixed_assets where tenant_id = ${storeId} and status <> 'disposed'
      ), documents (code, amount) as (
        select '1103', sum(balance) from store.customers where tenant_id = ${storeId}
        union all select '2101', -sum(balance) from store.suppliers where tenant_id = ${storeId}
        union all select '1107', sum(amount) from pay where type = 'advance' and is_open
        union all select '5202', sum(amount) from pay where type = 'salary' or type = 'advance' and not is_open
        union all select '1200', sum(cost) from assets
        union all select '1202', -sum(accumulated_depreciation) from assets
      )
      select code, booked.amount as booked, documents.amount as documents from documents left join booked using (code)
       where coalesce(booked.amount, 0) <> coalesce(documents.amount, 0)`,
  )

/** Half a year in which documents are undone long after their month was closed, and months are closed and opened again. */
it.each([
  [31, 'SA'],
  [32, 'KW'],
] as const)('by seed %i the books of a shop in %s agree, whatever is undone when', async (seed, country) => {
  // Amounts, dates and the choice of steps all draw from this one sequence, so adding, removing or
  // reordering a draw shifts everything that comes after it.
  const random = seeded(seed)
  // Both ends are included: whole(1, 5) can give 1 and 5.
  const whole = (from: number, to: number) => from + Math.floor(random() * (to - from + 1))
  const pick = <Item>(list: readonly Item[]) => list[Math.floor(random() * list.length)] as Item
  // Goes down to thousandths, finer than the two decimals of the riyal, so that rounding is put to
  // work. The added 0.01 keeps it above zero: amount(50) lies between 0.011 and 50.01.
  const amount = (most: number) => whole(1, most * 1000) / 1000 + 0.01

  const shop = await newStore({ country })
  const tea = await newProduct(shop, { cost_price: 6.335, stock_qty: 900 })
  const buyer = (await newCustomer(shop)).id
  const [supplier] = (await shop.owner.insert('suppliers', { name: 'مورد' })) as { id: string }[]
  const seller = String(supplier?.id)
  const people = (await shop.owner.select('staff')) as unknown as Parameters<typeof callerOf>[1][]
  const [owner] = people as [(typeof people)[number]]
  // The same person makes the calls and receives the advances and salaries.
  const { user_id: worker } = owner

  let now = Date.parse('2026-01-03T09:00:00+03:00')
  // Shifts by three hours before cutting off the date, because toISOString answers in UTC: 22:00
  // UTC on 3 January is already 4 January in the shop.
  const day = (back = 0) => new Date(now + 3 * hour - back * 24 * hour).toISOString().slice(0, 10)
  /** Today, or a day that may lie in a month that is closed by now. */
  const someDay = () => day(random() < 0.5 ? 0 : whole(0, 70))
  const procedures = await loadProcedures()
  const story: string[] = []
  const call = async <Name extends keyof ProcedureArgs>(name: Name, args: ProcedureArgs[Name]) => {
    const called = procedures.get(name)
    if (!called) throw new Error(name)
    // Noted before the call, so that refused calls and the one that breaks the test show up in the
    // story too.
    story.push(`${day()} ${name} ${JSON.stringify(args)}`)
    try {
      // The caller gets the time of the story, not that of the machine.
      return await callProcedure(database(), name, called, args, callerOf(shop.id, owner, new Date(now)))
    } catch (error) {
      // What the books don't take must leave them as they were.
      if (!(error instanceof Refusal)) throw error
      return null
    }
  }
  // Answers a random row of the table, or an id that nothing has where no row fits, so early steps
  // also try to undo what doesn't exist.
  const any = async (table: string, filters: Record<string, string> = {}) => {
    const rows = (await shop.owner.select(table, { filters, limit: 1000 })) as { id: string }[]
    return rows.length > 0 ? pick(rows).id : randomUUID()
  }

  const steps: (() => Promise<unknown>)[] = [
    () => {
      // About seven in ten are on credit to the one customer, which gives the receivables
      // something to hold. Dated up to 60 days back, a sale may fall into a month closed since.
      const sale = saleOf([{ product: tea, quantity: whole(1, 5) }], {
        ...(random() < 0.7 && { payment_method: 'credit', customer_id: buyer }),
        created_at: new Date(now - whole(0, 60) * 24 * hour).toISOString(),
        offline_synced: true,
      })
      return call('post_sale', sale as ProcedureArgs['post_sale'])
    },
    async () => call('void_sale', { p_sale_id: await any('sales') }),
    () =>
      call('post_expense', {
        p_expense: { id: randomUUID(), title: 'ماء', amount: amount(50), expense_date: someDay() },
      }),
    async () => call('delete_expense', { p_expense_id: await any('expenses') }),
    () => {
      const party = pick([
        { account_code: '1103', party_type: 'customer', party_id: buyer } as const,
        { account_code: '2101', party_type: 'supplier', party_id: seller } as const,
      ])
      // Drawn apart from the party, so a customer may also be paid and a supplier may also pay in.
      const type = pick(['receipt', 'payment'] as const)
      return call('post_voucher', {
        p_voucher: { ...party, type, id: randomUUID(), amount: amount(80), voucher_date: someDay() },
      })
    },
    async () => call('cancel_voucher', { p_voucher_id: await any('vouchers') }),
    () => {
      const cheque = {
        id: randomUUID(),
        cheque_number: '7',
        amount: amount(90),
        cheque_date: day(),
        received_date: someDay(),
      }
      // Six in ten come from the customer, the others go to the supplier, so both sides of the
      // books see cheques.
      return random() < 0.6
        ? call('cheque_receive', { p_cheque: { ...cheque, customer_id: buyer } })
        : call('cheque_issue', { p_cheque: { ...cheque, supplier_id: seller, bank_account_code: '1102' } })
    },
    async () =>
      call('cheque_deposit', {
        p_cheque_id: await any('cheques'),
        p_bank_account_code: '1102',
        p_date: someDay(),
      }),
    async () =>
      call(pick(['cheque_clear', 'cheque_bounce', 'cheque_cancel'] as const), {
        p_cheque_id: await any('cheques', { status: 'in.(pending,deposited)' }),
      }),
    async () => {
      const debts = (await call('open_items', { p_account_code: '1103' })) as { entry_id: string }[]
      if (debts.length === 0) return
      // The amount is drawn without a look at what is open on either side, so it may well be more
      // than the debt.
      await call('payment_allocate', {
        p_invoice_entry_id: pick(debts).entry_id,
        p_payment_entry_id: await any('journal_entries', {
          source_type: 'in.(receipt_voucher,cheque_received)',
        }),
        p_account_code: '1103',
        p_party_type: 'customer',
        p_party_id: buyer,
        p_amount: amount(60),
      })
    },
    () => {
      // The cost is at least 5.011 and so stays above the salvage value of 4, which leaves
      // something to depreciate.
      const asset = {
        code: randomUUID(),
        name: 'ثلاجة',
        cost: amount(2000) + 5,
        life_months: whole(2, 40),
        salvage_value: 4,
      }
      return call('create_fixed_asset', {
        p_asset: { ...asset, purchase_date: someDay(), post_purchase_entry: true },
      })
    },
    () => call('run_depreciation_all', { p_period: someDay().slice(0, 7) }),
    async () => call('delete_fixed_asset', { p_asset_id: await any('fixed_assets') }),
    async () =>
      call('dispose_fixed_asset', {
        p_asset_id: await any('fixed_assets'),
        p_proceeds: amount(500),
        p_method: 'bank',
        p_date: someDay(),
      }),
    () =>
      call('post_employee_advance', {
        p_ledger: { id: randomUUID(), user_id: worker, amount: amount(200), period: someDay().slice(0, 7) },
      }),
    () =>
      call('post_salary_payment', {
        p_pay: {
          id: randomUUID(),
          user_id: worker,
          amount: amount(400),
          period: someDay().slice(0, 7),
          period_label: 'شهر',
        },
      }),
    async () => {
      const movements = (await call('hr_ledger', {})) as { id: string }[]
      if (movements.length > 0) await call('delete_employee_ledger', { p_id: pick(movements).id })
    },
    async () => {
      // The oldest open month comes first, so months are closed in order, except that a reopened
      // one is next again.
      const [next] = (await shop.owner.select('fiscal_periods', {
        filters: { is_closed: 'is.false' },
        order: 'start_date',
      })) as { id: string }[]
      if (next) await call('close_fiscal_period', { p_period_id: next.id })
    },
    async () =>
      call('reopen_fiscal_period', { p_period_id: await any('fiscal_periods', { is_closed: 'is.true' }) }),
    () =>
      call('acct_settings_save', {
        p_settings: { 'acct.lock_date': random() < 0.3 ? '' : day(whole(1, 60)) },
      }),
  ]

  for (let month = 1; month <= 7; month++) {
    // Day 0 of the following month is the last day of this one: for month 2 it gives 2026-02-28.
    // UTC on both sides keeps the date from slipping.
    const [start_date, end_date] = [Date.UTC(2026, month - 1, 1), Date.UTC(2026, month, 0)].map((at) =>
      new Date(at).toISOString().slice(0, 10),
    )
    await call('create_fiscal_period', {
      p_period: { name: `${month}`, start_date: String(start_date), end_date: String(end_date) },
    })
  }
  // Steps are 15.5 hours apart on average, so 300 of them take about 194 days, from early January
  // to the middle of July, within the seven periods created above.
  for (let step = 1; step <= 300; step++) {
    now += whole(1, 30) * hour
    await pick(steps)()
    // Checking is left to every tenth step, so a fault may stem from any of the ten steps before
    // it.
    if (step % 10 > 0) continue
    const faults = [...(await faultsInBooks(shop.id)), ...(await accountsWithoutDocuments(shop.id))]
    // The message shows the last twelve calls. A step may make two of them, so these can reach
    // back fewer than twelve steps.
    expect(faults, story.slice(-12).join('\n')).toEqual([])
  }

  // The first two days lie well back in the story: documents undone later must leave both reports
  // agreeing on them as well. The last is the day on which the story ends.
  for (const asOf of ['2026-03-15', '2026-05-31', day()]) {
    const accounts = (await shop.owner.rpc('trial_balance', { p_as_of: asOf, p_roll_up: true })) as {
      code: string
      balance: number
    }[]
    for (const accountCode of ['1103', '2101'] as const) {
      const aged = await ledgerReportsService.agedBalance(shop.owner, {
        asOf,
        accountCode,
        basis: 'posting',
      })
      const balance = accounts.find(({ code }) => code === accountCode)?.balance
      // An account missing from the trial balance turns into NaN here and fails, rather than
      // passing as zero.
      expect(agingTotals(aged).total, `${accountCode} on ${asOf}`).toBeCloseTo(Number(balance), 6)
    }
  }
})
