/*
 * Runs bank reconciliation against real test stores, from importing a bank's lines to matching
 * them, posting what the books lack and closing the statement. The helpers book entries on account
 * 1102 and open statements for it, with days counted back from today. Each test starts its own
 * store, and within a test the steps build on one another, so moving one changes the figures
 * expected after it. Several tests end by asking the harness for faults in the books.
 */
import { expect, it } from 'vitest'
import { addDays } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { cashBankService } from '#src/domain/accounting/cash-bank.ts'
import { faultsInBooks, lockUntil } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { bankReconciliationService as bank } from './bank-statements.ts'

/**
 * Taken once, so that all relative days in these tests count from the same date.
 */
const today = todayIso()
const daysAgo = (days: number) => todayIso(addDays(today, -days))

/**
 * Signed like a bank line: 50 debits 1102 and credits 3101, while -200 credits 1102 with 200 and
 * debits 3101. The unused side of each line is 0.
 */
const book = ({ owner }: TestStore, amount: number, day = today, description = 'حركة') =>
  owner.rpc('post_journal_entry', {
    p_entry: { description, posting_date: day },
    p_lines: [
      { account_code: '1102', debit: Math.max(amount, 0), credit: Math.max(-amount, 0) },
      { account_code: '3101', debit: Math.max(-amount, 0), credit: Math.max(amount, 0) },
    ],
  })

/**
 * The period covers the last 30 days unless `from` says otherwise, so an entry of 40 days ago lies
 * before it.
 */
const newStatement = ({ owner }: TestStore, opening: number, closing: number, from = daysAgo(30)) =>
  bank.createStatement(owner, {
    accountCode: '1102',
    name: null,
    from,
    to: today,
    opening,
    closing,
    notes: null,
  })

const line = (date: string, amount: number, description: string | null = null) => ({
  date,
  amount,
  description,
  reference: null,
})

it('a month comes in, is matched, gets its fee and is closed for good', async () => {
  const store = await newStore()
  const { owner } = store
  // The books come to 1000 + 3 × 50 - 200 = 950.
  await book(store, 1000, daysAgo(40))
  for (const days of [10, 9, 4]) await book(store, 50, daysAgo(days))
  await book(store, -200, daysAgo(20))
  // The closing balance fits the four rows below: 1000 - 200 + 50 + 50 - 5 = 895.
  const { id } = await newStatement(store, 1000, 895)
  const rows = [
    line(daysAgo(21), -200, 'إيجار'),
    line(daysAgo(9), 50),
    line(daysAgo(9), 50),
    line(daysAgo(2), -5, 'رسوم'),
  ]
  // Two equal deposits of one day are two lines, not a repeat of one.
  expect(await bank.importLines(owner, id, rows)).toBe(4)
  // The same file again, now with a third deposit of that day.
  expect(await bank.importLines(owner, id, [...rows, line(daysAgo(9), 50)])).toBe(1)
  // The shorter file brings nothing new and takes nothing away: the statement keeps its five
  // lines.
  expect(await bank.importLines(owner, id, rows)).toBe(0)

  // The rent pairs with an entry one day off, and two deposits with those of 9 and 10 days ago.
  // The third deposit is five days from the last free entry, beyond the default window of three,
  // and the fee has no entry at all.
  expect(await bank.autoMatch(owner, id)).toBe(3)
  const open = await bank.unreconciledLedger(owner, '1102', today)
  expect(
    open.map(({ entry_date, signed_amount, total_count }) => [entry_date, signed_amount, total_count]),
  ).toEqual([
    [daysAgo(4), 50, 2],
    [daysAgo(40), 1000, 2],
  ])
  // Unmatched bank lines are 50 - 5 = 45. The adjusted book is 950 - 50 + 45 = 945, and the
  // difference 895 - 945 = -50. The 1000 booked before the period is not counted as outstanding.
  expect(await bank.summary(owner, id)).toEqual({
    bookBalance: 950,
    outstandingLedger: 50,
    unmatchedStatement: 45,
    adjustedBook: 945,
    statementClosing: 895,
    difference: -50,
    matchedCount: 3,
    unmatchedCount: 2,
  })
  await expect(bank.close(owner, id)).rejects.toMatchObject({ status: 409, code: 'not_balanced' })

  // The third deposit, the only line of 50 still without a pair.
  const extra = (await bank.statementLines(owner, id)).find(
    (one) => !one.matched_line_id && one.amount === 50,
  )
  // `open[1]` is the entry of 1000, and a pair must agree in amount.
  await expect(bank.match(owner, extra?.id ?? '', open[1]?.line_id ?? '')).rejects.toMatchObject({
    code: 'amounts_differ',
  })
  // By hand the five days between the two do not matter. The pair is then undone and the line
  // deleted, since the bank's closing balance knows only two deposits.
  await bank.match(owner, extra?.id ?? '', open[0]?.line_id ?? '')
  await bank.unmatch(owner, extra?.id ?? '')
  await bank.deleteLine(owner, extra?.id ?? '')
  const fee = (await bank.statementLines(owner, id)).find(({ amount }) => amount === -5)
  // Posting also matches the line to its new entry, which is why four are matched below. The books
  // now hold 945, less the 50 still outstanding: 895, as the bank says.
  const entry = await bank.postEntryForLine(owner, fee?.id ?? '', '5201', null)
  expect(entry).toMatchObject({ total_debit: 5, posting_date: daysAgo(2) })
  expect(await bank.summary(owner, id)).toMatchObject({ difference: 0, matchedCount: 4, unmatchedCount: 0 })

  await bank.close(owner, id)
  const closed = { status: 409, message: 'الكشف مُقفَل — لا يقبل التعديل' }
  // The last change claims that the statement is open, to get past the check in `updateStatement`
  // and reach the store's own refusal. The others carry no status and are refused there directly.
  for (const change of [
    () => bank.close(owner, id),
    () => bank.autoMatch(owner, id),
    () => bank.importLines(owner, id, rows),
    () => bank.addLine(owner, id, line(today, 1)),
    () => bank.unmatch(owner, fee?.id ?? ''),
    () => bank.deleteLine(owner, fee?.id ?? ''),
    () => bank.deleteStatement(owner, id),
    () => bank.updateStatement(owner, { id, status: 'open' }, { closing: 1 }),
  ])
    await expect(change()).rejects.toMatchObject(closed)
  expect(await faultsInBooks(store.id)).toEqual([])
})

