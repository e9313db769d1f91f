/*
 * Pins on plain values how stored settings are read, how they are written back and where a fiscal
 * year starts and ends.
 */
import { expect, it } from 'vitest'
import {
  defaultAcctSettings,
  fiscalYearOf,
  parseAcctSettings,
  serializeAcctSettings,
} from './acct-settings.ts'

it('what was saved badly falls back, setting by setting', () => {
  // The first key is the postings' copy, which isn't read back, and an empty code counts as none,
  // so `methodAccounts` stays empty.
  expect(parseAcctSettings({ 'acct.method.cash': '1110', 'acct.method_account.card': '' })).toEqual(
    defaultAcctSettings,
  )
  // '13' is clamped to 12, the time after the day is cut off, and nothing but '0' turns the
  // recurring posting off, so 'false' leaves it on.
  expect(
    parseAcctSettings({
      'acct.fiscal_year_start_month': '13',
      'acct.lock_date': '2025-01-31T00:00:00',
      'acct.auto_post_recurring': 'false',
      'acct.aging_basis': 'due',
      'acct.default_due_days': '0',
    }),
  ).toMatchObject({
    fiscalYearStartMonth: 12,
    lockDate: '2025-01-31',
    autoPostRecurring: true,
    agingBasis: 'due',
    defaultDueDays: 0,
  })
})

it('an account of a way to pay is written for the page and for the postings', () => {
  const written = serializeAcctSettings({ ...defaultAcctSettings, methodAccounts: { cash: '1110' } })
  expect(written).toMatchObject({
    'acct.method_account.cash': '1110',
    'acct.method.cash': '1110',
    'acct.method.card': '',
  })
  expect(parseAcctSettings(written).methodAccounts).toEqual({ cash: '1110' })
})

// The last row ends on 29 February because the end is day 0 of the starting month and 2024 is a
// leap year.
it.each([
  [4, '2025-03-31', '2024-04-01', '2025-03-31', '2024/2025'],
  [4, '2025-04-01', '2025-04-01', '2026-03-31', '2025/2026'],
  [1, '2025-07-05', '2025-01-01', '2025-12-31', '2025'],
  [3, '2024-01-15', '2023-03-01', '2024-02-29', '2023/2024'],
])('with month %i, %s lies in the year from %s', (month, today, start, end, label) => {
  expect(fiscalYearOf(month, today)).toEqual({ start, end, label })
})
