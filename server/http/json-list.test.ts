/*
 * Checks jsonList on both sides of its one-megabyte limit: shorter lists come back as whole bytes,
 * longer ones as a stream that must parse to the same rows.
 */
import { expect, it } from 'vitest'
import { jsonList } from './json-list.ts'

/**
 * 30,000 rows with at least ten repeats of eight UTF-8 bytes come to over 2.4 million bytes, past
 * the limit; three rows stay far below it.
 */
const rowsOf = (count: number, length: number) =>
  Array.from({ length: count }, (_, index) => ({ index, text: 'صنف a'.repeat(length + (index % 7)) }))

it.each([
  ['no rows', [], false],
  ['a few', rowsOf(3, 2), false],
  ['more than is kept back', rowsOf(30_000, 10), true],
])('writes %s as one list', async (_what, rows, isStreamed) => {
  const body = await jsonList(async (add) => {
    for (const row of rows) add(Buffer.from(`,${JSON.stringify(row)}`))
  })
  expect(body instanceof ReadableStream).toBe(isStreamed)
  expect(await new Response(body).json()).toEqual(rows)
})

it('answers a failure as one, and breaks off when half the list has left already', async () => {
  const failing = (count: number) =>
    jsonList(async (add) => {
      for (const row of rowsOf(count, 10)) add(Buffer.from(`,${JSON.stringify(row)}`))
      throw new Error('lost')
    })
  await expect(failing(5)).rejects.toThrow('lost')
  await expect(new Response(await failing(30_000)).text()).rejects.toThrow('lost')
})
