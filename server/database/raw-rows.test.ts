/*
 * Builds PostgreSQL server messages by hand and plays them through a stream in pieces of several
 * sizes. Rows of the diverted statements must reach their takers, and all other bytes the driver,
 * in order.
 */
import { PassThrough } from 'node:stream'
import { expect, it } from 'vitest'
import { divertRows } from './raw-rows.ts'

/**
 * The length counts its own four bytes but not the type: a body of one byte gives 5, in a message
 * of 6.
 */
function message(type: string, body: Buffer = Buffer.alloc(0)): Buffer {
  const head = Buffer.from(`${type}0000`)
  head.writeInt32BE(body.length + 4, 1)
  return Buffer.concat([head, body])
}

function row(text: string): Buffer {
  const value = Buffer.from(text)
  const head = Buffer.alloc(6)
  head.writeInt16BE(1)
  head.writeInt32BE(value.length, 2)
  return message('D', Buffer.concat([head, value]))
}

const ready = message('Z', Buffer.from('T'))
const opening = [message('C', Buffer.from('BEGIN\0')), row('settings'), ready]
const count = [message('1'), message('T', Buffer.alloc(30)), row('2'), message('C'), ready]
const rows = [message('2'), row('{"a":"منتج"}'), row(`{"b":"${'x'.repeat(90)}"}`), message('C'), ready]
const later = [message('S', Buffer.from('a notice')), row('for the driver'), ready]

it.each([1, 3, 7, 40, 100, 10_000])('sorts messages that arrive in pieces of %i bytes', (size) => {
  const stream = new PassThrough()
  const toDriver: Buffer[] = []
  stream.on('data', (bytes: Buffer) => toDriver.push(Buffer.from(bytes)))
  const taken: string[] = ['', '']
  // Latin1 keeps one character per byte, so an Arabic letter cut between two pieces survives until
  // the whole is decoded as UTF-8.
  const take = (index: number) => (bytes: Buffer) => {
    taken[index] += bytes.toString('latin1')
  }
  divertRows(stream, [null, take(0), take(1)])

  const all = Buffer.concat([...opening, ...count, ...rows, ...later])
  for (let at = 0; at < all.length; at += size) {
    stream.emit('data', Buffer.from(all.subarray(at, at + size)))
  }
  const records = Buffer.from(taken[1] ?? '', 'latin1').toString()
  // A separator comes before every row, the first included: ",2" loses it and parses as [2].
  expect(JSON.parse(`[${taken[0]?.slice(1)}]`)).toEqual([2])
  expect(JSON.parse(`[${records.slice(1)}]`)).toEqual([{ a: 'منتج' }, { b: 'x'.repeat(90) }])
  const others = [...count, ...rows].filter((one) => !one.toString('latin1').startsWith('D'))
  expect(Buffer.concat(toDriver)).toEqual(Buffer.concat([...opening, ...others, ...later]))
})
