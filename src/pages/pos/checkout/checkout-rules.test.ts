/*
 * Checks the rules of a payment from the settings to the keyboard: which methods are offered, how
 * the form opens, what is due, what stops a sale, and how a scanner is told from fingers. Nothing
 * is rendered; the functions are called directly with small carts, customers and key times. Two
 * helpers build the checkout rules and an opened form from defaults, so a case states only what
 * differs. Many cases use toMatchObject, which compares just the fields that are named.
 */
import { describe, expect, it } from 'vitest'
import { currencyByCode } from '#src/core/money.ts'
import { newFoodOrder } from '#src/domain/cart/cart-state.ts'
import { newCartLine } from '#src/domain/cart/line.ts'
import { posProduct } from '#src/domain/catalogue/records.ts'
import { customerTermsDays } from '#src/domain/customers/credit-terms.ts'
import { customer } from '#src/domain/customers/records.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { createScanWatch, keyRunOf, scannedPart } from '#src/ui/scan-watch.ts'
import { checkoutFigures } from './checkout-figures.ts'
import { type CheckoutForm, openingForm } from './checkout-form.ts'
import { readCheckoutRules } from './checkout-rules.ts'
import { checkoutTaxRows } from './checkout-summary.tsx'
import { dueDate, dueDayLabel } from './due-date.ts'
import { offeredMethods } from './payment-methods.ts'
import { highDebtBalance, lowStockProducts } from './sale-notices.ts'
import { checkoutBlockReason, linesAddedSince } from './sell-cart.ts'

/**
 * The given settings are spread last and may replace the country, too.
 */
const rulesOf = (settings: Record<string, string>, features = {}) =>
  readCheckoutRules({
    settings: { country: 'SA', ...settings },
    profile: { features } as never,
    tenant: null,
    currency: currencyByCode('SAR'),
  })

/**
 * The overrides replace whole entries: a case that passes rules must give all of them, the service
 * charge included.
 */
const opened = (more: Partial<Parameters<typeof openingForm>[0]> = {}): CheckoutForm =>
  openingForm({
    initialMethod: 'cash',
    autoConfirm: false,
    preselectedCustomerId: null,
    handoff: handoffStore.getState(),
    foodOrder: newFoodOrder(),
    rules: { isSudan: false, isFoodService: true, service: { pct: 0, scope: 'dine_in' } },
    ...more,
  })

describe('settings', () => {
  // Settings are texts. Missing, empty and unreadable ones fall back to 30 days, whereas a written
  // 0 is a real term and must not be taken for missing.
  it.each([
    [undefined, 30],
    ['', 30],
    ['x', 30],
    ['0', 0],
    ['14', 14],
  ])('a term of “%s” gives %i days', (default_due_days, days) => {
    // For undefined the key is left out altogether, as for a store that never set a term.
    expect(rulesOf({ ...(default_due_days !== undefined && { default_due_days }) }).defaultDueDays).toBe(days)
  })

  // A wallet needs a name; its number may be a JSON number. Entries without a name, entries of a
  // wrong kind and text that is no JSON offer no wallet, and the other methods stay.
  it.each([
    ['[{"name":"STC Pay","number":55}]', ['cash', 'card', 'credit', 'split', 'wallet']],
    ['[{"number":"1"}, 7, null]', ['cash', 'card', 'credit', 'split']],
    ['no list', ['cash', 'card', 'credit', 'split']],
  ])('wallets %s offer %j', (wallets, methods) => {
    expect(offeredMethods(rulesOf({ wallets })).map(({ id }) => id)).toEqual(methods)
  })

  it('a rate must be worth something', () => {
    // The dollar rate is a text and becomes the number 3.75. The euro has a rate of zero and the
    // last entry no code, so both are dropped.
    const exchange_rates = '[{"code":"USD","rate":"3.75"},{"code":"EUR","rate":0},{"rate":2}]'
    expect(rulesOf({ exchange_rates }).exchangeRates).toEqual([{ code: 'USD', rate: 3.75 }])
  })
})

