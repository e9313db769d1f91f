/*
 * Checks how a pharmacy's sales depend on prescriptions and what the register of controlled drugs
 * remembers of them. The first two groups share one store, with a drug that is both controlled and
 * in need of a prescription. The register tests each open their own store, because they compare
 * its complete content. Most of them sell, then change or remove what the sale referred to, and
 * read the register afterwards to see that its rows kept their names and quantities.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

type Row = Record<string, unknown> & { id: string }

let shop: TestStore
let cashier: ApiClient
let drug: TestProduct

beforeAll(async () => {
  shop = await newStore({ type: 'pharmacy' })
  cashier = await shop.as('cashier')
  drug = await newProduct(shop, { name: 'ترامادول', attrs: { rx_required: true, controlled: true } })
})

/**
 * Prescribes 2 of the shared drug, the same quantity that saleWith sells. The given row can
 * replace any default.
 */
const prescribe = async (row: object = {}) => {
  const items = [{ product_id: drug.id, product_name: drug.name, qty: 2 }]
  return (await cashier.insert('prescriptions', { patient_name: 'سالم', items, ...row }))[0] as Row
}
/**
 * Reads as the owner and afresh from the store, so that a test sees what a sale or a refused write
 * really left in the row.
 */
const read = async ({ id }: Row) =>
  (await shop.owner.select('prescriptions', { filters: { id: `eq.${id}` } }))[0] as Row
/**
 * What goes into meta ties the sale to a prescription; what goes into header, such as
 * offline_synced, describes the sale itself.
 */
const saleWith = (meta: object = {}, header: object = {}) =>
  saleOf([{ product: drug, quantity: 2, extra: { meta: { dosage: 'حبة' } } }], { meta, ...header })

describe('what needs a prescription', () => {
  it('is sold without one until the store forbids it, and then only by a till that had no line', async () => {
    // The store hasn't set require_rx yet, so the drug is sold although it is marked as needing a
    // prescription.
    await sell(cashier, saleWith())
    await shop.owner.insert('settings', { key: 'require_rx', value: '1' }, { upsert: true })
    const refused = { code: 'needs_prescription', message: expect.stringContaining('ترامادول') }
    await expect(sell(cashier, saleWith())).rejects.toMatchObject(refused)
    // An id that belongs to no prescription counts as none and gets the same refusal.
    const unknown = { prescription_id: crypto.randomUUID() }
    await expect(sell(cashier, saleWith(unknown))).rejects.toMatchObject(refused)
    // This sale already happened while the till had no line, so it is accepted, and the missing
    // prescription is reported as a warning.
    const late = await sell(cashier, saleWith({}, { offline_synced: true }))
    expect(late.warnings).toEqual([expect.stringContaining('لا يُصرف بلا وصفة طبية: ترامادول')])
    const rx = await prescribe()
    const sold = await sell(cashier, saleWith({ prescription_id: rx.id }))
    // The sale itself marks the prescription as dispensed and writes its own id there.
    expect(await read(rx)).toMatchObject({ status: 'dispensed', sale_id: sold.id })
    // The following group uses the same store, so the rule is switched off again.
    await shop.owner.insert('settings', { key: 'require_rx', value: '0' }, { upsert: true })
  })
})

describe('a prescription', () => {
  it('that was changed since the cart took it over is taken again', async () => {
    const rx = await prescribe()
    // The cart remembers the prescription as it was when created. The update that follows makes
    // this moment out of date, and the sale is refused instead of dispensing by an old reading.
    const seen = { prescription_id: rx.id, prescription_seen: rx.created_at }
    await cashier.update('prescriptions', { diagnosis: 'ألم' }, { id: `eq.${rx.id}` })
    await expect(sell(cashier, saleWith(seen))).rejects.toMatchObject({ code: 'document_changed' })
    // The drug has been handed over already, so the outdated reading only gives a warning that
    // names the prescription's number.
    const late = await sell(cashier, saleWith(seen, { offline_synced: true }))
    expect(late.warnings).toEqual([expect.stringContaining(`${rx.rx_number}`)])

    const other = await prescribe()
    await cashier.update('prescriptions', { diagnosis: 'ألم' }, { id: `eq.${other.id}` })
    // Here the moment is read after the change, which is what a cart holds once it takes the
    // prescription over again, and the sale passes.
    const { updated_at } = await read(other)
    await sell(cashier, saleWith({ prescription_id: other.id, prescription_seen: updated_at }))
  })

  it('stays as it was dispensed, however it is written', async () => {
    const rx = await prescribe()
    await sell(cashier, saleWith({ prescription_id: rx.id }))
    const dispensed = await read(rx)
    // An ordinary field and the status are sent together, so that going back to draft can't serve
    // to open the row for the other change.
    const change = { diagnosis: 'غيره', status: 'draft' }
    await expect(shop.owner.update('prescriptions', change, { id: `eq.${rx.id}` })).rejects.toMatchObject({
      status: 409,
    })
    await expect(shop.owner.delete('prescriptions', { id: `eq.${rx.id}` })).rejects.toMatchObject({
      status: 409,
    })
    // The refused update and delete must have left the whole row as it was; only updated_at is
    // kept out of the comparison.
    expect({ ...(await read(rx)), updated_at: dispensed.updated_at }).toEqual(dispensed)
  })
})

