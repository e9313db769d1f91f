/*
 * Saves settings through the API and checks what the server stores, refuses or logs, and what a
 * later sale makes of them. Each test opens a store of its own, so its first save meets that
 * store's defaults. The order of saves within a test matters, because acceptSettings weighs a new
 * value against the stored one. Where the API would refuse a write, a test goes to the database
 * through platform().
 */
import { expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { storeSettings } from '#src/domain/settings/store-settings.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell } from '#tests/harness/till.ts'

it('invoices take their prefix and counter from the settings, which never fall below the last number given', async () => {
  const store = await newStore()
  const product = await newProduct(store)
  const sold = async () => (await sell(store.owner, saleOf([{ product, quantity: 1 }]))).invoice_number
  useAppStore.setState({ online: true, settings: {} })
  await storeSettings.setMany(store.owner, { invoice_prefix: 'NR', invoice_counter: '500' })
  expect(await sold()).toBe('NR-000501')

  // Sale 501 has been made, so acceptSettings stores max(501, 3) and the client takes over that
  // answer. barcode_counter is held by its own stored value instead: 39 after 40 stays 40.
  await storeSettings.setMany(store.owner, { invoice_counter: '3', barcode_counter: '40' })
  expect(storeSettings.get('invoice_counter')).toBe('501')
  await storeSettings.set(store.owner, 'barcode_counter', '39')
  expect(storeSettings.get('barcode_counter')).toBe('40')
  // Typed by mistake, and taken back before anybody sold.
  await storeSettings.set(store.owner, 'invoice_counter', '90000')
  // Lowering works because the floor is the last invoice number given, not the stored setting:
  // max(501, 501) is 501, although 90000 was stored just before.
  await storeSettings.set(store.owner, 'invoice_counter', '501')
  expect(await sold()).toBe('NR-000502')
})

it.each([
  ['patient_code_counter', 'customers'],
  ['barcode_counter', 'products'],
])(
  '%s takes no leap from those who only count on, and any correction from those who keep the settings',
  async (key, right) => {
    const store = await newStore()
    const worker = await store.as('cashier', { [right]: true })
    const save = async (api: ApiClient, value: string) => {
      const [row] = await api.insert('settings', { key, value }, { upsert: true })
      return (row as { value: string }).value
    }
    expect(await save(worker, '41')).toBe('41')
    // The second leap is one too long: 100042 - 41 = 100001, and without the settings right a
    // counter moves by 100000 at most. 100041 would still pass.
    for (const leap of ['9007199254740992', '100042']) {
      await expect(save(worker, leap)).rejects.toMatchObject({ status: 403 })
    }
    expect(await save(worker, '40')).toBe('41')
    // Mistyped: the next number after it is another one all the same.
    const mistyped = Number(await save(store.owner, '9007199254740992'))
    // acceptCount caps the count at 999999999999999. At 9007199254740992, which is 2 to the power
    // of 53, adding one would give the same number again.
    expect(mistyped + 1).toBeGreaterThan(mistyped)
    // From the cap down to 42 is a long step too, so the worker is refused until the owner has
    // stored 41. A long step is stored as sent, even downwards.
    await expect(save(worker, '42')).rejects.toMatchObject({ status: 403 })
    expect(await save(store.owner, '41')).toBe('41')
    expect(await save(worker, '42')).toBe('42')
  },
)

it('the default tax rate is one, whether its setting or its template is written', async () => {
  const store = await newStore()
  const save = (value: string) => store.owner.insert('settings', { key: 'tax_rate', value }, { upsert: true })
  const read = async () => {
    const [setting] = await store.owner.select('settings', { filters: { key: 'eq.tax_rate' } })
    const rates = await store.owner.select('tax_rates', { filters: { is_default: 'is.true' } })
    return {
      setting: (setting as { value: string }).value,
      rates: rates.map((row) => (row as { rate: number }).rate),
    }
  }
  const byKind = (kind: string) => ({ kind: `eq.${kind}` })
  await save('٧.٥')
  expect(await read()).toEqual({ setting: '7.5', rates: [7.5] })
  await store.owner.update('tax_rates', { rate: 16 }, byKind('standard'))
  expect(await read()).toEqual({ setting: '16', rates: [16] })

  // The mark has to leave the standard template at the same time, since read() expects a single
  // default rate.
  await store.owner.update('tax_rates', { is_default: true }, byKind('zero'))
  expect(await read()).toEqual({ setting: '0', rates: [0] })
  await expect(save('15')).rejects.toThrow('نسبته صفر')
  await expect(store.owner.delete('tax_rates', byKind('zero'))).rejects.toThrow('القالب الافتراضي')
  // Only older stores have none.
  await store.owner.update('tax_rates', { is_default: false }, byKind('zero'))
  await save('5')
  expect(await read()).toEqual({ setting: '5', rates: [5] })
})

it('a Saudi store takes no wrong VAT number, and leaves alone what stands there', async () => {
  const save = (store: TestStore, value: string) =>
    store.owner.insert('settings', { key: 'tax_number', value }, { upsert: true })
  const store = await newStore()
  await expect(save(store, '300000000000004')).rejects.toMatchObject({ code: 'invalid_vat_number' })
  expect(await save(store, '٣٠٠٠٠٠ ٠٠٠٠٠٠ ٠٠٣')).toMatchObject([{ value: '300000000000003' }])
  await save(store, '')
  // Goes past acceptSettings, which would refuse 12, to leave a wrong number standing. Saving 12
  // again then passes because it equals the stored text.
  await database().platform((db) =>
    db.query(`update store.settings set value = '12' where tenant_id = $1 and key = 'tax_number'`, [
      store.id,
    ]),
  )
  await save(store, '12')
  await save(await newStore({ country: 'KW' }), '12')
})

it('takes a percentage for the tax rate, and nothing else', async () => {
  const { owner } = await newStore()
  const save = (value: string) => owner.insert('settings', { key: 'tax_rate', value }, { upsert: true })
  for (const typed of ['x', '-5', '101']) {
    await expect(save(typed)).rejects.toMatchObject({ message: 'نسبة الضريبة غير صحيح' })
  }
  expect(await save('٥')).toMatchObject([{ value: '5' }])
})

it('puts every changed setting on record, with what it was', async () => {
  const store = await newStore()
  const save = (values: Record<string, string>) =>
    store.owner.insert(
      'settings',
      Object.entries(values).map(([key, value]) => ({ key, value })),
      { upsert: true },
    )
  await save({ tax_rate: '5', credit_limit_mode: 'warn', receipt_footer: 'شكراً لزيارتكم' })
  // Logs nothing: the tax rate is unchanged and recordChanges leaves barcode_counter out, hence
  // one entry for two saves.
  await save({ tax_rate: '5', barcode_counter: '9' })
  const logged = await database().platform(
    (db) => db.rows<{ details: string }>`
      select details from store.activity_log where tenant_id = ${store.id} and action = 'settings_updated'`,
  )
  // The old value stands before the arrow: the rate went from 15 to 5. Options appear by their
  // label, not by a key such as warn.
  expect(logged).toEqual([
    { details: 'نسبة الضريبة %: 15 ← 5، عند تجاوز حد الائتمان: منع البيع ← تحذير مع السماح' },
  ])
})

it('a credit sale without a date of its own is due after the usual days', async () => {
  const store = await newStore()
  await store.owner.insert('settings', { key: 'default_due_days', value: '7' }, { upsert: true })
  const customer = await newCustomer(store)
  const lines = [{ product: await newProduct(store), quantity: 1 }]
  const { id } = await sell(
    store.owner,
    saleOf(lines, { payment_method: 'credit', customer_id: customer.id }),
  )
  // Subtracting two dates in Postgres gives whole days. Journal lines that name no party are left
  // out.
  const days = await database().platform(
    (db) => db.value<number>`
      select l.due_date - s.day from store.sales s join store.journal_entries e on e.source_id = s.id
        join store.journal_entry_lines l on l.entry_id = e.id and l.party_id is not null
       where s.id = ${id} and s.tenant_id = ${store.id}`,
  )
  expect(days).toBe(7)
})
