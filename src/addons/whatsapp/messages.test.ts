import { expect, it } from 'vitest'
import { buildDebtWaMessage, buildSaleWaMessage, normalizeWaPhone, waLink } from './messages.ts'

it.each([
  // With a plus sign or two zeros it is international, whatever follows.
  ['+966 50 123 4567', '249', '966501234567'],
  ['٠٠٩٦٦٥٠١٢٣٤٥٦٧', '249', '966501234567'],
  ['\u200e+20 100 123 4567', '966', '201001234567'],
  // So it is when it begins with the store's own code and is longer than a number of that country.
  ['201001234567', '20', '201001234567'],
  ['97433123456', '974', '97433123456'],
  ['966501234567', '249', '966501234567'],
  // Local numbers may begin with the digits of a code.
  ['96512345', '965', '96596512345'],
  ['96612345', '965', '96596612345'],
  ['0966123456', '249', '249966123456'],
  ['966123456', '249', '249966123456'],
  ['0912345678', '249', '249912345678'],
  ['123456789', '249', '249123456789'],
  ['0501234567', '966', '966501234567'],
  ['501234567', '971', '971501234567'],
  // Numbers with a 7 are Yemen's, except in Jordan.
  ['0771234567', '966', '967771234567'],
  ['771234567', '249', '967771234567'],
  ['0791234567', '962', '962791234567'],
  ['07701234567', '964', '9647701234567'],
  ['0112345678', '971', '971112345678'],
  ['جوال: 050 123-4567 تحويلة 12', '966', '966501234567'],
  ['+966 50 123 4567 ext. 3', '249', '966501234567'],
  ['0501234567 / 0557654321', '966', '966501234567'],
  ['1234567', '966', ''],
  ['بلا', '966', ''],
  [null, '966', ''],
])('%s in a store with %s is %s', (phone, code, international) => {
  expect(normalizeWaPhone(phone, code)).toBe(international)
})

const sale = {
  customerName: ' ',
  businessName: 'نور',
  invoiceNumber: 'INV-1',
  totalText: '115.00 \u20C1',
}

it('a message says what was sold, and names an amount in letters that every phone has', () => {
  const message = buildSaleWaMessage({ ...sale, taxNumber: ' 300 ' })
  expect(message).toContain('مرحباً عميلنا الكريم،')
  expect(message).toContain('الإجمالي: 115.00 ر.س\nالرقم الضريبي: 300\n')
  expect(buildSaleWaMessage({ ...sale, template: '{total} {other}' })).toBe('115.00 ر.س {other}')
  const debt = { customerName: 'سعد $& {store}', businessName: 'نور', balanceText: '5' }
  expect(buildDebtWaMessage({ ...debt, template: '{customer}: {balance}' })).toBe('سعد $& نور: 5')
})

it('a link opens the chat, or lets people choose one', () => {
  expect(waLink('0501234567', 'أ b&c', '966')).toBe('https://wa.me/966501234567?text=%D8%A3%20b%26c')
  expect(waLink(null, 'x\ud83d')).toBe('https://wa.me/?text=x%EF%BF%BD')
})
