/*
 * Checks the journal through its public API against a test store: manual posting, refusals,
 * reversal, and the ledgers read from the result. The first group mostly shares one store, so its
 * entries pile up there and the tests assert on their own records. Tests that depend on dates,
 * closed periods or exact sums open a store of their own. Several end by asking for faults in the
 * books, where an empty list means that they hold together.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, describe, expect, it } from 'vitest'
import { addDays } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { newId } from '#src/core/new-id.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { accountsApi } from './accounts.ts'
import { journalEntriesApi, type ManualEntryInput } from './journal.ts'
import { accountingReportsApi } from './statements.ts'

let store: TestStore

beforeAll(async () => {
  store = await newStore()
})

/**
 * The input is spread last, so a test can replace the description or the date. Each call gets a
 * new key unless one is given, which makes repeated calls separate entries.
 */
const post = (input: Partial<ManualEntryInput> & Pick<ManualEntryInput, 'lines'>, key = newId()) =>
  journalEntriesApi.createManual(store.owner, { description: 'قيد تجربة', postingDate: null, ...input }, key)
/**
 * Money goes from the credited account to the debited one. By default that is a debit on 1102 and
 * a credit on 3101, of equal amounts.
 */
const move = (amount: number, from = '3101', to = '1102') => [
  { account_code: to, debit: amount, credit: 0 },
  { account_code: from, debit: 0, credit: amount },
]

