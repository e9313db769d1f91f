/*
 * Checks the workshop's rules without a screen or a server: serial check digits, statuses,
 * promised days, lateness, both printed papers, the till's lines and the receipt. One test covers
 * the day range that reports ask for. The print and billing tests share one ticket and two items,
 * and vary them by copies.
 */
import { expect, it } from 'vitest'
import { currencyByCode, MoneyFormatter } from '#src/core/money.ts'
import { rangeToRpc } from '#src/domain/reports/period-context.ts'
import { billableItems } from './billing.ts'
import { repairIntakeReceiptHtml, repairTicketCardHtml } from './prints.ts'
import receiptLines from './receipt.ts'
import { repairSettings } from './settings.ts'
import { canMoveRepair, checkImeiLuhn, isRepairOverdue, parseVisibleStatuses } from './statuses.ts'
import type { RepairItem, RepairTicket } from './tickets.ts'

// The first number passes the Luhn sum: every second digit from the right is doubled, a result
// above 9 loses 9, and the total is 60, a multiple of 10. Ending in 9 it would be 61. Spaces and
// dashes don't count. Fourteen digits, letters among the digits, or Arabic digits raise no doubt.
it.each([
  ['490154203237518', true],
  ['49 0154-2032 37518', true],
  ['490154203237519', false],
  ['49015420323751', true],
  ['SN4901542032375', true],
  ['٤٩٠١٥٤٢٠٣٢٣٧٥١٩', true],
])('doubts an IMEI only when its check digit is wrong: %s', (serial, isFine) => {
  expect(checkImeiLuhn(serial) === null).toBe(isFine)
})

it('offers the statuses that the setting names, once and in its order', () => {
  expect(parseVisibleStatuses('ready, received,ready,nonsense')).toEqual(['ready', 'received'])
  // No known status is named here, so six are offered rather than none.
  expect(parseVisibleStatuses(' ,x')).toHaveLength(6)
})

// 2.6 is rounded to 3 and -2 is raised to 0, while blank or unreadable text gives the default of
// 3. A 0 must stay 0 and not count as blank.
it.each([
  ['2.6', 3],
  ['-2', 0],
  ['0', 0],
  ['', 3],
  ['soon', 3],
])('promises a ticket in so many days: %s', (repairs_promise_days, days) => {
  expect(repairSettings({ repairs_promise_days }).promiseDays).toBe(days)
})

it('never moves a ticket that is closed, nor to delivered', () => {
  expect(canMoveRepair('ready', 'waiting_parts')).toBe(true)
  expect(canMoveRepair('ready', 'delivered')).toBe(false)
  expect(canMoveRepair('cancelled', 'ready')).toBe(false)
  // Plain objects inherit a `constructor` property, so a status looked up by bare name could be
  // found by accident.
  expect(canMoveRepair('constructor', 'ready')).toBe(false)
  const promised_at = '2026-01-01T00:00:00Z'
  const late = (status: string) => isRepairOverdue({ status, promised_at }, Date.parse('2026-01-02'))
  expect([late('ready'), late('delivered'), late('unheard')]).toEqual([true, false, false])
})

// The end of a range is the first day after it, so 1 to 2 March is one day. An open side stays
// null.
it('asks reports for the days of a period, both included', () => {
  expect(rangeToRpc({ start: '2026-03-01', end: '2026-03-02' })).toEqual({
    from: '2026-03-01',
    to: '2026-03-01',
  })
  expect(rangeToRpc({ start: null, end: '2026-03-02' })).toEqual({ from: null, to: '2026-03-01' })
  expect(rangeToRpc({ start: null, end: null })).toEqual({ from: null, to: null })
})

const ticket = {
  ticket_number: 'RPR-000007',
  customer_name: 'محمد <b> & أبناؤه',
  device: 'هاتف',
  status: 'ready',
  estimate: 0,
  deposit: 300,
  is_warranty: true,
  created_at: '2026-03-04T08:05:00Z',
} as RepairTicket
const part = {
  product_id: 'p',
  product_name: 'شاشة',
  qty: 0.5,
  unit_price: 400,
  is_service: false,
} as RepairItem
const labour = { ...part, product_id: null, product_name: 'أجرة', qty: 1, unit_price: 60, is_service: true }

it('prints names as they were typed, and only what is known', () => {
  const context = {
    store: { name: 'ورشة' },
    money: new MoneyFormatter(currencyByCode('SAR')),
    terms: 'الشروط هنا',
    technicianName: null,
  }
  const receipt = repairIntakeReceiptHtml(ticket, context)
  expect(receipt).toContain('محمد &lt;b&gt; &amp; أبناؤه')
  expect(receipt).toContain('<td>مطالبة ضمان</td>')
  expect(receipt).not.toMatch(/التقدير المبدئي|السيريال|الرقم الضريبي/)
  const card = repairTicketCardHtml(ticket, [part, labour], context)
  // The items come to 0.5 × 400 + 60 = 260 and the deposit is 300, so nothing is left. The word
  // boundary keeps a sum such as 260.00 from matching.
  expect(card).toMatch(/المتبقي<\/dt><dd>.*\b0\.00/)
  const taxed = repairTicketCardHtml({ ...ticket, deposit: 100 }, [part], {
    ...context,
    isTaxed: true,
    taxOn: () => 30,
  })
  expect(taxed).toContain('الإجمالي قبل الضريبة</dt>')
  // 200 for the half part, plus 30 of tax, minus the deposit of 100.
  expect(taxed).toMatch(/المتبقي شامل الضريبة<\/dt><dd>.*\b130\.00/)
  expect(repairTicketCardHtml(ticket, [], context)).toContain('لا بنود بعد')
})

it('leaves labour without a product off the invoice, and knows its sum', () => {
  expect(billableItems([part, labour])).toEqual({ billable: [part], left: [labour], leftTotal: 60 })
})

it.each([
  [{ ticket_number: ' ', device: '' }, []],
  [{ ticket_number: 7, device: 'هاتف', serial: '1' }, ['تذكرة صيانة: 7', 'الجهاز: هاتف', 'IMEI/SN: 1']],
  [
    { ticket_number: 'R', deposit: 50, deposit_applied: 20 },
    ['تذكرة صيانة: R', 'العربون المدفوع: 20.00 (مخصوم من هذه الفاتورة)'],
  ],
])('says on the receipt which ticket was paid: %o', (repair, lines) => {
  const sale = { createdAt: '', paymentMethod: 'cash', items: [], meta: { repair } }
  const said = receiptLines(sale, { currency: currencyByCode('SAR'), fmt: (amount) => amount.toFixed(2) })
  expect(said.flatMap((contribution) => contribution.lines)).toEqual(lines)
})
