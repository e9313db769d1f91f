import { expect, it } from 'vitest'
import type { Interrupted } from './interrupted-store.ts'
import { noticeLines } from './notice-lines.ts'

const sale = (id: string, more: Partial<Interrupted>): Interrupted => ({
  id,
  state: 'done',
  message: `بيع ${id}`,
  total: `${id}.00`,
  sold: { saleId: id, invoiceNumber: `INV-${id}`, pending: false, warnings: [], duplicate: false },
  ...more,
})

it('sales of one fate share a line, which names each; what lies in the cart again stands alone', () => {
  const told = [
    sale('3', {}),
    sale('2', { state: 'refused' }),
    sale('1', {}),
    { id: 'r', state: 'done', message: 'مرتجع' } as const,
    sale('4', { state: 'unknown', sold: undefined }),
  ]
  expect(
    noticeLines(told).map(({ message, values = [], ones }) => [message, ...values, ones.map(({ id }) => id)]),
  ).toEqual([
    ['مبيعات انقطعت وهي مسجَّلة، فلا تُعِد إدخالها:', 'INV-1 (1.00)', 'INV-3 (3.00)', ['3', '1']],
    ['بيع 2', ['2']],
    ['مرتجع', ['r']],
    ['بيع 4', ['4']],
  ])
})
