/*
 * Feeds made-up errors to the translation of failures and checks two things for each: the status
 * that the caller gets, and whether the log hears of it. The same error can count as the caller's
 * mistake or as the server's own, depending on the request.
 */
import { expect, it, vi } from 'vitest'
import { failureOf } from './failure.ts'

/**
 * The severity marks an error as the database's; without it the code would be ignored.
 */
const fromDatabase = (code: string, message: string) =>
  Object.assign(new Error(message), { severity: 'ERROR', code })
const rpc = 'POST /rest/v1/rpc/post_sale'
const own = 'recurring entry'
const table = 'POST /rest/v1/products'

// 22P02 answers 400 both times, but is logged only for the procedure, which should have checked
// its input. 23503 is logged because the server posts by itself.
it.each([
  ['a value that the caller sent', table, fromDatabase('22P02', 'invalid input: "secret"'), 400, false],
  ['a value that our own statement made', rpc, fromDatabase('22P02', 'invalid input: "secret"'), 400, true],
  ['a missing value in our own insert', rpc, fromDatabase('23502', 'null value'), 400, true],
  ['a number that is taken', rpc, fromDatabase('23505', 'duplicate key'), 409, false],
  ['a text too long for its index', table, fromDatabase('54000', 'index row size'), 400, false],
  ['a statement that took too long', table, fromDatabase('57014', 'canceling statement'), 422, false],
  ['a connection that broke', rpc, new Error('Connection terminated unexpectedly'), 503, true],
  ['a database that can only be read', rpc, fromDatabase('25006', 'cannot execute INSERT'), 503, true],
  ['a record that is gone, when the server posts by itself', own, fromDatabase('23503', 'fk'), 409, true],
  ['anything else', rpc, new TypeError('x is undefined'), 500, true],
])('%s', (_what, request, error, status, isLogged) => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const asked = { id: 'ab12', store: 'noor', request, isOwnWork: request === own }
  expect(failureOf(error, asked).status).toBe(status)
  expect(log).toHaveBeenCalledTimes(isLogged ? 1 : 0)
  if (isLogged) expect(log.mock.lastCall?.[0]).toMatch(/^\d{4}-\d\d-\d\dT[\d:]{8}Z \[ab12\] noor /)
  // The message is cut at the colon before the quoted value, and the stack with it.
  expect(JSON.stringify(log.mock.calls)).not.toContain('secret')
  log.mockRestore()
})
