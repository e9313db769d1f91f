/*
 * Runs a store through each day from July to September 2026 with sales, drawer counts, returns,
 * advances and salaries, and writes the expected effect of each into a `PayBook` as it goes. The
 * random choices come from a seed, so a failing run can be repeated. Days must pass in order,
 * because payments depend on what the book already holds. At the end the payroll, the staff
 * ledger, the audit and the trial balance must all agree with the book.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { callProcedure } from '#server/procedure.ts'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import { loadProcedures } from '#server/procedures/registry.ts'
import { callerOf } from '#server/seed/history.ts'
import { round2 } from '#src/core/rounding.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { database, newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf } from '#tests/harness/till.ts'
import { startRecurring } from '../recurring-runner.ts'

const oneDay = 86_400_000
const months = ['2026-07', '2026-08', '2026-09']
/** The store is in Riyadh, three hours ahead. */
const noonOf = (day: string) => new Date(`${day}T12:00:00+03:00`)
/**
 * Moves the moment three hours on and reads its UTC date, so 21:30 UTC on 31 July is 1 August.
 */
const dayOf = (at: Date) => new Date(at.getTime() + 3 * 3_600_000).toISOString().slice(0, 10)

/** What a bookkeeper writes down of each person's month beside the till; it shares no code with the payroll. */
class PayBook {
  readonly pages = new Map<string, Record<string, number>>()

  /**
   * Gives out the stored page itself, made on first use, so what `add` writes into it stays in the
   * book.
   */
  of(person: string, month: string): Record<string, number> {
    const key = `${person} ${month}`
    const page = this.pages.get(key) ?? { net: 0, bonus: 0, deduction: 0, advance: 0, paid: 0 }
    this.pages.set(key, page)
    return page
  }

  add(person: string, month: string, what: string, amount: number) {
    const page = this.of(person, month)
    page[what] = round2((page[what] ?? 0) + amount)
  }

  /** What is left of a month, with what the months before were paid too much. */
  left(person: string, month: string, terms: Record<string, { base: number; rate: number }>) {
    let carried = 0
    for (const one of months) {
      const { net, bonus, deduction, advance, paid } = this.of(person, one) as Record<string, number> & {
        net: number
        bonus: number
        deduction: number
        advance: number
        paid: number
      }
      const { base, rate } = terms[one] as { base: number; rate: number }
      // The commission is rounded on its own before the sum, as the payroll does. A month that
      // ends at -400 takes 400 off the next; one that ends at 400 adds nothing to it.
      const left = round2(
        base + round2((net * rate) / 100) + bonus - deduction - advance - paid + Math.min(0, carried),
      )
      if (one === month) return left
      carried = left
    }
    throw new Error(month)
  }
}