describe('the dialog opens', () => {
  it('with the order’s number, person, address and delivery fee', () => {
    const order = {
      ...newFoodOrder(),
      orderNumber: 'ORD-5',
      customerName: 'سعد',
      phone: '055',
      orderType: 'delivery' as const,
      address: 'حي النخيل',
      deliveryFee: 12.5,
      notes: 'بلا بصل',
    }
    // The parts of the notes keep a fixed order: number, person, address, remark. The fee comes
    // from the order because the handoff brings none of its own.
    expect(opened({ foodOrder: order })).toMatchObject({
      notes: 'طلب ORD-5 — سعد (055) — العنوان: حي النخيل — بلا بصل',
      fee: '12.5',
      feeLabel: 'رسوم توصيل',
    })
  })

  it.each([
    ['the handed-over method', {}, 'split'],
    ['the pressed one when it pays at once', { autoConfirm: true, initialMethod: 'card' as const }, 'card'],
  ])('on %s', (_what, more, method) => {
    // Both cases get the same handed-over method. Only autoConfirm makes the form ignore it, since
    // the cashier has then already pressed a way to pay.
    const handoff = { ...handoffStore.getState(), paymentMethod: 'split' as const }
    expect(opened({ handoff, ...more }).method).toBe(method)
  })

  it('on a bank transfer where there are no cards', () => {
    const rules = { isSudan: true, isFoodService: false, service: { pct: 0, scope: 'all' as const } }
    // The card is asked for here, and the form turns it into a bank transfer because of isSudan.
    expect(opened({ initialMethod: 'card', rules }).method).toBe('bankak')
  })
})

// The scope decides by the kind of order: dine_in charges tables only, all charges a takeaway as
// well. Without a charge the values stay an empty object, with no percentage of zero in it.
it.each([
  ['a table pays for being served', 'dine_in', 'dine_in', { service_charge_pct: 10 }],
  ['nobody else does', 'dine_in', 'takeaway', {}],
  ['unless every bill does', 'all', 'takeaway', { service_charge_pct: 10 }],
] as const)('%s', (_rule, scope, orderType, values) => {
  const rules = { isSudan: false, isFoodService: true, service: { pct: 10, scope } }
  expect(opened({ rules, foodOrder: { ...newFoodOrder(), orderType } }).values).toEqual(values)
})

