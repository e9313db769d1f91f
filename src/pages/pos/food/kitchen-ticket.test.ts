/*
 * Checks the text of a kitchen ticket by stripping its markup and comparing what is left in
 * reading order, once for a table and once for a delivery of the same dish.
 */
import { expect, it } from 'vitest'
import { newFoodOrder } from '#src/domain/cart/cart-state.ts'
import { newCartLine } from '#src/domain/cart/line.ts'
import { posProduct } from '#src/domain/catalogue/records.ts'
import { kitchenTicketHtml } from './kitchen-ticket.ts'

/**
 * The angle brackets in the name show that product text is escaped on its way into the page.
 */
const soup = newCartLine(posProduct.parse({ id: 'p1', name: 'شوربة <عدس>' }), {
  price: 5,
  qty: 2,
  base: 5,
  manual: false,
  special: null,
})

/** What the cook reads, line by line. */
const linesOf = (html: string) =>
  html
    .replace(/<head>[\s\S]*<\/head>|<\/?bdi[^>]*>/g, '')
    .split(/<[^>]+>/)
    .map((text) => text.trim())
    .filter(Boolean)

it('says for whom, where, and how each dish is wanted', () => {
  // The padded name has to be trimmed and the empty one has to vanish without leaving a separator.
  const modifiers = [{ name: ' جبن ' }, { name: '' }, { name: 'حار' }]
  const ticket = {
    ...newFoodOrder(),
    businessName: 'مطعم',
    orderNumber: 'ORD-5',
    items: [{ ...soup, meta: { modifiers }, note: 'بدون ملح' }],
  }
  // A fixed local time, month 0 being January, so that 13:05 does not depend on the clock.
  const at = new Date(2027, 0, 1, 13, 5)
  const dishes = ['شوربة &lt;عدس&gt;', '+جبن · +حار — بدون ملح', '× 2']
  // The address is missing from the expected lines, since only a delivery prints one.
  const table = { ...ticket, orderType: 'dine_in' as const, tableName: 'طاولة 3', guests: 4, address: 'حي' }
  expect(linesOf(kitchenTicketHtml({ ...table, notes: 'عيد ميلاد' }, at))).toEqual([
    'مطعم',
    'ORD-5',
    'محلي · طاولة 3 (4 ضيوف)',
    '13:05',
    ...dishes,
    'ملاحظة:',
    'عيد ميلاد',
  ])
  const delivery = { ...ticket, orderType: 'delivery' as const, phone: '0555', address: 'حي النرجس' }
  expect(linesOf(kitchenTicketHtml(delivery, at))).toEqual([
    'مطعم',
    'ORD-5',
    'توصيل',
    '13:05',
    'العميل:',
    '0555',
    'العنوان:',
    'حي النرجس',
    ...dishes,
  ])
})
