/*
 * Checks that visits use up the cart's pieces in list order, and that a visit without a product
 * stays in any case.
 */
import { expect, it } from 'vitest'
import { visitsInCart } from './cart-patient.ts'

const visits = [
  { id: 'exam', productId: 'p1' },
  { id: 'cleaning', productId: 'p2' },
  { id: 'second exam', productId: 'p1' },
  { id: 'by hand', productId: null },
].map((visit) => ({ ...visit, doctorId: null, doctorName: null }))

// With one piece of p1, the first exam takes it and the second finds 0 left.
it.each([
  ['each with a piece of its own', { p1: 2, p2: 1 }, ['exam', 'cleaning', 'second exam', 'by hand']],
  ['no second one for the same piece', { p1: 1, p2: 1 }, ['exam', 'cleaning', 'by hand']],
  ['none whose service was taken out again', { p2: 1 }, ['cleaning', 'by hand']],
])('a sale closes the visits whose service it holds: %s', (_rule, cart, expected) => {
  const lines = Object.entries(cart).map(([productId, quantity]) => ({ productId, quantity }))
  expect(visitsInCart(visits, lines).map(({ id }) => id)).toEqual(expected)
})