it('a file over several months gives each statement its own rows', async () => {
  const { owner } = await newStore()
  const month = (from: string, to: string) =>
    bank.createStatement(owner, {
      accountCode: '1102',
      name: null,
      from,
      to,
      opening: 0,
      closing: 0,
      notes: null,
    })
  const [april, may] = [await month('2026-04-01', '2026-04-30'), await month('2026-05-01', '2026-05-31')]
  // Each statement takes the row inside its own period, with the first and last day included. The
  // row of June belongs to neither.
  const file = [line('2026-04-30', 10), line('2026-05-01', 20), line('2026-06-01', 30)]
  expect(await bank.importLines(owner, april.id, file)).toBe(1)
  expect(await bank.importLines(owner, may.id, file)).toBe(1)
  expect(await bank.statementLines(owner, may.id)).toMatchObject([{ amount: 20 }])
})

it('what was booked and taken back waits for no statement, unless a bank shows both', async () => {
  const store = await newStore()
  const { owner } = store
  await book(store, 70, daysAgo(3), 'الصحيح')
  // The same amount as the right entry, so that only the reversal tells them apart.
  const wrong = (await book(store, 70, daysAgo(2), 'خطأ')) as { id: string }
  await owner.rpc('reverse_journal_entry', { p_entry_id: wrong.id })
  const { id } = await newStatement(store, 0, 70)
  // Without `like` this lists what waits for a statement; with it, every unconfirmed line of that
  // amount, reversed ones too.
  const open = async (like: { amount: number; date: string } | null = null) =>
    (await bank.unreconciledLedger(owner, '1102', today, { like })).map(({ signed_amount, total_count }) => [
      signed_amount,
      total_count,
    ])
  // The count on the account's card has to agree with the list of waiting lines.
  const onCard = async () =>
    (await cashBankService.accounts(owner)).find(({ code }) => code === '1102')?.unreconciled_count
  expect([await open(), await onCard()]).toEqual([[[70, 1]], 1])
  // Both entries of 70 are found, the right one and the reversed one; the reversal itself is -70.
  expect(await open({ amount: 70, date: today })).toHaveLength(2)

  await bank.importLines(owner, id, [line(daysAgo(2), 70), line(daysAgo(1), -70)])
  // The 70 goes to the right entry though the reversed one is of the very same day, and the -70
  // gets no pair, because reversed entries are left out of automatic matching.
  expect(await bank.autoMatch(owner, id)).toBe(1)
  expect(await open()).toEqual([])
  // The bank has moved the money and sent it back: once one of the two is confirmed, the other waits too.
  const [, back] = await bank.statementLines(owner, id)
  // A reversal is reachable only by asking for its amount.
  const [reversal] = await bank.unreconciledLedger(owner, '1102', today, {
    like: { amount: -70, date: today },
  })
  await bank.match(owner, String(back?.id), String(reversal?.line_id))
  // With the reversal confirmed, the wrong entry of 70 has lost its counterpart and waits like any
  // other.
  expect([await open(), await onCard()]).toEqual([[[70, 1]], 1])
  expect(await faultsInBooks(store.id)).toEqual([])
})

