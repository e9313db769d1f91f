/*
 * Checks how answers of the tax authority become verdicts, and which addresses are called. `fetch`
 * is replaced in each test, so nothing leaves the process, and submit runs through its real
 * request and parsing code.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { authorityAt } from './authority.ts'

// The stub replaces a global and would otherwise outlive its test.
afterEach(() => vi.unstubAllGlobals())

const document = { xml: '<Invoice/>', hash: 'h', uuid: 'u', isStandard: false }
const credentials = { token: 't', password: 'p' }

// Columns: status, body, isStandard, expected verdict, error messages. A 409 counts as accepted
// whatever its body says, while a 400 rejects only if it brings a reason: without one the document
// stays pending.
it.each([
  ['taken', 200, { reportingStatus: 'REPORTED' }, false, 'reported', []],
  [
    'taken with a warning',
    202,
    { validationResults: { warningMessages: [{ code: 'W', message: 'x' }] } },
    false,
    'warning',
    [],
  ],
  ['known already, since an answer was lost', 409, { message: 'Duplicate' }, true, 'cleared', []],
  ['refused, with the reason in any of its places', 400, { errors: ['no'] }, false, 'rejected', ['no']],
  [
    'from a unit that it does not know',
    401,
    { message: 'who?' },
    false,
    'pending',
    [expect.stringContaining('شهادة'), 'who?'],
  ],
  ['caught by a provider’s web page', 200, '<html>', false, 'pending', [expect.stringContaining('فاتورة')]],
  ['caught by one that says no', 400, '<html>', true, 'pending', [expect.stringContaining('فاتورة')]],
  ['met by a fault of its own', 500, 'not even JSON', false, 'pending', [expect.stringContaining('فاتورة')]],
])('a document that is %s', async (_what, status, answer, isStandard, expected, errors) => {
  vi.stubGlobal('fetch', async () => Response.json(answer, { status }))
  const verdict = await authorityAt('http://authority', 'sandbox').submit(credentials, {
    ...document,
    isStandard,
  })
  expect(verdict.status).toBe(expected)
  // Order counts too: for a 401 the store's own message comes before the authority's.
  expect(verdict.errors.map(({ message }) => message)).toEqual(errors)
})

it('while clearance is switched off, invoices to businesses are reported like all others', async () => {
  // Only the clearance address answers 303, which makes submit send the document again for
  // reporting.
  const asked = vi.fn(
    async (url: string) => new Response('{}', { status: url.includes('clearance') ? 303 : 200 }),
  )
  vi.stubGlobal('fetch', asked)
  await authorityAt('http://authority', 'production').submit(credentials, { ...document, isStandard: true })
  expect(asked.mock.calls.map(([url]) => url)).toEqual([
    'http://authority/core/invoices/clearance/single',
    'http://authority/core/invoices/reporting/single',
  ])
})