describe('amounts', () => {
  const product = posProduct.parse({ id: 'p', name: 'أرز' })
  // Three pieces at 100 make a subtotal of 300, on which most sums below rest.
  const line = {
    ...newCartLine(product, { price: 100, qty: 3, base: 100, manual: false, special: null }),
    taxRate: 15,
  }
  // The fraction of the points is there on purpose: only 100 whole ones can be redeemed.
  const person = customer.parse({ id: 'c', name: 'سعد', loyalty_points: 100.6 })
  // The price replaces only the unit price of the line, so a case can make the goods cheap enough
  // to limit the points.
  const figures = (form: Partial<CheckoutForm>, pointValue = 0, price = 100) =>
    checkoutFigures(
      { items: [{ ...line, unitPrice: price }], invoiceRuleDiscounts: [], coupon: null },
      { ...opened(), ...form },
      person,
      { decimals: 2, defaultTaxRate: 15, pointValue },
    )

  // Three pieces at 100 with 15 percent on top: 345.
  it.each([
    ['the paid amount follows what is due', {}, { due: 345, paid: 345 }],
    ['until it is typed', { paid: '٤٠٠' }, { due: 345, paid: 400 }],
    ['what is no number is never the amount due', { paid: 'x' }, { due: 345, paid: 0 }],
    ['an empty field is', { paid: '' }, { due: 345, paid: 345 }],
    ['on credit nothing is paid', { method: 'credit' as const, paid: '9' }, { due: 345, paid: 0 }],
    ['a negative discount is none', { invoiceDiscount: '-50' }, { due: 345, invoiceDiscount: 0 }],
    ['the fee is taxed too', { fee: '20' }, { due: 368, fee: 20 }],
    [
      'service comes on top of delivery, and is taxed',
      { fee: '20', values: { service_charge_pct: 10 } },
      { due: 402.5, fee: 50, serviceCharge: 30 },
    ],
    [
      'unless the cashier exempts the guests',
      { values: { service_charge_pct: 10, service_exempt: true } },
      { due: 345, fee: 0 },
    ],
    [
      'another party takes no more than all',
      { creditParty: { partyId: 'i', amount: 999 } },
      { total: 345, partyAmount: 345, due: 0 },
    ],
    [
      'a split is measured against what the customer owes',
      { method: 'split' as const, splitCash: '500', creditParty: { partyId: 'i', amount: 45 } },
      { due: 300, splitCash: 300, splitRest: 0, paid: 300 },
    ],
  ])('%s', (_rule, form, expected) => {
    // With service, 10 percent of 300 is 30; with the fee of 20 that makes 50, and 350 plus 15
    // percent is 402.50. In the split the other party bears 45 of 345, so 300 is due, and the
    // typed 500 in cash is cut down to that.
    expect(figures(form)).toMatchObject(expected)
  })

  it('points pay in whole ones, and never for more than the goods', () => {
    // Goods for 15 at 2 a point take 7 whole points, worth 14. The 1 that is left is taxed to
    // 1.15.
    expect(figures({ redeemPoints: 7 }, 2, 5)).toMatchObject({
      redeemable: 7,
      loyaltyDiscount: 14,
      due: 1.15,
    })
    // Goods for 12 take 6 points, although 100 are asked for and the customer has them.
    expect(figures({ redeemPoints: 100 }, 2, 4)).toMatchObject({ redeemPoints: 6 })
    // What another discount has paid already costs the customer no points.
    expect(figures({ redeemPoints: 100, invoiceDiscount: '200' }, 2)).toMatchObject({
      redeemPoints: 50,
      due: 0,
    })
    // The typed discount leaves 20 of 300, which 10 points pay.
    expect(figures({ redeemPoints: 100, invoiceDiscount: '280' }, 2)).toMatchObject({
      redeemPoints: 10,
      due: 0,
    })
  })

  it('what is scanned while a sale is on its way belongs to the next one', () => {
    const next = { ...line, lineId: 'next', quantity: 1 }
    const now = [{ ...line, quantity: 5 }, next]
    // The known line grew from 3 to 5, so 2 pieces are new; a line with an unknown id is new as a
    // whole.
    expect(linesAddedSince([line], now).map(({ lineId, quantity }) => [lineId, quantity])).toEqual([
      [line.lineId, 2],
      ['next', 1],
    ])
    expect(linesAddedSince([line], [line])).toEqual([])
    // What this customer was given stays with this customer.
    const given = { ...line, quantity: 12, unitPrice: 70, basePrice: 100, discount: 30, customerPrice: 70 }
    // The sold line has 12 pieces at a special price. The thirteenth begins again at the base
    // price of 100, with no discount, no customer price and not the tier price of 80.
    const many = { ...given, priceTiers: [{ qty: 12, price: 80 }] }
    expect(linesAddedSince([many], [{ ...many, quantity: 13 }])).toMatchObject([
      { quantity: 1, unitPrice: 100, discount: 0, customerPrice: null },
    ])
  })
})

// A single rate gives one row, or none when its tax is zero. Several rates give a row each, sorted
// downwards, with the zero rate kept and named as exempt, and a sum at the end.
it.each([
  ['one rate', new Map([[15, 3]]), [['الضريبة (15%)', 3]]],
  ['nothing to tax', new Map([[15, 0]]), []],
  [
    'several, the highest first',
    new Map([
      [0, 0],
      [5.5, 1],
      [15, 3],
    ]),
    [
      ['ضريبة 15%', 3],
      ['ضريبة 5.50%', 1],
      ['صفرية / معفاة', 0],
      ['إجمالي الضريبة', 4],
    ],
  ],
])('tax rows: %s', (_case, byRate, expected) => {
  const totalTax = [...byRate.values()].reduce((sum, tax) => sum + tax, 0)
  // The mix is derived from the number of rates, zero included, so 0, 5.5 and 15 count as mixed.
  const rows = checkoutTaxRows({ byRate, isMixed: byRate.size > 1, totalTax }, 15)
  expect(rows.map(({ label, amount }) => [label, amount])).toEqual(expected)
})

