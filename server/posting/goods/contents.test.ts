/*
 * Checks what `takenFromShelf` takes for one unit of a product, written as a short text. The cases
 * share one catalogue, which contains a loop, and differ in product and stock.
 */
import { expect, it } from 'vitest'
import { type Contents, takenFromShelf } from './contents.ts'

const part = (product_id: string, qty: number) => ({ product_id, qty })
const contents = new Map<string, Contents>([
  ['box', { parts: [part('cake', 2), part('card', 1)], recipe: [] }],
  ['cake', { parts: [], recipe: [part('dough', 0.5), part('work', 1)] }],
  // Yesterday's dough goes into today's.
  ['dough', { parts: [], recipe: [part('flour', 2), part('starter', 0.1)] }],
  ['starter', { parts: [], recipe: [part('dough', 1)] }],
])

// In the third case a cake needs 0.5 dough, hence 1 flour and 0.05 starter. Starter leads back to
// dough, whose recipe is not opened twice, so 0.05 dough leaves as itself.
it.each([
  ['the shelf is enough', 'box', { cake: 5 }, 'cake 2, card 1'],
  ['one is there, one is baked', 'box', { cake: 1, dough: 9 }, 'cake 1, dough 0.5 used, card 1'],
  ['all is made anew', 'cake', {}, 'flour 1 used, dough 0.05 used'],
  ['goods that nobody can make leave all the same', 'card', { card: -3 }, 'card 1'],
  ['a service leaves nothing', 'work', {}, ''],
])('%s', (_case, productId, stock: Record<string, number>, taken) => {
  const names = ['box', 'cake', 'card', 'dough', 'flour', 'starter', 'work']
  // The box is a service, yet its parts leave, because parts are looked at before `is_service`.
  const products = new Map(
    names.map((id) => [id, { stock_qty: stock[id] ?? 0, is_service: id === 'work' || id === 'box' }]),
  )
  const leaving = takenFromShelf(
    [{ itemId: 'line', productId, quantity: 1, isUsedUp: false }],
    products,
    contents,
  )
  expect(
    leaving.map((piece) => `${piece.productId} ${piece.quantity}${piece.isUsedUp ? ' used' : ''}`).join(', '),
  ).toBe(taken)
})
