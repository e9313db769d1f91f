/*
 * Runs nine jobs of three stores through a line with four places, at most two per store, and ends
 * them by hand one at a time. The names begun since the last look show whose turn came.
 */
import { expect, it } from 'vitest'
import { fairLine } from './fair-line.ts'

it('leaves half of the places to the others, and calls those who wait in turn', async () => {
  const line = fairLine(4, 2)
  const begun: string[] = []
  const ends = new Map<string, () => void>()
  const ask = (name: string) =>
    line(name.slice(0, 1), () => {
      begun.push(name)
      return new Promise<void>((resolve, reject) => {
        ends.set(name, name.endsWith('!') ? () => reject(new Error('refused')) : resolve)
      })
    })
  const end = async (name: string) => {
    ends.get(name)?.()
    await new Promise(setImmediate)
    return begun.splice(0).join(' ')
  }
  const asked = ['a1', 'a2!', 'a3', 'a4', 'a5', 'b1', 'b2', 'b3', 'c1'].map(ask)
  // Listens before a2! fails, since a rejection without a handler would fail the run.
  const refused = expect(asked[1]).rejects.toThrow('refused')
  expect(await end('')).toBe('a1 a2! b1 b2')
  expect(await end('a1')).toBe('a3')
  expect(await end('b1')).toBe('b3')
  // A failure frees its place like any other end.
  expect(await end('a2!')).toBe('c1')
  await refused
  expect(await end('b2')).toBe('a4')
  // One place is free, but a3 and a4 already fill a's share of two.
  expect(await end('c1')).toBe('')
  expect(await end('a3')).toBe('a5')
})