describe('a manual entry', () => {
  it('is posted once however often its dialog sends it, and reversed once', async () => {
    const key = newId()
    // The extra 0.004 shows that amounts are rounded to two decimals: the totals come back as
    // 1000.
    const input = { lines: move(1000.004), description: 'زيادة رأس المال' }
    const posted = await post(input, key)
    expect(posted).toMatchObject({ total_debit: 1000, total_credit: 1000 })
    // The same key and input must give the same answer, entry number included, and not a second
    // entry.
    expect(await post(input, key)).toEqual(posted)

    const reversal = await journalEntriesApi.reverse(
      store.owner,
      { id: posted.id, description: `عكس قيد ${posted.entry_number}` },
      newId(),
    )
    expect(await journalEntriesApi.hasReversal(store.owner, posted.id)).toBe(true)
    expect(await journalEntriesApi.byId(store.owner, reversal.id)).toMatchObject({
      reversed_number: posted.entry_number,
      is_manual: false,
    })
    // A fresh key does not help here: the refusal comes from the entry having a reversal, not from
    // a repeated request.
    await expect(
      journalEntriesApi.reverse(store.owner, { id: posted.id, description: '' }, newId()),
    ).rejects.toMatchObject({ code: 'already_reversed' })
    expect(await faultsInBooks(store.id)).toEqual([])
  })

  it('goes to nobody but whom its account is for', async () => {
    const [customer] = (await store.owner.insert('customers', { name: 'سعد' })) as { id: string }[]
    const debt = { party_type: 'customer' as const, party_id: customer?.id ?? null }
    // The debit falls on 1103, the account that customers owe on. Only that line gets the party;
    // the capital line stays without one.
    const [asset, capital] = move(80, '3101', '1103')
    // Narrows the types, as indexed access may give undefined.
    if (!asset || !capital) throw new Error('Two lines')
    await post({ lines: [{ ...asset, ...debt }, capital] })
    // Posting the line also moved the customer's own balance. The whole list is compared, so this
    // store may hold no other customer at this point.
    expect(await store.owner.select('customers', { select: 'balance' })).toEqual([{ balance: 80 }])
    expect(await faultsInBooks(store.id)).toEqual([])
  })

  // Each row breaks one rule and names the code expected for it. In the unbalanced row, slice
  // keeps only the debit of the extra pair, so debits are 5.01 against credits of 5.
  it.each([
    ['an account of the stock', { lines: move(5, '3101', '1104') }, 'stock_account'],
    ['a later day', { lines: move(5), postingDate: todayIso(addDays(todayIso(), 2)) }, 'future_date'],
    ['sides that differ by a coin', { lines: [...move(5), ...move(0.01).slice(0, 1)] }, 'unbalanced'],
    ['an account that nobody has', { lines: move(5, '9999') }, 'unknown_account'],
    ['no amounts', { lines: move(0) }, 'empty_entry'],
  ])('is refused for %s', async (_rule, input, code) => {
    await expect(post(input)).rejects.toMatchObject({ code })
  })

  it('is refused for accounts that are stopped or have accounts under them', async () => {
    const row = { type: 'expense', is_system: false }
    await store.owner.insert('accounts', [
      { ...row, code: '5300', name: 'إدارية' },
      { ...row, code: '5399', name: 'قديم', is_active: false },
    ])
    // This child turns 5300 into a heading. It goes in after its parent, and from then on 5300 no
    // longer takes postings, while 5399 is refused for being inactive.
    await store.owner.insert('accounts', { ...row, code: '5301', name: 'قرطاسية', parent_code: '5300' })
    for (const code of ['5300', '5399']) {
      await expect(post({ lines: move(5, '1102', code) })).rejects.toMatchObject({
        code: 'account_not_postable',
      })
    }
    // The leaf under the refused heading does take the posting.
    await post({ lines: move(5, '1102', '5301') })
    expect((await accountsApi.byCode(store.owner, '5301'))?.parent_code).toBe('5300')
  })

  it('never stands in a chart that turns in a circle, whose sums would not end', async () => {
    const named = (code: string, parent_code: string) => ({ code, parent_code, name: code, type: 'expense' })
    // Two circles: an account that is its own parent, and two that are each other's parent and
    // arrive in one insert.
    for (const rows of [[named('5410', '5410')], [named('5411', '5412'), named('5412', '5411')]]) {
      await expect(store.owner.insert('accounts', rows)).rejects.toMatchObject({ status: 409 })
    }
    // A chain of the same shape that ends at an existing account is accepted, even with parent and
    // child in one insert.
    await store.owner.insert('accounts', [named('5413', '5201'), named('5414', '5413')])
    expect(await store.owner.rpc('trial_balance', { p_roll_up: true })).toEqual(
      expect.arrayContaining([expect.objectContaining({ code: '5414', parent_code: '5413' })]),
    )
  })

  it('is taken back on its own day while that is open', async () => {
    const shop = await newStore()
    const day = (back: number) => todayIso(addDays(todayIso(), -back))
    const book = (postingDate: string) =>
      journalEntriesApi.createManual(
        shop.owner,
        { description: 'رصيد', postingDate, lines: move(7) },
        newId(),
      )
    const takeBack = ({ id }: { id: string }) =>
      journalEntriesApi.reverse(shop.owner, { id, description: '' }, newId())
    // Both are posted before the period is closed, since the early one falls inside it.
    const [early, late] = [await book(day(9)), await book(day(3))]
    const p_period = { name: 'شهر', start_date: day(9), end_date: day(6) }
    const { id } = (await shop.owner.rpc('create_fiscal_period', { p_period })) as { id: string }
    await shop.owner.rpc('close_fiscal_period', { p_period_id: id })
    // Day 3 lies after the closed period of days 9 to 6, so the reversal keeps the entry's date.
    // The early entry's day is closed, and its reversal moves to today.
    expect(await takeBack(late)).toMatchObject({ posting_date: day(3) })
    expect(await takeBack(early)).toMatchObject({ posting_date: day(0) })
  })

  it('of a document is undone with the document', async () => {
    const id = randomUUID()
    const voucher = { id, type: 'payment' as const, amount: 50, account_code: '5201' }
    await store.owner.rpc('post_voucher', { p_voucher: voucher })
    const [entry] = await journalEntriesApi.bySource(store.owner, id)
    // The voucher names only the expense account; the credit on 1101 is added by the posting
    // itself.
    expect(entry?.lines.map((line) => [line.account_code, line.debit, line.credit])).toEqual([
      ['5201', 50, 0],
      ['1101', 0, 50],
    ])
    const reversal = journalEntriesApi.reverse(store.owner, { id: entry?.id ?? '', description: '' }, newId())
    await expect(reversal).rejects.toMatchObject({ code: 'not_manual' })
  })
})

