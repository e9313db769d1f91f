/*
 * Runs validateTrackedLines against the real cart store, with a stubbed select for the server's
 * answers and a stubbed picker for the cashier's. Each check puts a single line in the cart, then
 * reads the returned problem text, or null, and in one case the serials written back to the store.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { type CartLine, newCartLine } from '#src/domain/cart/line.ts'
import { posProduct } from '#src/domain/catalogue/records.ts'
import { validateTrackedLines } from './tracked-lines.ts'

const line = (changes: Partial<CartLine>): CartLine => ({
  ...newCartLine(posProduct.parse({ id: 'p', name: 'هاتف' }), {
    price: 5,
    qty: 2,
    base: 5,
    manual: false,
    special: null,
  }),
  ...changes,
})
const serial = (id: string) => ({ id, serial: `SN-${id}`, product_id: 'p', status: 'in_stock' })
const batch = (qty: number, expiry_date: string | null) => ({
  id: `${qty}`,
  product_id: 'p',
  qty,
  expiry_date,
})

const select = vi.fn()
const pick = vi.fn()
const validate = (changes: Partial<CartLine>) => {
  cartStore.getState().setItems([line(changes)])
  return validateTrackedLines({ select } as unknown as ApiClient, pick)
}
beforeEach(() => {
  select.mockReset()
  // No answer from the cashier is the default, so a test that needs a pick has to set it.
  pick.mockReset().mockResolvedValue(null)
})

it('a piece that was sold meanwhile is asked for again', async () => {
  select.mockResolvedValue([serial('1'), serial('3')])
  const chosen = { trackSerial: true, serials: ['SN-1', 'SN-2'], serialIds: ['1', '2'] }
  // Only SN-1 of the two chosen is still in stock, so 1 of 2 matches and the picker is asked.
  expect(await validate(chosen)).toBe('يلزم اختيار 2 رقم تسلسلي للصنف "هاتف"')
  pick.mockResolvedValue([serial('1'), serial('3')])
  expect(await validate(chosen)).toBeNull()
  expect(cartStore.getState().items[0]).toMatchObject({ serials: ['SN-1', 'SN-3'], serialIds: ['1', '3'] })
})

it('half a telephone cannot be sold', async () => {
  select.mockResolvedValue([])
  expect(await validate({ trackSerial: true, quantity: 1.5 })).toContain('عدداً صحيحاً')
})

// Required is 3 + 1 free = 4; the batch without an expiry date counts as valid, the one from 2020
// only as expired.
it.each([
  ['with what has expired', [batch(3, null), batch(5, '2020-01-01')], '(المتاح 3، المنتهي 5)'],
  ['without', [batch(3, null)], '(المتاح 3 والمطلوب 4)'],
  ['enough', [batch(4, null)], null],
])('batches must hold the free pieces too: %s', async (_case, batches, problem) => {
  select.mockResolvedValue(batches)
  const answer = await validate({ trackBatch: true, quantity: 3, freeQty: 1 })
  if (problem) expect(answer).toContain(problem)
  else expect(answer).toBeNull()
})

it('without a connection the till sells on, with the numbers that the line has', async () => {
  // The offline error leaves no stock data: batches pass unchecked, and serials are judged by
  // count alone, 2 of 2 or 0 of 2.
  select.mockRejectedValue(new ApiError('لا اتصال', null, 'offline'))
  expect(await validate({ trackBatch: true })).toBeNull()
  expect(await validate({ trackSerial: true, serials: ['SN-1', 'SN-2'] })).toBeNull()
  expect(await validate({ trackSerial: true })).toContain('يلزم اختيار 2')
})
