/*
 * Posts a sale of two teas, then another under the same identifier, and checks what the second one
 * hears. A true repeat gets the first invoice number back. A changed one is refused with what is
 * booked, unless it was synced from a queue: then it gets the booked figures and a warning. The
 * cases share one store and its products.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

let shop: TestStore
let tea: TestProduct
let rice: TestProduct
beforeAll(async () => {
  shop = await newStore()
  tea = await newProduct(shop, { name: 'شاي' })
  rice = await newProduct(shop, { name: 'أرز' })
})

/** The sale of two teas in cash, and another one under its identifier. */
async function soldTwice(pieces: [TestProduct, number], header: object) {
  const first = saleOf([{ product: tea, quantity: 2 }])
  const { invoice_number } = await sell(shop.owner, first)
  const [product, quantity] = pieces
  const again = saleOf([{ product, quantity }], { ...header, id: first.p_sale.id })
  // The first sale is posted by now; the second waits for this call, so a test can expect its
  // refusal.
  return { invoice_number, again: () => sell(shop.owner, again) }
}

describe('a sale that comes again under its identifier', () => {
  it('hears the first answer', async () => {
    const { again, invoice_number } = await soldTwice([tea, 2], {})
    expect(await again()).toMatchObject({ invoice_number, duplicate: true, warnings: [] })
  })

  // The goods are functions because this table is built before `beforeAll` has set `tea` and
  // `rice`.
  it.each<[string, () => [TestProduct, number], object]>([
    ['with other goods of the same price', () => [rice, 2], {}],
    ['with another sum', () => [tea, 3], {}],
    ['paid in another way', () => [tea, 2], { payment_method: 'card' }],
    ['paid short', () => [tea, 2], { paid: 3 }],
  ])(
    '%s is refused and hears what is booked; from a queue it is a warning',
    async (_rule, pieces, header) => {
      const online = await soldTwice(pieces(), header)
      const booked = `${online.invoice_number} بمبلغ 23.00 نقداً: 2 × شاي`
      await expect(online.again()).rejects.toMatchObject({
        code: 'sale_changed',
        message: expect.stringContaining(booked),
      })
      // Even three teas sent late are answered with the booked total, 23.
      const late = await soldTwice(pieces(), { ...header, offline_synced: true })
      expect(await late.again()).toMatchObject({
        invoice_number: late.invoice_number,
        total: 23,
        warnings: [expect.stringMatching(/مرة أخرى بمبلغ .* والمسجَّل .* 2 × شاي/)],
      })
    },
  )
})