describe('journal and ledgers', () => {
  it('are read page by page, with sums of all that match and a balance after each line', async () => {
    const shop = await newStore()
    const day = (back: number) => todayIso(addDays(todayIso(), -back))
    // Positive amounts raise 1102 against capital, negative ones lower it against 5201.
    const amounts = [700, -200, 30, -5, 1, 40, -8]
    for (const [index, amount] of amounts.entries()) {
      const lines = amount > 0 ? move(amount) : move(-amount, '1102', '5201')
      await journalEntriesApi.createManual(
        shop.owner,
        {
          description: index === 3 ? 'قرطاسية المكتب' : 'حركة',
          postingDate: day(20 - index * 2 + (index % 2)),
          lines,
        },
        newId(),
      )
    }
    // The entries fall on days 20, 19, 16, 15, 12, 11 and 8 before today. Starting at day 19
    // leaves out only the first, whose 700 becomes the opening balance.
    const from = day(19)
    const whole = await accountingReportsApi.ledger(shop.owner, '1102', { from })
    const balances = [700]
    for (const amount of amounts.slice(1)) balances.push((balances.at(-1) ?? 0) + amount)
    // Debits are 30 + 1 + 40 = 71, credits 200 + 5 + 8 = 213, and 700 + 71 - 213 gives 558.
    expect(whole).toMatchObject({ opening: 700, closing: 558, debit: 71, credit: 213, total_count: 6 })
    // Rows come newest first, so the balances, computed oldest first as 500, 530, 525, 526, 566
    // and 558, are reversed.
    expect(whole.rows.map((row) => row.running_balance)).toEqual(balances.slice(1).reverse())

    const paged = []
    for (let offset = 0; offset < 6; offset += 2) {
      paged.push(...(await accountingReportsApi.ledger(shop.owner, '1102', { from, limit: 2, offset })).rows)
    }
    // Running balances must not depend on where a page begins.
    expect(paged).toEqual(whole.rows)
    // What grows by credits stands above zero too.
    expect((await accountingReportsApi.ledger(shop.owner, '3101')).closing).toBe(771)

    const all = { from, to: null, types: [], search: '', limit: 100, offset: 0 }
    const lines = await journalEntriesApi.ledgerLines(shop.owner, all)
    // Six entries of two lines each make 12, and each side sums to 71 + 213 = 284.
    expect(lines).toMatchObject({ total_count: 12, debit: 284, credit: 284 })
    const pages = []
    // Pages of five cut through the middle of a two-line entry, so the order has to be fixed
    // within an entry too.
    for (let offset = 0; offset < 12; offset += 5) {
      pages.push(...(await journalEntriesApi.ledgerLines(shop.owner, { ...all, limit: 5, offset })).rows)
    }
    expect(pages).toEqual(lines.rows)
    const search = (text: string, types = all.types as []) =>
      journalEntriesApi.ledgerLines(shop.owner, { ...all, search: text, types })
    // The capital account's name matches on the three credit lines of 30, 1 and 40; their opposite
    // lines do not.
    expect(await search('رأس المال')).toMatchObject({ total_count: 3, credit: 71, debit: 0 })
    expect(await search('قرطاسية')).toMatchObject({ total_count: 2, debit: 5, credit: 5 })
    // The type filter leaves only the expense side of the same entry.
    expect(await search('قر', ['expense'] as never)).toMatchObject({ total_count: 1, debit: 5 })

    const found = await journalEntriesApi.list(shop.owner, { filter: { search: 'قرطاسية' } })
    expect(found).toMatchObject({ total: 1, rows: [{ description: 'قرطاسية المكتب' }] })
    const filter = { from, isManual: true, sourceType: 'manual' }
    // Newest first the amounts are 8, 40, 1, 5, 30, 200, so skipping four leaves the last two,
    // while the total still counts all six.
    expect(await journalEntriesApi.list(shop.owner, { filter, limit: 2, offset: 4 })).toMatchObject({
      total: 6,
      rows: [{ total_debit: 30 }, { total_debit: 200 }],
    })
  })
})