describe('a credit sale is due', () => {
  it.each([
    [45, 45],
    ['45', 45],
    ['soon', 30],
    [-3, 30],
    [null, 30],
  ])('terms of %j are %i days', (terms_days, days) => {
    // Terms may come as a number or a numeric text. Unreadable, negative and missing ones give the
    // store's 30 days.
    expect(customerTermsDays({ terms_days }, 30)).toBe(days)
  })

  it.each([
    ['by the usual term', '', {}, '2026-03-31'],
    ['by what an extension says', '', { due_by_terms: '2026-04-10' }, '2026-04-10'],
    ['never by a moment', '', { due_by_terms: '2026-04-10T00:00:00Z' }, '2026-03-31'],
    ['by the cashier’s word first', '2026-05-01', { due_by_terms: '2026-04-10' }, '2026-05-01'],
  ])('%s', (_rule, written, values, day) => {
    // Thirty days from 1 March end on 31 March. The cashier's date wins over the extension's, and
    // an extension's value that carries a time is passed over in favour of the usual term.
    expect(dueDate({ written, values, customer: null, defaultDueDays: 30 }, '2026-03-01')).toBe(day)
  })

  it('in so many days, across the change of the clocks', () => {
    // Many places change their clocks in March, so one of these days may last 23 hours; the count
    // must still be 31.
    expect(dueDayLabel('2026-04-01', '2026-03-01')).toBe('(بعد 31 يوم)')
    expect(dueDayLabel('2026-03-01', '2026-03-01')).toBe('(اليوم)')
  })
})

// A block reason stops cash as well, and is trimmed; a blank one stops nothing. A credit hold
// counts only as a real true, not as the text, and lets a sale pass that is paid in full.
it.each([
  [{ block_reason: ' ' }, 'credit', null],
  [{ block_reason: ' مغلق ' }, 'cash', 'مغلق'],
  [{ credit_hold: 'true' }, 'credit', null],
  [{ credit_hold: true }, 'cash', null],
  [{ credit_hold: true }, 'paid short', expect.stringContaining('كاملاً')],
  [{ credit_hold: true, credit_hold_reason: 'متأخر' }, 'credit', 'متأخر'],
  [{ credit_hold: true }, 'credit', expect.stringContaining('حجز ائتماني')],
] as const)('%j by %s is stopped by %s', (values, method, reason) => {
  // Paid short is no method of its own: it stands for cash that does not cover what is due.
  const isShort = method === 'paid short'
  expect(checkoutBlockReason(values, isShort ? 'cash' : method, isShort)).toEqual(reason)
})

it('notices count what the customer owes, from 80 percent of the limit on', () => {
  const person = { id: 'c', name: 'سعد', balance: 700, credit_limit: 1000 }
  const sale = { paymentMethod: 'credit' as const, customer: person }
  // The sale is added to the old balance: 700 and 100 reach exactly 80 percent of 1000, which
  // already counts. With 99 it is 799 and there is no notice.
  expect(highDebtBalance({ ...sale, due: 100 })).toBe(800)
  expect(highDebtBalance({ ...sale, due: 99 })).toBeNull()
  expect(highDebtBalance({ ...sale, paymentMethod: 'cash', due: 900 })).toBeNull()
})

it('goods that run out are named once, as the cart names them', () => {
  // An empty name in the cart makes the notice take the name of the stock row.
  const line = (productId: string, productName = '') => ({ productId, productName, quantity: 1, stockQty: 5 })
  const row = (id: string, stock_qty: number, more = {}) => ({
    id,
    name: `منتج ${id}`,
    stock_qty,
    min_stock: 5,
    is_service: false,
    ...more,
  })
  // Stock equal to the minimum counts as low, as for b. Services, stock above the minimum and
  // goods with a minimum of zero are left out.
  const rows = [
    row('d', 1, { is_service: true }),
    row('c', 6),
    row('b', 5),
    row('a', 2),
    row('e', 0, { min_stock: 0 }),
  ]
  // The first product lies in the cart twice and is named once. The last line has no stock row and
  // is passed over.
  const lines = [line('a', 'أرز'), line('b'), line('a'), line('c'), line('d'), line('e'), line('gone')]
  expect(lowStockProducts(lines, rows).map(({ name }) => name)).toEqual(['أرز', 'منتج b'])
})

// The numbers are key times in milliseconds. One long gap at the end does not undo an even quick
// run, and one quick pair does not make a scan of slow keys.
it.each([
  ['a scanner', [0, 4, 9, 13, 17], true],
  ['a slow one without a cable', [0, 45, 90, 135], true],
  ['one on a busy page', [0, 20, 40, 60, 260], true],
  ['quick fingers', [0, 70, 130, 200, 280], false],
  ['two keys at once, then fingers', [0, 10, 120, 130, 250], false],
])('%s is told by its pace', (_who, times, isScanner) => {
  const watch = createScanWatch()
  // The verdict may change with each key, so only the one after the last key is compared.
  expect(times.map((at) => watch(at, '1')).at(-1)?.isScan).toBe(isScanner)
})

