/*
 * Checks that cutting a sale down to what stays after posting loses none of the documents and
 * dishes it paid, by comparing what `documentsPaid` and the food order say before and after
 * `postedSale`.
 */
import { expect, it } from 'vitest'
import type { QueuedSale } from '#src/core/sync-status.ts'
import { documentsPaid, postedSale } from './queued-sale.ts'

it.each([
  ['the document that handed the cart over', { source_document: { kind: 'repair', id: 't1' } }, ['t1']],
  [
    'a visit beside it',
    { source_document: { kind: 'preorder', id: 'p1' }, meta: { appointment_id: 'a1' } },
    ['a1', 'p1'],
  ],
  [
    'all visits that are listed, and no other',
    {
      source_document: { kind: 'appointment', id: 'a1' },
      meta: { appointment_id: 'a3', appointment_ids: ['a2', 'a3'] },
    },
    ['a2', 'a3'],
  ],
  ['no document that may be sold again', { source_document: { kind: 'prescription', id: 'r1' } }, []],
])('a sale pays %s, also once it is posted', (_case, sale, paid) => {
  // Ids come in the order of `paidAsWhole`, not of the sale: a1 precedes p1 because appointments
  // are looked up before preorders.
  expect(documentsPaid(sale)).toEqual(paid)
  // `source_document` and the ids in `meta` are dropped by now, so the answer rests on
  // `paid_documents` alone.
  expect(documentsPaid(postedSale({ sale, items: [] } as unknown as QueuedSale).sale)).toEqual(paid)
})

it('a posted sale still names the dishes that it paid, and nothing else of its order', () => {
  const dishes = [{ id: 'tea', pieces: 2 }]
  const seen = { table_id: 't1', items: [{ id: 'soup', dish: 'p1 بلا ملح', quantity: 1 }] }
  const posted = postedSale({
    sale: { food_order: { customer_name: 'سعد', seen } },
    items: [{ quantity: 2, unit_price: 5, meta: { dishes, note: 'لسعد' } }],
  } as unknown as QueuedSale)
  expect(posted.sale.food_order).toEqual({ seen: { items: [{ id: 'soup', quantity: 1 }] } })
  // `toEqual` passes over undefined members, here `free_qty`.
  expect(posted.items).toEqual([{ quantity: 2, meta: { dishes } }])
})
