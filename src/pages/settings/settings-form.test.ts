/*
 * Follows settings from stored texts to form fields, back to texts, and down to the few that a
 * save has to write. Further tests cover newer settings that arrive during typing, what the check
 * refuses and how example numbers look. Building a form reads the global tenant and device
 * preferences, so these are set afresh before each test.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { useAppStore } from '#src/core/app-store.ts'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import {
  barcodeNumberExample,
  changedSettings,
  followSettings,
  invoiceNumberExample,
  type SettingsForm,
  settingsFormFromStore,
  settingsFormToStore,
  validateSettingsForm,
} from './settings-form.ts'

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  // The second argument replaces the whole state instead of merging into it, so no preference set
  // by an earlier test remains.
  useDevicePrefs.setState(useDevicePrefs.getInitialState(), true)
  // Defaults are worked out from the tenant: with nothing stored, its name and currency become
  // `business_name` and `currency`.
  useAppStore.setState({
    tenant: { id: 't', slug: 'noor', name: 'نور', country: 'SA', currency: 'SAR' } as TenantInfo,
  })
})

it('shows what a new store goes by, and writes none of it before it is changed', () => {
  const form = settingsFormFromStore({})
  expect(form).toMatchObject({
    business_name: 'نور',
    currency: 'SAR',
    tax_rate: '15',
    receipt_footer: 'شكراً لزيارتكم',
    receipt_template: 'classic',
    invoice_prefix: 'INV',
    invoice_counter: '0',
    barcode_digits: '6',
    paper_size: '80',
    paper_width_mm: '80',
    print_transport: 'browser',
    print_bridge_url: 'http://127.0.0.1:19200',
    printer_port: '9100',
    default_due_days: '30',
    credit_limit_mode: 'block',
    invoice_tafqeet: true,
    loyalty_enabled: false,
    loyalty_earn_rate: '1',
    exchange_rates: [],
    weight_prefix: '2',
    weight_plu_digits: '6',
    pos_quick_keys_enabled: '',
  })
  // Counts settings, not fields: the five weight fields go back as the one
  // `weight_barcode_format`. A new key in either settings table changes this number.
  expect(Object.keys(settingsFormToStore(form))).toHaveLength(41)
  expect(changedSettings(form, form)).toEqual({})
})

it.each<[string, Record<string, string>, Partial<SettingsForm>]>([
  ['a text saved empty stays empty', { receipt_footer: '' }, { receipt_footer: '' }],
  ['an older key stands in for an empty one', { tax_number: '', vat_number: '3' }, { tax_number: '3' }],
  ['an unknown choice is the usual one', { receipt_lang: 'fr' }, { receipt_lang: 'ar' }],
  ['a broken list is empty', { exchange_rates: '{', wallets: '5' }, { exchange_rates: [], wallets: [] }],
  ['a narrow roll is narrow for the device too', { paper_size: '58' }, { paper_width_mm: '58' }],
  [
    'only 1 is on',
    { invoice_tafqeet: 'true', loyalty_enabled: 'true' },
    { invoice_tafqeet: false, loyalty_enabled: false },
  ],
])('%s', (_rule, stored, shown) => {
  expect(settingsFormFromStore(stored)).toMatchObject(shown)
})

// The last column is the whole of what is written. Typed and read forms are both turned into texts
// before they are compared: '12.7' becomes '12', which differs from the default '0' and is
// written, while empty due days become '30' again and leave nothing to write.
it.each<[string, Partial<SettingsForm>, Record<string, string>]>([
  ['Arabic digits become numbers', { tax_rate: ' ٥٫٥ ' }, { tax_rate: '5.5' }],
  ['whole numbers lose their rest', { invoice_counter: '12.7' }, { invoice_counter: '12' }],
  ['what is left empty takes its usual value', { default_due_days: '' }, {}],
  ['a shorter number is the same', { loyalty_earn_rate: '2.50' }, { loyalty_earn_rate: '2.5' }],
  [
    'currencies without a rate are left out',
    {
      exchange_rates: [
        { code: 'USD', rate: '3.75' },
        { code: 'EUR', rate: '0' },
        { code: ' ', rate: '4' },
      ],
    },
    { exchange_rates: '[{"code":"USD","rate":"3.75"}]' },
  ],
  [
    'a wallet may still have no name',
    { wallets: [{ name: '', number: '' }] },
    { wallets: '[{"name":"","number":""}]' },
  ],
  [
    'five fields are one setting',
    { weight_value_kind: 'price', weight_decimals: '2' },
    {
      weight_barcode_format:
        '{"prefix":"2","pluDigits":6,"valueKind":"price","decimals":2,"checkDigit":false}',
    },
  ],
])('writes only what was changed: %s', (_rule, typed, written) => {
  const read = settingsFormFromStore({})
  expect(changedSettings({ ...read, ...typed }, read)).toEqual(written)
})

it('keeps what was typed when newer settings come, and shows the rest of them', () => {
  const read = settingsFormFromStore({ receipt_header: 'قديم', invoice_counter: '7' })
  const typed = { ...read, receipt_header: 'مكتوب' }
  const newer = settingsFormFromStore({ receipt_header: 'آخر', invoice_counter: '9', cr_number: '10' })
  // Only the header differs between `typed` and `read`, so it alone is kept. The counter was '7'
  // in both and therefore takes the newer '9'.
  const form = followSettings(typed, read, newer)
  expect(form).toMatchObject({ receipt_header: 'مكتوب', invoice_counter: '9', cr_number: '10' })
  // From here `newer` is what the form is compared with, so the counter that came from the store
  // is not written back.
  expect(changedSettings(form, newer)).toEqual({ receipt_header: 'مكتوب' })
})

describe('refuses', () => {
  it.each<[Partial<SettingsForm>, string | null]>([
    [{ tax_rate: '' }, null],
    [{ tax_rate: '-1' }, 'نسبة الضريبة غير صحيح'],
    [{ invoice_counter: '12.7' }, null],
    [{ default_due_days: 'شهر' }, 'أيام الاستحقاق غير صحيح'],
    [{ weight_prefix: '٢' }, 'بادئة باركود الوزن 1–3 أرقام'],
    [{ weight_plu_digits: '0' }, 'أرقام كود الصنف بين 1 و9'],
    [{ weight_prefix: '123', weight_plu_digits: '9' }, 'لا يبقى مكان لحقل الوزن/السعر — قلّل أرقام كود الصنف'],
    [{ weight_decimals: '5' }, 'المنازل العشرية بين 0 و4'],
  ])('%o', (typed, message) => {
    const errors = validateSettingsForm({ ...settingsFormFromStore({}), ...typed })
    // Comparing all the messages also catches a second one that should not be there.
    expect(Object.values(errors)).toEqual(message ? [message] : [])
  })
})

it('shows how numbers will look', () => {
  expect([invoiceNumberExample('  '), invoiceNumberExample(' A ')]).toEqual(['INV-000001', 'A-000001'])
  // The width is held between 1 and 20: '25' gives nineteen zeros and a 1, and '0' gives a lone 1
  // after the prefix.
  expect(barcodeNumberExample('', '25')).toBe('1'.padStart(20, '0'))
  expect(barcodeNumberExample('20', '0')).toBe('201')
})