// The keyboard layout writes other characters than the scanner sent. The sent ones replace the
// written ones only where pace and content speak for a code: three quick letters stay a word, and
// a late Enter after quick keys leaves the text as written.
it.each([
  ['a scanned code is what the scanner sent', '،400', 'K400', [0, 9, 18, 27, 36], 'K400'],
  ['a word stays a word', 'شاي', 'ahd', [0, 9, 18, 27], 'شاي'],
  ['quick fingers write what they write', 'شاي500', 'ahd500', [0, 45, 90, 135, 190, 235, 280], 'شاي500'],
  ['so do those that reach for Enter', 'شاي500', 'ahd500', [0, 9, 18, 27, 36, 45, 140], 'شاي500'],
])('while the computer writes Arabic, %s', (_rule, written, sent, times, text) => {
  const watch = createScanWatch()
  // The times have one entry more than the characters; past the end the key is Enter and nothing
  // is given as sent.
  const runs = times.map((at, place) => watch(at, written[place] ?? 'Enter', sent[place]))
  expect(runs.at(-1)?.text).toBe(text)
})

it('counts the second Enter of a scanner to its code, and the next one to whoever presses it', () => {
  const watch = createScanWatch()
  // Keys follow each other by 8 milliseconds, so the second Enter comes right after the first. It
  // belongs to the scan but carries no text, so the code is not reported twice.
  const scan = [...'628100', 'Enter', 'Enter'].map((key, place) => watch(place * 8, key))
  expect(scan.at(-2)).toMatchObject({ isScan: true, text: '628100' })
  expect(scan.at(-1)).toMatchObject({ isScan: true, text: '' })
  // After a long pause the Enter is a person's press and must act as one.
  expect(watch(900, 'Enter').isScan).toBe(false)
  // Fingers may press it twice.
  expect([watch(2_000, 'Enter'), watch(2_100, 'Enter')].some(({ isScan }) => isScan)).toBe(false)
})

it('ends a code with Tab, too: what is typed in the next field is no part of it', () => {
  const watch = createScanWatch()
  // Returns only the run after the last key; the start times lie far apart so that the scans do
  // not touch.
  const scan = (from: number, ...ends: string[]) =>
    [...'628100', ...ends].map((key, place) => watch(from + place * 8, key)).at(-1)
  scan(0, 'Tab')
  // The Tab has closed the run, so the 5 starts a new one and holds nothing of the code.
  expect(watch(400, '5')).toMatchObject({ isFirst: true, isScan: false, text: '5' })
  scan(2_000, 'Tab')
  expect(watch(2_500, 'Enter').isScan).toBe(false)
  // Enter straight after Tab still reports the code.
  expect(scan(5_000, 'Tab', 'Enter')).toMatchObject({ isScan: true, text: '628100' })
})

it('takes a code out of what somebody left in the box before it, also when the scanner stumbles', () => {
  const typed = (keys: string, from: number, pace: number) =>
    [...keys].map((key, place) => ({ key, timeStamp: from + place * pace }))
  // Somebody types 62 slowly. Five seconds later the scanner sends 6281, halts for 376
  // milliseconds and sends the rest, which still has to count as one code.
  const keys = [...typed('62', 0, 90), ...typed('6281', 5_000, 8), ...typed('00017', 5_400, 8)]
  const runs = [...keys, { key: 'Enter', timeStamp: 5_440 }].map((event) => keyRunOf(event as KeyboardEvent))
  // From the fourth key on: a payment that opens here must not take the rest for an amount.
  expect(runs.map(({ isScan }) => isScan).lastIndexOf(false)).toBe(4)
  // The box holds the typed 62 as well, and only the scanned end is returned. This rests on the
  // keys reported above, so the order matters; a text that does not hold the code comes back
  // unchanged.
  expect(scannedPart('62628100017')).toBe('628100017')
  expect(scannedPart('حليب')).toBe('حليب')
})
