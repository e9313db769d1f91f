/*
 * Pins down how loosely written part numbers, years and vehicles are read, and what a receipt
 * prints for them.
 */
import { expect, it } from 'vitest'
import fitmentReceiptLines from './receipt.ts'
import { fitmentYear, parseOemNumbers, partNumberKey, splitOemNumbers, vehicleLabel } from './vehicles.ts'

it('reads part numbers however they are separated, each once', () => {
  expect(splitOemNumbers('A1, b2;A1\nC3، D4؛')).toEqual(['A1', 'b2', 'C3', 'D4'])
  expect(parseOemNumbers('A1, A1')).toEqual(['A1'])
  // A list is trimmed and cleared of blanks, and its numbers become texts.
  expect(parseOemNumbers([' A1 ', '', null, 7])).toEqual(['A1', '7'])
  expect(parseOemNumbers({})).toEqual([])
  // A key keeps only Latin letters and digits, so dashes or an Arabic word alone give an empty
  // one.
  expect(['ab-12 ', '---', 'فلتر'].map(partNumberKey)).toEqual(['AB12', '', ''])
  expect([2015, '20-15', '', null].map(fitmentYear)).toEqual([2015, 2015, null, null])
})

// Covers the dash between words and plate, a plate alone, and the general word for an empty
// vehicle.
it.each([
  [{ make: 'Toyota', model: ' Corolla', year: '2015', plate: 'ABC 123' }, 'Toyota Corolla 2015 — ABC 123'],
  [{ plate: 'ABC 123' }, 'ABC 123'],
  [{}, 'مركبة'],
])('calls %j %s', (vehicle, label) => expect(vehicleLabel(vehicle)).toBe(label))

it.each([
  [{ make: 'Kia', year: 2015 }, ['المركبة: Kia 2015']],
  [{ year: '2015' }, undefined],
  [null, undefined],
])('prints the vehicle %j as %j', (vehicle, lines) => {
  const sale = { createdAt: '', paymentMethod: 'cash', items: [], meta: { vehicle } }
  // With no receipt line there is no first entry, hence the expected undefined.
  expect(fitmentReceiptLines(sale, { currency: {} as never, fmt: String })[0]?.lines).toEqual(lines)
})
