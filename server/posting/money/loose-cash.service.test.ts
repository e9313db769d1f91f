/*
 * Drives a test store through its API and checks which shift each piece of cash ends up in, and
 * what is logged or notified when no shift answers for it. The tests open and close shifts at
 * times counted back from now, post sales, payments, refunds and voids before or after a closing
 * arrives, then compare the expected balance, the difference, the log lines and the notices. The
 * order of the calls is the order of arrival at the server, while the timestamps in them tell when
 * something happened at the till; most cases turn on the gap between the two. Amounts are
 * multiples of one product at 11.50.
 */
import { generateKeyPairSync, randomUUID, sign } from 'node:crypto'
import { beforeEach, describe, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

let shop: TestStore
let milk: TestProduct
let cashier: ApiClient

// A new store for each test keeps the day's notices and the log of one case out of the next.
// Vitest runs the returned function after the test, so a case also fails when its postings leave a
// fault in the books.
beforeEach(async () => {
  shop = await newStore({ type: 'grocery' })
  milk = await newProduct(shop)
  cashier = await shop.as('cashier')
  return async () => expect(await faultsInBooks(shop.id)).toEqual([])
})

type Shift = { id: string; expected_balance: number; difference: number | null }
/**
 * Minutes before the moment of the call, so ago(0) is now and a later call with the same number
 * gives a slightly later time.
 */
const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
const userOf = async (person: ApiClient) =>
  ((await person.auth('/user', undefined, { method: 'GET' })) as { id: string }).id
/**
 * The spread comes last, so a caller can override the opening balance of 0 and the random id.
 * Without p_opened_at the opening carries no time of its own.
 */
const open = (more: object = {}, till = cashier) =>
  till.rpc('open_shift', { p_shift_id: randomUUID(), p_opening: 0, ...more }) as Promise<Shift>
const close = (shift: Shift, more: object = {}, till = cashier) =>
  till.rpc('close_shift', { p_shift_id: shift.id, ...more })
/**
 * Read as the owner and keyed by id, so one assertion can name several shifts whatever their order
 * in the list.
 */
const shifts = async () =>
  Object.fromEntries(((await shop.owner.rpc('shifts_list', {})) as Shift[]).map((s) => [s.id, s]))
/** One piece for 11.50 in cash. */
const oneMilk = (header: object = {}) => saleOf([{ product: milk, quantity: 1 }], { ...header })
/**
 * Reads with the rights of the person passed in, which lets a test compare what different people
 * are shown. Notices of the kind claimed_cash are filtered out.
 */
const notices = async (person = shop.owner) =>
  ((await person.select('merchant_notifications', {})) as { kind: string; body: string }[])
    .filter(({ kind }) => kind === 'loose_cash')
    .map(({ body }) => body)
const logged = async (action: string) =>
  ((await shop.owner.rpc('activity_search', { p_action: action })) as { details: string }[]).map(
    ({ details }) => details,
  )

describe('online a sale counts in the drawer that took its money', () => {
  // The second column holds functions because the id of the closed shift exists only once the test
  // has run its first steps.
  it.each([
    ['an invented shift', () => randomUUID()],
    ['the one that was closed', (closed: Shift) => closed.id],
    ['none', () => null],
  ])('whatever it names: %s', async (_case, named) => {
    const closed = await open({ p_opened_at: ago(300) })
    await close(closed, { p_closing: 0, p_closed_at: ago(60) })
    const running = await open()
    expect(await sell(cashier, oneMilk({ shift_id: named(closed) }))).toMatchObject({ shift_id: running.id })
  })

  // The chosen date of 25 hours ago lies inside yesterday's shift, which ran from 30 to 20 hours
  // ago, while rung_at is now. Both sales, sent directly and as queued, must land in today's
  // drawer: 2 × 11.50 = 23. Yesterday's count of 0 would no longer agree if either went by
  // created_at.
  it('on the day of the till, not on the one that was chosen for the books', async () => {
    await shop.owner.insert('settings', { key: 'backdate_sales_enabled', value: '1' })
    const yesterday = await open({ p_opened_at: ago(30 * 60) })
    await close(yesterday, { p_closing: 0, p_closed_at: ago(20 * 60) })
    const today = await open()
    await sell(cashier, oneMilk({ created_at: ago(25 * 60), rung_at: ago(0) }))
    await sell(cashier, oneMilk({ created_at: ago(25 * 60), rung_at: ago(0), offline_synced: true }))
    expect(await shifts()).toMatchObject({
      [yesterday.id]: { difference: 0 },
      [today.id]: { expected_balance: 23 },
    })
  })

  // Rung 6 minutes ago, the sale precedes the closing of 5 minutes ago, whose count of 11.50
  // already holds its cash. Booked into the shift that runs now, it would leave the first one with
  // 11.50 too much.
  it('also when the answer was lost and its shift is closed by now', async () => {
    const first = await open({ p_opened_at: ago(60) })
    await close(first, { p_closing: 11.5, p_closed_at: ago(5) })
    await open()
    await sell(cashier, oneMilk({ shift_id: first.id, rung_at: ago(6) }))
    expect(await shifts()).toMatchObject({ [first.id]: { difference: 0 } })
  })

  // The sale is posted while no shift exists. The opening that arrives next is dated 10 minutes
  // back, so it takes the sale in: 5 + 11.50 = 16.50.
  it('once its opening has arrived', async () => {
    await sell(cashier, oneMilk())
    const shift = await open({ p_opened_at: ago(10), p_opening: 5 })
    expect(await shifts()).toMatchObject({ [shift.id]: { expected_balance: 16.5 } })
  })
})

describe('a queued sale', () => {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const publish = async (id: string) =>
    cashier.auth('/posting-keys', {
      id,
      public_key: publicKey.export({ type: 'spki', format: 'der' }).toString('base64url'),
    })
  // The signature covers the exact text in document, which is why path and body travel as that
  // string and are not serialised again. The ieee-p1363 encoding gives the two signature numbers
  // at fixed length instead of DER.
  const signed = (key_id: string, path: string, body: object) => {
    const document = JSON.stringify({ path, body })
    const signature = sign('sha256', Buffer.from(document), { key: privateKey, dsaEncoding: 'ieee-p1363' })
    return { key_id, document, signature: signature.toString('base64url') }
  }

  it('counts in its maker’s drawer when he sends or has signed it, else in nobody’s', async () => {
    const [shift, user_id, key] = [await open(), await userOf(cashier), randomUUID()]
    await publish(key)
    const header = { user_id, shift_id: shift.id }
    // The owner sends this in the cashier's name without a signature, so it gets no shift although
    // the header names one. The same header sent by the cashier himself does count.
    const unsigned = await sell(shop.owner, oneMilk({ ...header, offline_synced: true }))
    expect(unsigned).toMatchObject({ shift_id: null, warnings: [expect.stringContaining('توقيعه')] })
    await sell(cashier, oneMilk({ ...header, offline_synced: true }))

    // As large as a cart may be, and posted as queued whatever it says of itself.
    const lines = Array.from({ length: 1500 }, () => ({ product: milk, quantity: 0.001 }))
    const large = saleOf(lines, header)
    // The offline_ref goes beside the signed document and is not covered by the signature. Sending
    // the same object again must be answered as a duplicate and add no money.
    const by = { ...signed(key, '/rpc/post_sale', large), offline_ref: 'OFF-1' }
    const posted = await shop.owner.auth('/posting', by)
    expect(posted).toMatchObject({ shift_id: shift.id, offline_ref: 'OFF-1', duplicate: false })
    expect(await shop.owner.auth('/posting', by)).toMatchObject({ duplicate: true })

    // Switching the cashier off does not void what he has signed: his sale still reaches his
    // shift. Opening a shift with the same key is refused with 403.
    await shop.owner.rpc('set_staff_active', { p_user_id: user_id, p_active: false })
    const last = signed(key, '/rpc/post_sale', oneMilk(header))
    expect(await shop.owner.auth('/posting', last)).toMatchObject({ shift_id: shift.id })
    const opening = signed(key, '/rpc/open_shift', { p_opening: 1 })
    await expect(shop.owner.auth('/posting', opening)).rejects.toMatchObject({ status: 403 })
    // The 23 is two single sales of 11.50, the one the cashier sent himself and the last signed
    // one. The large cart adds its total rounded to two places; the unsigned sale and the repeat
    // add nothing.
    const { total } = large.p_sale
    expect((await shifts())[shift.id]?.expected_balance).toBeCloseTo(23 + Math.round(total * 100) / 100, 2)
  })
})

describe('cash that no counted drawer answers for', () => {
  // With no shift opened in the last 30 days the loose cash code returns before it writes a log
  // line or a notice.
  it('is nothing new in a shop that opens no shifts', async () => {
    await sell(cashier, oneMilk())
    expect([await notices(), await logged('cash_without_shift')]).toEqual([[], []])
  })

  it('is told to those who manage once a day and person, with the sum, and to nobody who did it', async () => {
    const manager = await shop.as('manager')
    const [counted, uncounted] = [
      await open({ p_opened_at: ago(90) }, manager),
      await open({ p_opened_at: ago(80) }),
    ]
    // A closing without p_closing is logged as uncounted, but raises no notice by itself. Both
    // shifts have to exist first, since a shop without shifts is told nothing.
    await close(counted, { p_closing: 0 }, manager)
    await close(uncounted, {}, cashier)
    expect([await notices(), await logged('shift_uncounted')]).toMatchObject([[], [expect.any(String)]])
    await sell(cashier, oneMilk())
    const { id } = await newCustomer(shop)
    const payment = { id: randomUUID(), customer_id: id, amount: 20, payment_method: 'cash' }
    await cashier.rpc('post_customer_payment', { p_payment: payment })
    // The card sale brings no cash and leaves nothing unpaid, so the sum stays at 11.50 + 20 =
    // 31.50, in one notice that has grown.
    await sell(manager, oneMilk({ payment_method: 'card' }))
    expect(await notices()).toEqual(['cashier: 31.50'])
    // The manager's own cash opens a second notice, since there is one for each person and day.
    // The owner sees both, the manager only the cashier's. The log keeps a line per document,
    // hence three.
    await sell(manager, oneMilk())
    expect(await notices()).toHaveLength(2)
    expect(await notices(manager)).toEqual(['cashier: 31.50'])
    expect(await notices(cashier)).toEqual([])
    expect(await logged('cash_without_shift')).toHaveLength(3)
  })

  it('is a second drawer beside the first', async () => {
    // The second shift opens 60 minutes ago while the first still runs until now, which is the
    // overlap the log line states. The third opens after both are closed, so it must add neither a
    // line nor a notice.
    const [first, second] = [await open({ p_opened_at: ago(120) }), await open({ p_opened_at: ago(60) })]
    await close(first, { p_closing: 40 })
    await close(second, { p_closing: 0 })
    expect(await logged('shifts_overlapped')).toEqual([expect.stringContaining('60 دقيقة')])
    const next = await open({ p_opened_at: ago(0) })
    await close(next, { p_closing: 0 })
    expect([await logged('shifts_overlapped'), await notices()]).toMatchObject([
      { length: 1 },
      ['cashier: 40.00'],
    ])
  })

  // No opening is ever sent for either id. The sale of 90 minutes ago brings its shift into the
  // list, while the one of 5 minutes ago stays hidden because its opening may still be on the way.
  it('lies in a shift that only a queue has named: it is shown when nobody has opened it for an hour', async () => {
    const [fresh, old] = [randomUUID(), randomUUID()]
    for (const [shift_id, minutes] of [
      [fresh, 5],
      [old, 90],
    ] as const) {
      await sell(cashier, oneMilk({ shift_id, offline_synced: true, rung_at: ago(minutes) }))
    }
    expect(Object.keys(await shifts())).toEqual([old])
  })

  it('is what a sale leaves open without a customer: a discount by another name', async () => {
    await open()
    // Against a price of 11.50, the cashier is refused at 5 but may leave 0.50 open with 11. The
    // manager may leave 6.50 open, and both accepted sales are logged.
    const short = (paid: number, header: object = {}) => oneMilk({ paid, ...header })
    await expect(sell(cashier, short(5))).rejects.toMatchObject({
      message: expect.stringContaining('اختر العميل'),
    })
    await sell(cashier, short(11))
    const { id } = await sell(await shop.as('manager'), short(5))
    expect(await logged('sale_underpaid')).toHaveLength(2)

    const [line] = (await shop.owner.select('sale_items', { filters: { sale_id: `eq.${id}` } })) as {
      id: string
    }[]
    // Only the 5 that was paid goes back in cash, although the goods are worth 11.50. Paying out
    // the full total would hand over money the shop never received.
    const refund = await shop.owner.rpc('post_refund', {
      p_refund: { sale_id: id },
      p_items: [{ sale_item_id: String(line?.id), quantity: 1 }],
    })
    expect(refund).toMatchObject({ total: 11.5, cash: 5 })
  })
})

describe('behind a closing that still waits on its device', () => {
  const milks = (quantity: number, header: object) => saleOf([{ product: milk, quantity }], { ...header })
  // Looks up the sale line as the owner but posts as the given till. It takes the first line only,
  // so it suits sales of a single product.
  async function refund(till: ApiClient, p_refund: { sale_id: string; shift_id?: string }, quantity: number) {
    const filters = { sale_id: `eq.${p_refund.sale_id}` }
    const [line] = (await shop.owner.select('sale_items', { filters })) as { id: string }[]
    return till.rpc('post_refund', { p_refund, p_items: [{ sale_item_id: String(line?.id), quantity }] })
  }
  /** All that a till can do to a drawer, half an hour ago; pay and a refund need a line, and are of now. Together 1,710.50 less. */
  async function allKinds(till: ApiClient, sold: string, named: { shift_id?: string }) {
    // A function, so that each document gets an id of its own. The deposit below is spread from
    // the payment and therefore needs a new id again.
    const header = () => ({ id: randomUUID(), created_at: ago(30), ...named })
    const { id: customer_id } = await newCustomer(shop)
    await sell(till, milks(1, { ...named, rung_at: ago(30), offline_synced: true }))
    await sell(till, milks(2, { ...named, rung_at: ago(30) }))
    await till.rpc('post_expense', { p_expense: { ...header(), title: 'ثلج', amount: 7 } })
    const payment = { ...header(), customer_id, payment_method: 'cash' }
    await till.rpc('post_customer_payment', { p_payment: { ...payment, amount: 20 } })
    const deposit = { ...payment, id: randomUUID(), type: 'deposit' as const }
    await till.rpc('post_customer_payment', { p_payment: { ...deposit, amount: 100 } })
    const voucher = { account_code: '5201' }
    await till.rpc('post_voucher', { p_voucher: { ...header(), ...voucher, type: 'receipt', amount: 488 } })
    await till.rpc('post_voucher', { p_voucher: { ...header(), ...voucher, type: 'payment', amount: 2000 } })
    const pay = { user_id: await userOf(till), amount: 300, period: '2026-01', period_label: 'يناير' }
    await till.rpc('post_salary_payment', { p_pay: { ...pay, ...named } })
    // Four pieces go back for 46. In all: sales 34.50, payments 120 and the receipt 488 come in;
    // the expense 7, the voucher 2,000, pay 300 and this refund go out, which makes −1,710.50.
    await refund(till, { sale_id: sold, ...named }, 4)
  }

  it.each([
    ['none, and arrives before it, counts in no drawer', false, 'before'],
    ['none, and arrives after it, counts in no drawer', false, 'after'],
    ['the shift was in its drawer, whatever the clock of its till showed', true, 'before'],
  ] as const)('what names %s', async (_rule, isNamed, arrives) => {
    const till = await shop.as('manager', { vouchers: true, payroll: true })
    // The clock of a till that names it may even lie before the opening.
    const shift = await open({ p_opened_at: ago(isNamed ? 10 : 300), p_opening: 3000 }, till)
    const { id } = await sell(till, milks(4, { shift_id: shift.id, rung_at: ago(70) }))
    // The opening 3,000 and the sale of four for 46 make 3,046. Where the documents name the shift
    // their −1,710.50 belongs to it as well, leaving 1,335.50.
    const expected = isNamed ? 1335.5 : 3046
    const closing = () => close(shift, { p_closing: expected, p_closed_at: ago(isNamed ? 1500 : 60) }, till)
    if (arrives === 'after') await closing()
    await allKinds(till, id, isNamed ? { shift_id: shift.id } : {})
    // Arriving after the documents, the closing finds them booked in a shift that the server still
    // took for open, and has to take out those made behind its count.
    if (arrives === 'before') await closing()
    expect((await shifts())[shift.id]).toMatchObject({ expected_balance: expected, difference: 0 })
    // As after a closing with a line: of what somebody has paid in.
    expect(await notices()).toEqual(isNamed ? [] : ['manager: 154.50'])
    // The four are the two sales and the two customer payments: 11.50 + 23 + 20 + 100 = 154.50.
    // The receipt voucher is left out because its till named no drawer.
    expect(await logged('cash_without_shift')).toHaveLength(isNamed ? 0 : 4)
  })

  it('counts in the shift that was opened since, and what came between the two in neither', async () => {
    const till = await shop.as('manager')
    const first = await open({ p_opened_at: ago(300), p_opening: 100 }, till)
    const { id } = await sell(till, oneMilk({ shift_id: first.id, rung_at: ago(70) }))
    // Another till has a line, and serves a customer before the first one can send anything.
    await refund(till, { sale_id: id }, 1)
    const second = await open({ p_opened_at: ago(20), p_opening: 50 }, till)
    // Rung 25 minutes ago, after the first shift ended and before the second began, so it belongs
    // to neither and becomes the notice of 11.50.
    await sell(till, oneMilk({ rung_at: ago(25), offline_synced: true }))
    const closing = () => close(first, { p_closing: 111.5, p_closed_at: ago(60) }, till)
    await closing()
    await close(second, { p_closing: 38.5 }, till)
    // Sent again after a lost answer, it takes nothing out a second time.
    await closing()
    expect(await shifts()).toMatchObject({ [first.id]: { difference: 0 }, [second.id]: { difference: 0 } })
    expect(await notices()).toEqual(['manager: 11.50'])
  })

  it('stays out of a shift that was opened minutes later, also when that closing had a line', async () => {
    const first = await open({ p_opened_at: ago(300) })
    await close(first, { p_closing: 0, p_closed_at: ago(30) })
    // The opening count of 11.50 already contains the cash of the sale rung 5 minutes earlier.
    // Counting the sale here too would expect 23 and show 11.50 missing.
    const second = await open({ p_opened_at: ago(20), p_opening: 11.5 })
    await sell(cashier, oneMilk({ rung_at: ago(25), offline_synced: true }))
    await close(second, { p_closing: 11.5 })
    expect(await shifts()).toMatchObject({ [first.id]: { difference: 0 }, [second.id]: { difference: 0 } })
  })

  // The shift opens now, yet its closing and the expense are dated an hour back. The expense
  // arrives last and still counts because it names the shift: 100 − 7 = 93.
  it('takes what names it also after its closing, by the slow clock of the till that has closed it', async () => {
    const shift = await open({ p_opening: 100 }, shop.owner)
    await close(shift, { p_closing: 93, p_closed_at: ago(60) }, shop.owner)
    const p_expense = { id: randomUUID(), title: 'ثلج', amount: 7, shift_id: shift.id, created_at: ago(61) }
    await shop.owner.rpc('post_expense', { p_expense })
    expect(await shifts()).toMatchObject({ [shift.id]: { difference: 0 } })
  })

  it.each(['before', 'after'])(
    'sales of the shift and later ones, voided %s it arrives, are paid back by whoever voids them',
    async (order) => {
      const [shift, other] = [await open({ p_opened_at: ago(300) }), await open({}, shop.owner)]
      // The first sale lies before the closing of 60 minutes ago and is in its count of 11.50. The
      // second, for 23, was rung after it and becomes the cashier's notice, even though it is
      // voided.
      const sales = [
        await sell(cashier, oneMilk({ shift_id: shift.id, rung_at: ago(90), offline_synced: true })),
        await sell(cashier, milks(2, { rung_at: ago(30), offline_synced: true })),
      ]
      const closing = () => close(shift, { p_closing: 11.5, p_closed_at: ago(60) })
      if (order === 'after') await closing()
      for (const { id } of sales) {
        // Both presses share one key, so the second is a repeat even though it names no shift. The
        // owner's drawer pays each void once: −11.50 − 23 = −34.50.
        const key = randomUUID()
        const press = (shift_id: string | null) =>
          shop.owner.rpc('void_sale', { p_sale_id: id, p_till: { shift_id } }, undefined, key)
        await press(other.id)
        // The answer was lost, and the till has left its shift by now.
        await press(null)
      }
      if (order === 'before') await closing()
      expect(await shifts()).toMatchObject({
        [shift.id]: { difference: 0 },
        [other.id]: { expected_balance: -34.5 },
      })
      expect(await notices()).toEqual(['cashier: 23.00'])
    },
  )

  it('leaves alone what was in its drawer: paid back just before, by a slow clock, or booked by an older server', async () => {
    const till = await shop.as('manager')
    const shift = await open({ p_opened_at: ago(300), p_opening: 100 }, till)
    const { id } = await sell(till, milks(2, { shift_id: shift.id }))
    await refund(till, { sale_id: id }, 1)
    await sell(till, milks(3, { rung_at: ago(1) }))
    // Clears unnamed_at on the sale of three pieces, found by its amount of 34.50, which no other
    // tender of this shift has.
    await database().platform(
      (db) =>
        db.rows`update store.tenders set unnamed_at = null where shift_id = ${shift.id} and amount = 34.5`,
    )
    // The closing is dated 7 minutes ago, earlier than all three documents, and still keeps them:
    // 100 + 23 − 11.50 + 34.50 = 146.
    await close(shift, { p_closing: 146, p_closed_at: ago(7) }, till)
    expect((await shifts())[shift.id]).toMatchObject({ difference: 0 })
  })
})