describe('the register of controlled drugs', () => {
  const register = async (own: TestStore, args: object = {}) =>
    (await own.owner.rpc('controlled_drug_register', args)) as Row[]

  it('keeps the names under which a drug left, whatever becomes of its prescription', async () => {
    const own = await newStore({ type: 'pharmacy' })
    const marked = await newProduct(own, { name: 'مورفين', attrs: { controlled: true } })
    const items = [{ product_id: marked.id, product_name: marked.name, qty: 3, dosage: 'حقنة' }]
    const [rx] = (await own.owner.insert('prescriptions', {
      patient_name: 'سالم',
      doctor_name: 'ريم',
      items,
    })) as Row[]
    const sale = saleOf([{ product: marked, quantity: 3, extra: { meta: { dosage: 'حقنة' } } }], {
      meta: { prescription_id: rx?.id },
    })
    const { id } = await sell(own.owner, sale)
    // A dispensed prescription can't be changed or deleted, as the test above shows. Voiding its
    // sale first makes the update and the delete below possible.
    await own.owner.rpc('void_sale', { p_sale_id: id })
    const filters = { id: `eq.${rx?.id}` }
    await own.owner.update(
      'prescriptions',
      { patient_name: 'هند', items: [{ ...items[0], qty: 5 }] },
      filters,
    )
    await own.owner.delete('prescriptions', filters)
    await own.owner.update('products', { name: 'غيره' }, { id: `eq.${marked.id}` })
    // These are the names at the time of the sale. Since then the patient was renamed, the
    // prescription deleted and the product given another name.
    const names = {
      patient_name: 'سالم',
      doctor_name: 'ريم',
      rx_number: rx?.rx_number,
      dosage: 'حقنة',
      product_name: 'مورفين',
    }
    // The newest movement comes first: the void brought 3 back and stands above the sale of 3. The
    // changed quantity of 5 appears nowhere.
    expect(await register(own)).toMatchObject([
      { ...names, quantity: -3 },
      { ...names, quantity: 3 },
    ])
    const log = (await own.owner.rpc('activity_recent', { p_entity_type: 'prescription' })) as Row[]
    // Newest first again: the deletion, the change and the creation. The change gives the old
    // value before the new one and leaves out the doctor, who stayed the same.
    expect(log.map(({ details }) => details)).toEqual([
      `حذف وصفة: ${rx?.rx_number}`,
      `${rx?.rx_number} — المريض: سالم ← هند، الأدوية: مورفين × 3 (حقنة) ← مورفين × 5 (حقنة)`,
      `${rx?.rx_number} — سالم — مورفين × 3 (حقنة)`,
    ])
  })

  it('names the customer where there is no prescription, and the parts of a bundle', async () => {
    const own = await newStore({ type: 'pharmacy' })
    const marked = await newProduct(own, { name: 'ديازيبام', attrs: { controlled: true, rx_required: true } })
    const plain = await newProduct(own, { name: 'شاش' })
    // One kit holds 2 of the controlled drug and 1 plain item. Selling 3 kits therefore registers
    // 3 × 2 = 6, and returning one registers -2; the plain item isn't listed.
    const parts = [
      { product_id: marked.id, qty: 2 },
      { product_id: plain.id, qty: 1 },
    ]
    const kit = await newProduct(own, { name: 'حقيبة', stock_qty: 0, attrs: { bundle_components: parts } })
    const customer = await newCustomer(own, { name: 'عيادة النور' })
    const sale = () => saleOf([{ product: kit, quantity: 3 }], { customer_id: customer.id })
    const { id } = await sell(own.owner, sale())
    const returned = [{ product_id: kit.id, quantity: 1 }]
    await own.owner.rpc('post_refund', { p_refund: { sale_id: id }, p_items: returned })
    const names = { patient_name: 'عيادة النور', product_name: 'ديازيبام', rx_number: null }
    expect(await register(own)).toMatchObject([
      { ...names, quantity: -2 },
      { ...names, quantity: 6 },
    ])
    await own.owner.insert('settings', { key: 'require_rx', value: '1' }, { upsert: true })
    // The kit itself carries no mark. It is refused because of the drug inside it, and the message
    // names that drug.
    await expect(sell(own.owner, sale())).rejects.toMatchObject({
      code: 'needs_prescription',
      message: expect.stringContaining('ديازيبام'),
    })
  })

  it('names a customer who came after their sale once, whatever they are called later', async () => {
    const own = await newStore({ type: 'pharmacy' })
    const marked = await newProduct(own, { name: 'مورفين', attrs: { controlled: true } })
    // The sale arrives with the id of a customer whom the store doesn't know yet, as can happen
    // when a till sends its queue.
    const id = crypto.randomUUID()
    await sell(
      own.owner,
      saleOf([{ product: marked, quantity: 1 }], { customer_id: id, offline_synced: true }),
    )
    expect(await register(own)).toMatchObject([{ patient_name: null }])
    // The first name given to this customer fills the empty one in the register; the renaming
    // right after it must not reach that row.
    await own.owner.insert('customers', { id, name: 'سالم' }, { upsert: true })
    await own.owner.update('customers', { name: 'هند' }, { id: `eq.${id}` })
    expect(await register(own)).toMatchObject([{ patient_name: 'سالم' }])
  })

  it('loses no drug by an unmarked hour that nobody hears of', async () => {
    const own = await newStore({ type: 'pharmacy' })
    const { id } = await newProduct(own, { name: 'ترامادول', attrs: { controlled: true } })
    const mark = (attrs: object) => own.owner.update('products', { attrs }, { id: `eq.${id}` })
    // Taking the mark away and giving it back must leave one log line each. The update between
    // them speaks of neither mark and adds no such line.
    await mark({ controlled: false, rx_required: false })
    await mark({ strength: '50mg' })
    // The number 1 counts as a yes here, just as true does, so the log shows the change from no to
    // yes.
    await mark({ controlled: 1, rx_required: true })
    const log = (await own.owner.rpc('activity_recent', { p_entity_type: 'product' })) as Row[]
    // Only lines about the controlled mark are kept, newest first. The older one doesn't mention
    // the prescription, because that mark was missing before and false after, which is no change.
    expect(log.flatMap(({ details }) => (String(details).includes('مراقَب') ? details : []))).toEqual([
      'ترامادول — دواء مراقَب: لا ← نعم، يحتاج وصفة طبية: لا ← نعم',
      'ترامادول — دواء مراقَب: نعم ← لا',
    ])
  })
})

