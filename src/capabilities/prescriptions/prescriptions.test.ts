/*
 * Checks the rules around a prescription in the cart and on paper: which carts it covers, what
 * linking and unlinking leave behind, and what the prescription, the labels and the receipt say.
 * The printing and linking tests share the sample prescription built in the middle. The linking
 * test works on the real handoffStore, so its steps depend on each other and must stay in order.
 */
import { expect, it } from 'vitest'
import { setCartPatient } from '#src/domain/clinic/cart-patient.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import {
  linkPrescription,
  prescriptionCoversCart,
  prescriptionOnlyLines,
  type RxContext,
  readCartPrescription,
  unlinkPrescription,
} from './cart-prescription.ts'
import { dosageText, type Prescription } from './prescriptions.ts'
import { dosageLabelsFromPrescription, dosageLabelsHtml, rxPrintHtml } from './prints.ts'
import prescriptionReceiptLines from './receipt.ts'

// Parts are trimmed, and blank or null ones vanish together with their dash, so nothing at all
// gives an empty string.
it.each([
  ['حبة', '3 مرات', '5 أيام', 'حبة — 3 مرات — 5 أيام'],
  [' حبة ', ' ', null, 'حبة'],
  [null, '3 مرات', '5 أيام', '3 مرات — 5 أيام'],
  [null, null, null, ''],
])('a medicine taken %j, %j, %j reads "%s"', (dosage, frequency, duration, text) => {
  expect(dosageText({ dosage, frequency, duration })).toBe(text)
})

/**
 * Builds cart lines in which each product except 'tea' needs a prescription.
 */
const inCart = (...ids: string[]) =>
  ids.map((productId) => ({ productId, productName: productId, attrs: { rx_required: productId !== 'tea' } }))
/**
 * Holds just the two fields that these cases rely on, hence the cast.
 */
const rx = { productIds: ['a', 'b'], linked: false } as unknown as RxContext

// An unlinked prescription for a and b needs one of them in the cart: b is enough, c alone isn't.
// Once linked, it covers even a cart with only c.
it.each([
  ['nothing without one', null, inCart('a'), false],
  ['a cart with one of its medicines', rx, inCart('tea', 'b'), true],
  ['no cart from which they were all taken', rx, inCart('c'), false],
  ['any cart that it was linked to', { ...rx, linked: true }, inCart('c'), true],
])('a prescription covers %s', (_rule, prescription, cart, covers) => {
  expect(prescriptionCoversCart(prescription, cart)).toBe(covers)
})

// The second b is dropped, tea is left out, and the order is that of first appearance.
it('names each product that needs a prescription once', () => {
  expect(prescriptionOnlyLines(inCart('b', 'tea', 'a', 'b'))).toEqual([
    { productId: 'b', productName: 'b' },
    { productId: 'a', productName: 'a' },
  ])
})

const item = {
  product_id: 'a',
  product_name: 'بنادول',
  qty: 1.5,
  dosage: 'حبة',
  frequency: null,
  duration: null,
}
/**
 * Made to be awkward: the name contains a tag, the doctor already has a title, and the second item
 * has no dose.
 */
const prescribed: Prescription = {
  id: '1',
  rx_number: 'RX-000007',
  patient_id: null,
  patient_name: 'سالم <b>',
  doctor_id: null,
  doctor_name: 'د. ريم',
  diagnosis: null,
  items: [item, { ...item, dosage: null }],
  status: 'dispensed',
  sale_id: 's',
  notes: null,
  created_at: '2026-12-01T10:00:00Z',
  updated_at: null,
  dispensed_at: null,
  sales: { invoice_number: 'INV-000009' },
}

it('the next patient inherits no prescription, and an unlinked one takes its own patient with it', () => {
  const { note } = handoffStore.getState()
  // A function, because the state has to be read afresh after each step.
  const noted = () => handoffStore.getState().noted
  const ofSalem = { ...prescribed, patient_id: 'salem' }
  linkPrescription(ofSalem)
  expect(readCartPrescription(noted())).toMatchObject({ rxId: '1', linked: true })
  setCartPatient({ id: 'noura', name: 'نورة', customerId: null })
  expect(readCartPrescription(noted())).toBeNull()
  // Somebody fetches it for him.
  linkPrescription(ofSalem)
  // Linking didn't replace the patient chosen before, so unlinking leaves that one in place.
  unlinkPrescription(readCartPrescription(noted()) as RxContext)
  expect(noted()).toMatchObject({ patient: { id: 'noura' } })
  // With no patient set, linking brings in the prescription's own, and unlinking then removes
  // both.
  note({ patient: null })
  linkPrescription(ofSalem)
  unlinkPrescription(readCartPrescription(noted()) as RxContext)
  expect(noted()).toEqual({})
})

it('prints the prescription and a label for each medicine, with what people typed as text', () => {
  const store = { businessName: 'صيدلية' }
  const paper = rxPrintHtml(prescribed, store)
  expect(paper).toContain('سالم &lt;b&gt;')
  expect(paper).toContain('INV-000009')
  // One match means that the title wasn't put before a name that already has it.
  expect(paper.match(/د\. /g)).toHaveLength(1)
  const labels = dosageLabelsHtml(dosageLabelsFromPrescription(prescribed), store)
  expect(labels.match(/class="label"/g)).toHaveLength(2)
  // Only the item without a dose falls back to the doctor's instructions.
  expect(labels.match(/حسب إرشادات الطبيب/g)).toHaveLength(1)
})

it('the receipt names the prescription and how each medicine is taken', () => {
  const line = (name: string, dosage?: string) => ({ name, quantity: 1, meta: { dosage } })
  const sale = { createdAt: '', paymentMethod: 'cash' }
  const context = { currency: {} as never, fmt: String }
  // One dose to trim, one missing and one blank: only the first gets a line on the receipt.
  const items = [line('بنادول', ' حبة '), line('شاش'), line('قطرة', ' ')]
  expect(prescriptionReceiptLines({ ...sale, items, meta: { rx_number: 'RX-1' } }, context)).toEqual([
    { place: 'afterHeader', lines: ['رقم الوصفة: RX-1'] },
    { place: 'afterItems', lines: ['الجرعات:', 'بنادول: حبة'] },
  ])
  // A blank number and no items give no blocks at all, not even headings.
  expect(prescriptionReceiptLines({ ...sale, items: [], meta: { rx_number: ' ' } }, context)).toEqual([])
})