it.each([11, 12, 13])('a quarter of pay agrees with a notebook and the ledger (%i)', async (seed) => {
  const random = seeded(seed)
  // Both ends are included: `whole(1, 9)` can give 1 as well as 9.
  const whole = (from: number, to: number) => from + Math.floor(random() * (to - from + 1))
  const shop = await newStore({ type: 'grocery' })
  // One returned unit is booked as 40 net further down, so this price and that figure must change
  // together.
  const product = await newProduct(shop, { stock_qty: 100_000, sell_price: 40, cost_price: 10 })
  await shop.as('cashier')
  await shop.as('manager')
  const people = (await shop.owner.select('staff', {})) as {
    user_id: string
    role: string
    display_name: string
  }[]
  const person = (role: string) => people.find((one) => one.role === role) as (typeof people)[number]
  const [owner, stays, leaves] = [person('owner'), person('cashier'), person('manager')]
  const as = <Answer>(at: Date, work: Parameters<ReturnType<typeof database>['as']>[2]) =>
    database().as(callerOf(shop.id, owner, at), 'procedures', work) as Promise<Answer>
  const procedures = await loadProcedures()
  const call = async <Name extends keyof ProcedureArgs>(
    at: Date,
    name: Name,
    args: ProcedureArgs[Name],
    by = owner,
  ) => {
    const called = procedures.get(name)
    if (!called) throw new Error(name)
    return (await callProcedure(database(), name, called, args, callerOf(shop.id, by, at))) as never
  }
  const change = (day: string, who: typeof owner, columns: string) =>
    as(noonOf(day), (db) => db.query(`update staff set ${columns} where user_id = $1`, [who.user_id]))

  // Terms start before July for everybody. Whatever June comes to cannot disturb a book that
  // begins with July, since pay left over above zero is not carried on.
  await as(noonOf('2026-06-20'), async (db) => {
    await db.rows`delete from staff_terms`
    return db.rows`
      insert into staff_terms (user_id, starts_on, salary, commission_rate, is_active) select user_id, '2026-06-25', 0, 0, true from staff`
  })
  await change('2026-07-01', stays, 'salary = 3000, commission_rate = 2.5')
  await change('2026-07-01', leaves, 'salary = 2400.5, commission_rate = 1')
  // With this on, a short drawer becomes a deduction without anybody entering it, which the book
  // expects after each count.
  await call(noonOf('2026-07-01'), 'set_hr_auto_deduct_shortage', { p_enabled: true })
  // Written out by hand so that the payroll is not checked against itself. What holds at a month's
  // end holds for all of it: the raise of 17 August gives 3300 for August, and 3% from 9 September
  // covers that whole month. 2400.5 × 12 / 30 is 960.2.
  const terms = {
    [stays.user_id]: {
      '2026-07': { base: 3000, rate: 2.5 },
      '2026-08': { base: 3300, rate: 2.5 },
      '2026-09': { base: 3300, rate: 3 },
    },
    // Twelve days of September.
    [leaves.user_id]: {
      '2026-07': { base: 2400.5, rate: 1 },
      '2026-08': { base: 2400.5, rate: 1 },
      '2026-09': { base: 960.2, rate: 1 },
    },
  }

  const book = new PayBook()
  const sold: { id: string; item: string; by: string; net: number; isTouched: boolean }[] = []
  // Money handed to staff as salary or advance, less advances that were deleted again.
  let out = 0
  const left = (who: string, month: string) => book.left(who, month, terms[who] as (typeof terms)[string])
  // `seen` is what had been given for the month before this payment, so it is taken from the book
  // before the new amount is added.
  const pay = async (at: Date, who: typeof owner, month: string, amount: number) => {
    const { paid, advance } = book.of(who.user_id, month)
    const p_pay = {
      id: randomUUID(),
      user_id: who.user_id,
      amount,
      period: month,
      period_label: month,
      seen: round2((paid ?? 0) + (advance ?? 0)),
    }
    await call(at, 'post_salary_payment', { p_pay })
    book.add(who.user_id, month, 'paid', amount)
    out = round2(out + amount)
  }

  for (let at = noonOf('2026-07-01'); dayOf(at) < '2026-10-01'; at = new Date(at.getTime() + oneDay)) {
    const day = dayOf(at)
    const month = day.slice(0, 7)
    if (day === '2026-08-17') await change(day, stays, 'salary = 3300')
    if (day === '2026-09-09') await change(day, stays, 'commission_rate = 3')
    if (day === '2026-09-12') await change(day, leaves, 'is_active = false')
    // Whoever leaves on 12 September may still work that day, which is the twelfth one paid.
    const who = random() < 0.5 && day <= '2026-09-12' ? leaves : stays
    const later = (minutes: number) => new Date(at.getTime() + minutes * 60_000)

    // Sells, counts the drawer, and some of it arrives after that.
    const shift = randomUUID()
    await call(at, 'open_shift', { p_shift_id: shift, p_opening: 100, p_opened_at: at.toISOString() }, who)
    // A late sale is dated 20 minutes into the shift but reaches the server at minute 90, when the
    // drawer was closed at minute 60.
    const sell = async (minutes: number, isLate: boolean) => {
      const header = { created_at: later(minutes).toISOString(), shift_id: shift }
      const late = { offline_synced: true, offline_ref: `OFF-${randomUUID().slice(0, 8)}` }
      const sale = saleOf([{ product, quantity: whole(1, 9) }], { ...header, ...(isLate && late) })
      await call(later(isLate ? 90 : minutes), 'post_sale', sale as ProcedureArgs['post_sale'], who)
      const { id, total, tax } = sale.p_sale
      sold.push({
        id,
        item: sale.p_items[0]?.id as string,
        by: who.user_id,
        net: round2(total - tax),
        isTouched: false,
      })
      book.add(who.user_id, month, 'net', round2(total - tax))
      return total
    }
    const taken = round2((await sell(5, false)) + (await sell(10, false)))
    // 0.5 lies exactly on the limit and must cost nothing; 0.75 is just above it and is deducted
    // whole, not only the part beyond.
    const missing = [0, 0, 0.5, 0.75, 12.25][whole(0, 4)] as number
    const counted = round2(100 + taken - missing)
    await call(
      later(60),
      'close_shift',
      { p_shift_id: shift, p_closing: counted, p_closed_at: later(60).toISOString() },
      who,
    )
    // The count knew nothing of a late sale, so its total is lacking as well: 0.5 missing and a
    // late 80 make a deduction of 80.5.
    const surely = round2(missing + (random() < 0.15 ? await sell(20, true) : 0))
    if (surely > 0.5) book.add(who.user_id, month, 'deduction', surely)

    // Comes back or is voided on another day than it was sold on, also after its seller has left.
    const old = sold[whole(0, sold.length - 1)]
    if (old && !old.isTouched && random() < 0.3) {
      // Each sale is undone once at most. The loss goes to its seller in the month of the return,
      // so a July sale voided in August lowers August.
      old.isTouched = true
      if (random() < 0.5) {
        await call(later(100), 'void_sale', { p_sale_id: old.id, p_reason: 'خطأ' })
        book.add(old.by, month, 'net', -old.net)
      } else {
        const refund = {
          p_refund: { sale_id: old.id, reason: 'تالف' },
          p_items: [{ sale_item_id: old.item, quantity: 1 }],
        }
        await call(later(100), 'post_refund', refund)
        book.add(old.by, month, 'net', -40)
      }
    }

    if (random() < 0.12) {
      // Sometimes more than the whole month brings.
      const amount = random() < 0.25 ? 4100 : whole(50, 900) + 0.25
      const { paid, advance } = book.of(who.user_id, month)
      const p_ledger = {
        id: randomUUID(),
        user_id: who.user_id,
        amount,
        period: month,
        note: null,
        seen: round2((paid ?? 0) + (advance ?? 0)),
      }
      await call(later(120), 'post_employee_advance', { p_ledger })
      // Its answer was lost.
      await call(later(121), 'post_employee_advance', { p_ledger })
      // Both calls carried the same id, so the amount may count only once.
      out = round2(out + amount)
      if (random() < 0.25) {
        const p_id = p_ledger.id
        await call(later(130), 'delete_employee_ledger', { p_id })
        out = round2(out - amount)
      } else book.add(who.user_id, month, 'advance', amount)
    }
    if (random() < 0.08) {
      const type = random() < 0.5 ? 'bonus' : 'deduction'
      const amount = whole(10, 200)
      await shop.owner.insert('employee_ledger', {
        id: randomUUID(),
        user_id: who.user_id,
        type,
        amount,
        period: month,
      })
      book.add(who.user_id, month, type, amount)
    }
    // Paid in the next month, in one or two parts.
    if (/-(04|07)$/.test(day) && month > '2026-07') {
      // July is left out above because June has no page in the book. September stays unpaid, as
      // the loop ends before October.
      const before = months[months.indexOf(month) - 1] as string
      for (const one of [stays, leaves]) {
        const owed = left(one.user_id, before)
        // Half of 3000 on the 4th leaves 1500 for the 7th. Whoever got everything on the 4th is
        // owed 0 by then and is passed over.
        const amount = day.endsWith('04') && random() < 0.5 ? round2(owed / 2) : owed
        if (amount > 0) await pay(later(150), one, before, amount)
      }
    }
  }
  type Figures = { user_id: string; remaining: number; net_sales: number; deductions: number; paid: number }
  for (const month of months) {
    const figures = (await shop.owner.rpc('month_pay', { p_period: month })) as Figures[]
    for (const { user_id } of [stays, leaves]) {
      const { net, deduction, paid } = book.of(user_id, month)
      expect(
        figures.find((row) => row.user_id === user_id),
        `${month} ${user_id}`,
      ).toMatchObject({
        net_sales: net,
        deductions: deduction,
        paid,
        remaining: left(user_id, month),
      })
    }
    // What was paid later belongs to it too.
    const movements = (await shop.owner.rpc('hr_ledger', {
      p_from: `${month}-10`,
      p_to: `${month}-11`,
    })) as { type: string; user_id: string; amount: number }[]
    // The two days asked for hold no payday, as those are the 4th and 7th of the following month;
    // the salaries can only be found by their period.
    for (const { user_id } of [stays, leaves]) {
      const salaries = movements.filter((row) => row.type === 'salary' && row.user_id === user_id)
      expect(round2(salaries.reduce((sum, { amount }) => sum + amount, 0))).toBe(book.of(user_id, month).paid)
    }
    // The audit says the same, and its sales are those of the period.
    const audit = (await shop.owner.rpc('hr_comprehensive_audit', {
      p_from: `${month}-01`,
      p_to: dayOf(new Date(Date.parse(`${month}-28T12:00:00Z`) + 3 * oneDay)).startsWith(month)
        ? `${month}-31`
        : `${month}-30`,
    })) as {
      employees: {
        user_id: string
        net_sales: number
        net_remaining: number
        shortage_unsettled_total: number
      }[]
    }
    for (const { user_id } of [stays, leaves]) {
      expect(audit.employees.find((row) => row.user_id === user_id)).toMatchObject({
        net_sales: book.of(user_id, month).net,
        net_remaining: left(user_id, month),
        shortage_unsettled_total: 0,
      })
    }
  }

  // Still owed are the advances of months of which some pay is left; the server makes a cost of the others.
  const owed = [stays, leaves].flatMap(({ user_id }) =>
    months.filter((month) => left(user_id, month) > 0).map((month) => book.of(user_id, month)),
  )
  // July and August were paid down to zero or ended below it, so only September's advances can
  // still be waiting here.
  const waiting = round2(owed.reduce((sum, { paid, advance }) => sum + (paid === 0 ? (advance ?? 0) : 0), 0))
  const balance = async (code: string) => {
    const rows = (await shop.owner.rpc('trial_balance', { p_roll_up: true })) as {
      code: string
      balance: number
    }[]
    return rows.find((row) => row.code === code)?.balance ?? 0
  }
  // The runner works in the background, hence the polling. It is stopped before the last checks so
  // that it posts nothing while the books are read.
  const settling = startRecurring(database(), { every: oneDay })
  await expect.poll(() => balance('1107'), { timeout: 20_000 }).toBe(waiting)
  await settling.stop()
  expect(round2((await balance('5202')) + waiting), 'all that was paid out').toBe(out)
  expect(await faultsInBooks(shop.id)).toEqual([])
})