it('the register has what left and what came back, by the mark of that day and the names of the prescription', async () => {
  const own = await newStore({ type: 'pharmacy' })
  // The mark is the text '1' this time, and the sale must be registered all the same.
  const marked = await newProduct(own, { name: 'مورفين', attrs: { controlled: '1' } })
  const plain = await newProduct(own, { name: 'بنادول' })
  const items = [{ product_id: marked.id, product_name: marked.name, qty: 3 }]
  const [rx] = (await own.owner.insert('prescriptions', {
    patient_name: 'سالم',
    doctor_name: 'ريم',
    items,
  })) as Row[]
  const lines = [
    { product: marked, quantity: 3, extra: { meta: { dosage: 'حقنة' } } },
    { product: plain, quantity: 1 },
  ]
  const others = { patient_name: 'غيره', doctor_name: 'غيرها' }
  // The sale carries typed names and a prescription. The prescription's names win; in the second
  // sale, which has none, the typed names are used.
  const first = await sell(own.owner, saleOf(lines, { meta: { ...others, prescription_id: rx?.id } }))
  const second = await sell(own.owner, saleOf([{ product: marked, quantity: 1 }], { meta: others }))
  // Neither takes the first rows away, nor brings the others in.
  await own.owner.update('products', { attrs: { controlled: null } }, { id: `eq.${marked.id}` })
  await own.owner.update('products', { attrs: { controlled: true } }, { id: `eq.${plain.id}` })
  // The drug has lost its mark by now, but it had one when sold, so the 2 that come back are
  // registered too.
  const returned = [{ product_id: marked.id, quantity: 2 }]
  await own.owner.rpc('post_refund', { p_refund: { sale_id: first.id }, p_items: returned })
  await own.owner.rpc('void_sale', { p_sale_id: second.id })

  const register = async (args: object = {}) =>
    (await own.owner.rpc('controlled_drug_register', args)) as Row[]
  const rows = await register()
  const named = { patient_name: 'سالم', doctor_name: 'ريم', rx_number: rx?.rx_number, dosage: 'حقنة' }
  // The four rows are 3 sold and 2 returned, then 1 sold and 1 voided. The length is checked
  // separately because arrayContaining would overlook a fifth row, such as one for the plain
  // product.
  expect(rows).toHaveLength(4)
  expect(rows).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ ...named, invoice_number: first.invoice_number, quantity: 3 }),
      expect.objectContaining({ ...named, quantity: -2 }),
      expect.objectContaining({ ...others, rx_number: null, quantity: 1 }),
      expect.objectContaining({ ...others, invoice_number: second.invoice_number, quantity: -1 }),
    ]),
  )
  // Every movement was made after this day, so a period ending there is empty.
  expect(await register({ p_to: '2020-01-01' })).toEqual([])
  // The register needs the right to reports, which this cashier lacks.
  const clerk = await own.as('cashier')
  await expect(clerk.rpc('controlled_drug_register', {})).rejects.toMatchObject({ status: 403 })
})