it('the balance that the books began with waits for no statement, and is found by its amount', async () => {
  const store = await newStore()
  const { owner } = store
  await owner.rpc('post_opening_entry', { p_balances: { 1102: 900 }, p_posting_date: daysAgo(9) })
  await book(store, 50, daysAgo(3))
  const open = async (like: { amount: number; date: string } | null = null) =>
    (await bank.unreconciledLedger(owner, '1102', today, { like })).map(({ signed_amount, total_count }) => [
      signed_amount,
      total_count,
    ])
  // Only the later 50 waits; the opening 900 is not listed.
  expect(await open()).toEqual([[50, 1]])
  expect(await open({ amount: 900, date: today })).toEqual([[900, 1]])
  // A bank that shows it as its first line may still have it.
  const { id } = await newStatement(store, 0, 900)
  await bank.importLines(owner, id, [line(daysAgo(9), 900)])
  const [[first], [opening]] = [
    await bank.statementLines(owner, id),
    await bank.unreconciledLedger(owner, '1102', today, { like: { amount: 900, date: today } }),
  ]
  // Matching by hand accepts the opening line, and the list of waiting lines stays as it was.
  await bank.match(owner, String(first?.id), String(opening?.line_id))
  expect(await open()).toEqual([[50, 1]])
})

it('two people who press at once get one posting and one refusal in words', async () => {
  const store = await newStore()
  const { owner } = store
  // A second user of the same store, so that the calls below come from two sessions.
  const accountant = await store.as('admin')
  await book(store, 70)
  const { id } = await newStatement(store, 0, 140)
  // Two bank lines but one entry in the books, so both users will reach for the same entry.
  await bank.importLines(owner, id, [line(today, 70, 'أ'), line(today, 70, 'ب')])
  const [first, second] = await bank.statementLines(owner, id)
  const [booked] = await bank.unreconciledLedger(owner, '1102', today)
  // Waits for both calls and sorts the results, because either of them may win.
  const outcome = async (...calls: Promise<unknown>[]) =>
    (await Promise.allSettled(calls))
      .map((one) => (one.status === 'rejected' ? one.reason.code : 'done'))
      .sort()

  expect(
    await outcome(
      bank.match(owner, first?.id ?? '', booked?.line_id ?? ''),
      bank.match(accountant, second?.id ?? '', booked?.line_id ?? ''),
    ),
  ).toEqual(['already_matched', 'done'])
  // Whichever line lost the race above is the one still free.
  const open = (await bank.statementLines(owner, id)).find((one) => !one.matched_line_id)
  expect(
    await outcome(
      bank.postEntryForLine(owner, open?.id ?? '', '4102', null),
      bank.postEntryForLine(accountant, open?.id ?? '', '1101', null),
    ),
  ).toEqual(['already_matched', 'done'])
  // The refused call must leave no entry behind.
  expect(await owner.count('journal_entries', { source_type: 'eq.bank_statement' })).toBe(1)
  expect(
    await outcome(
      bank.importLines(owner, id, [line(today, 9)]),
      bank.importLines(accountant, id, [line(today, 9)]),
    ),
  ).toEqual(['done', 'done'])
  // Both imports succeed, but the line is added once: two lines from before and one new.
  expect(await bank.statementLines(owner, id)).toHaveLength(3)
  await bank.deleteStatement(owner, id)
  // Deleting the statement frees its pairs: the entry of 70 and the one posted from the bank line
  // both wait again.
  expect(await bank.unreconciledLedger(owner, '1102', today)).toHaveLength(2)
})

it('takings that were brought to the bank leave the cash box, on the first open day', async () => {
  const store = await newStore()
  const { owner } = store
  const { id } = await newStatement(store, 0, 300)
  await bank.importLines(owner, id, [line(daysAgo(9), 300)])
  const [deposit] = await bank.statementLines(owner, id)
  // The deposit's own day, nine days ago, now falls in the locked period.
  await lockUntil(store.id, daysAgo(5))
  // An entry needs a counter account other than the statement's own 1102; the other three codes
  // are refused as well.
  for (const counter of ['1102', '2101', '1104', '9999'])
    await expect(bank.postEntryForLine(owner, deposit?.id ?? '', counter, null)).rejects.toMatchObject({
      status: 400,
    })
  const entry = await bank.postEntryForLine(owner, deposit?.id ?? '', '1101', 'إيداع الصندوق')
  // The books are locked up to five days ago, so the entry moves to the day after.
  expect(entry.posting_date).toBe(daysAgo(4))
  // Money that reached the bank left 1101, which held nothing before.
  expect(await bank.bookBalanceBefore(owner, '1101', today)).toBe(-300)
  expect(await faultsInBooks(store.id)).toEqual([])
  // Whoever chose the wrong account takes the entry back in the journal.
  await bank.unmatch(owner, deposit?.id ?? '')
  await owner.rpc('reverse_journal_entry', { p_entry_id: entry.id })
  // The far date takes in the reversal, whatever day it was posted on.
  expect(await bank.bookBalanceBefore(owner, '1101', '2999-01-01')).toBe(0)
})

it('who may not reconcile sees no statement and changes none', async () => {
  const store = await newStore()
  const cashier = await store.as('cashier')
  // The statement exists, so the refusals below depend on who asks and not on what is asked for.
  const { id } = await newStatement(store, 0, 0)
  await expect(bank.listStatements(cashier, '1102')).rejects.toMatchObject({ status: 403 })
  await expect(bank.close(cashier, id)).rejects.toMatchObject({ status: 403 })
})
