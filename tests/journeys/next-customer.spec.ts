/*
 * Checks that nothing of one customer, be it name, price, insurance or source document, reaches
 * the sale of the next one at the same till. Tables of ways to begin a cart and ways to abandon it
 * are combined into tests, each ending with an anonymous sale of water whose stored row must be
 * free of the earlier customer. The remaining tests follow single cases, such as late prices, a
 * payer who is exchanged or a visit paid without its service. Water costs هند 1 and others 3, so a
 * leaked customer shows in the total.
 */
import { randomUUID } from 'node:crypto'
import { expect, type Page, test } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { scan } from '#tests/harness/scanner.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newPatient, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

/** A clinic where هند is insured and has a price of her own for the water that everybody buys. */
interface Clinic {
  store: TestStore
  page: Page
  ointment: TestProduct
  hind: string
}

const ointmentCode = '6281000000017'
const waterCode = '6281000000024'

/**
 * Prepares the server data first and signs in last, so the till starts with the prices and the
 * insured patient already in place. The patient is created under a name of the helper's choosing
 * and renamed, because the tests search for her by name.
 */
async function openClinic(page: Page): Promise<Clinic> {
  const store = await newStore({ type: 'hospital' })
  const ointment = await newProduct(store, { name: 'مرهم', sell_price: 20, barcode: ointmentCode })
  const water = await newProduct(store, { name: 'ماء', sell_price: 3, barcode: waterCode })
  const insurer = await newCustomer(store, { name: 'التعاونية', customer_type: 'insurer' })
  const { id: hind } = await newPatient(store, insurer, { copay_pct: 20 })
  await store.owner.update('customers', { name: 'هند' }, { id: `eq.${hind}` })
  await store.owner.insert('customer_prices', { customer_id: hind, product_id: water.id, price: 1 })
  await page.goto(`${store.address}/${store.slug}pos/pos`)
  await signIn(page, store)
  return { store, page, ointment, hind }
}

const linesOf = (page: Page) => page.locator('[data-line]')
const dialogOf = (page: Page) => page.getByRole('dialog')

/**
 * Loading the page anew also makes the till pick up a cart left in session storage. The focus on
 * the search box shows that it is ready for a scan.
 */
async function openTill({ store, page }: Clinic): Promise<void> {
  await page.goto(`${store.address}/${store.slug}pos/pos`)
  await expect(page.getByRole('textbox', { name: 'بحث', exact: true })).toBeFocused()
}

/** She is chosen in the payment, which is closed again for one more product. */
async function chooseHind({ page }: Clinic): Promise<void> {
  await scan(page, ointmentCode)
  await expect(linesOf(page)).toHaveCount(1)
  await page.keyboard.press('F2')
  await dialogOf(page).getByRole('combobox', { name: 'العميل' }).fill('هند')
  await page.getByRole('option', { name: /هند/ }).click()
  // The ointment at 20 costs 23 with tax, and her share of 20% is 4.60. Seeing this amount proves
  // that the insurance was applied before the cart is abandoned.
  await expect(dialogOf(page)).toContainText(/المستحق من العميل\s*4\.60/)
  await page.keyboard.press('Escape')
  await expect(dialogOf(page)).toHaveCount(0)
}

interface Document {
  id: string
  /** What its page notes of the cart. */
  noted?: object
}

/** Each of هند's documents has an ointment for her. */
const documents: Record<string, (clinic: Clinic) => Promise<Document>> = {
  async repair(clinic) {
    const ticket = { ticket_number: 'RPR-1', device: 'سماعة', customer_id: clinic.hind }
    const { id } = await add(clinic, 'repair_orders', ticket)
    const part = { product_id: clinic.ointment.id, product_name: 'مرهم', qty: 1, unit_price: 20 }
    await add(clinic, 'repair_order_items', { ...part, repair_id: id })
    return { id, noted: { repair: { id, ticket_number: 'RPR-1', device: 'سماعة' } } }
  },
  async preorder({ store, hind, ointment }) {
    // The id is chosen here and sent along, so it is known without reading the order back.
    const id = randomUUID()
    const items = [{ product_id: ointment.id, product_name: 'مرهم', quantity: 1, unit_price: 20 }]
    const p_order = { id, customer_id: hind, due_at: new Date().toISOString(), items }
    await store.owner.rpc('preorder_create', { p_order })
    return { id, noted: { preorder: { id, number: 'PRE-1' } } }
  },
  async appointment(clinic) {
    const patient = await add(clinic, 'patients', { name: 'هند' })
    const visit = { patient_id: patient.id, patient_name: 'هند', scheduled_at: new Date().toISOString() }
    const { id } = await add(clinic, 'appointments', visit)
    // The patient row has no link to a customer, so the customer is named only in these notes.
    const noted = {
      patient: { id: patient.id, name: 'هند', customerId: clinic.hind },
      appointment: [{ id, productId: clinic.ointment.id }],
    }
    return { id, noted }
  },
  async prescription(clinic) {
    const items = [{ product_id: clinic.ointment.id, product_name: 'مرهم', qty: 1 }]
    const rx = await add(clinic, 'prescriptions', { patient_name: 'هند', items })
    // Notes which state of the prescription was seen: its last change, or its creation if it was
    // never changed.
    const seen = rx.updated_at ?? rx.created_at
    const prescription = { rxId: rx.id, seen, productIds: [clinic.ointment.id], dosages: {}, linked: false }
    return { id: rx.id, noted: { prescription } }
  },
  async quotation(clinic) {
    const items_json = [{ product_id: clinic.ointment.id, quantity: 1, unit_price: 20 }]
    // The inserted row is returned as it is. It has an id and no notes, which is all that bill
    // needs.
    return add(clinic, 'quotations', { quote_number: 'Q-1', customer_id: clinic.hind, items_json })
  },
}

const add = async ({ store }: Clinic, table: string, row: object) =>
  (await store.owner.insert(table, row))[0] as Record<string, string> & { id: string }

/**
 * Hands a document to the till the way its own page does: the cart is written to session storage
 * and the till is then loaded in the same tab. Without items it bills one ointment at 20. An empty
 * list is kept as it is, because only a missing value is replaced, and gives a cart with a
 * customer and no lines.
 */
async function bill(
  clinic: Clinic,
  source: string,
  { id, noted }: Document,
  items?: object[],
): Promise<void> {
  const { page, hind: customerId, ointment } = clinic
  const line = { productId: ointment.id, productName: 'مرهم', unitPrice: 20, quantity: 1 }
  const cart = { source, refId: id, refLabel: 'هند', customerId, customerName: 'هند', noted }
  await page.evaluate(
    (text) => sessionStorage.setItem('vantu_pos_cart_handoff', text),
    JSON.stringify({ ...cart, items: items ?? [line] }),
  )
  await openTill(clinic)
}

/** What the cashier does to a cart that nobody wants any more. */
const ways: Record<string, (clinic: Clinic) => Promise<void>> = {
  'taken out': ({ page }) => press(page, 'حذف'),
  'counted down': ({ page }) => press(page, 'إنقاص'),
  emptied: ({ page }) => page.keyboard.press('F3'),
  'left by a new invoice': ({ page }) => page.keyboard.press('F9'),
  parked: ({ page }) => page.keyboard.press('F6'),
  async 'parked and sold out'({ store, page, ointment }) {
    // The cart must have left the screen before the stock is read and sold behind its back on the
    // server. Recalling it then finds nothing to sell, and the cart comes back empty but could
    // still carry its customer.
    await page.keyboard.press('F6')
    await expect(linesOf(page)).toHaveCount(0)
    const [row] = (await store.owner.select('products', { filters: { id: `eq.${ointment.id}` } })) as {
      stock_qty: number
    }[]
    await sell(store.owner, saleOf([{ product: ointment, quantity: row?.stock_qty ?? 0 }]))
    await page.keyboard.press('F7')
    // Several carts can be waiting here, since the way before this one leaves its cart parked.
    await dialogOf(page).getByRole('button', { name: 'استرجاع' }).last().click()
    await expect(page.getByRole('status').filter({ hasText: 'نفد من المخزون' })).toBeVisible()
  },
}

/**
 * Works on a cart with exactly one line; with two, the click on the lines would be ambiguous and
 * fail.
 */
async function press(page: Page, name: string): Promise<void> {
  await linesOf(page).click()
  await page.getByRole('button', { name, exact: true }).click()
}

/** Somebody buys a water with one press, and is nobody's patient. */
async function sellWater(clinic: Clinic): Promise<void> {
  const { page } = clinic
  await expect(linesOf(page)).toHaveCount(0)
  await expect(page.getByText('لا توجد عناصر في الطلب')).toBeVisible()
  await scan(page, waterCode)
  await payWater(clinic)
}

/**
 * Pays the water that is already in the cart and then examines the newest completed sale. It
 * stands apart from sellWater for tests in which the scan has to happen at a moment of their own.
 */
async function payWater({ page, store }: Clinic): Promise<void> {
  await expect(linesOf(page)).toHaveText([/ماء/])
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  await expect(linesOf(page)).toHaveCount(0)
  // No dialog may be open either, as a cart that still had a patient or document might ask
  // something before it is sold.
  await expect(dialogOf(page)).toHaveCount(0)
  const [sale] = await store.owner.select('sales', {
    select: 'total,customer_id,credit_party_id,source_id,extra_fee,meta',
    filters: { status: 'eq.completed' },
    order: 'created_at.desc',
    limit: 1,
  })
  // The remaining details have no fixed shape, so they are split off and searched as text, while
  // the other fields must match exactly.
  const { meta, ...figures } = sale as { meta: object | null }
  expect(figures).toEqual({
    total: 3.45,
    customer_id: null,
    credit_party_id: null,
    source_id: null,
    extra_fee: 0,
  })
  expect(JSON.stringify(meta)).not.toContain('هند')
}

/**
 * Ways to fill a cart for هند, keyed by the words that open the test title. The documents are
 * added from their table, so a new kind of document gets its test here without further work.
 */
const begin: Record<string, (clinic: Clinic) => Promise<void>> = {
  'an insured patient': chooseHind,
  async 'a parked cart'(clinic) {
    await chooseHind(clinic)
    await clinic.page.keyboard.press('F6')
    await expect(linesOf(clinic.page)).toHaveCount(0)
    await clinic.page.keyboard.press('F7')
    await dialogOf(clinic.page).getByRole('button', { name: 'استرجاع' }).last().click()
    await expect(linesOf(clinic.page)).toHaveCount(1)
  },
  ...Object.fromEntries(
    Object.entries(documents).map(([kind, write]) => [
      `${kind === 'appointment' ? 'an' : 'a'} ${kind}`,
      async (clinic: Clinic) => {
        await bill(clinic, kind, await write(clinic))
        await expect(linesOf(clinic.page)).toHaveCount(1)
      },
    ]),
  ),
}

// One test for each beginning, with the ways as steps. The steps share a clinic and a page, so
// whatever one of them leaves behind is carried into the next, as in a working day.
for (const [what, open] of Object.entries(begin)) {
  test(`${what} leaves nothing to the next customer, however it is emptied`, async ({ page }) => {
    const clinic = await openClinic(page)
    await openTill(clinic)
    for (const [way, empty] of Object.entries(ways)) {
      // Cakes that were ordered ahead are owed for, whatever the shelf says.
      if (what === 'a preorder' && way === 'parked and sold out') continue
      await test.step(way, async () => {
        await open(clinic)
        await empty(clinic)
        await sellWater(clinic)
      })
    }
    expect(await faultsInBooks(clinic.store.id)).toEqual([])
  })
}

// Bills a document at the till, sells the same document through the server and then tries to pay.
// The till has to offer to take it out, and after that neither the line nor the customer may
// remain for the water sale.
test('a document that was paid elsewhere takes its customer along', async ({ page }) => {
  const clinic = await openClinic(page)
  const { store, ointment } = clinic
  for (const [kind, write] of Object.entries(documents)) {
    // It may be sold again and again.
    if (kind === 'quotation') continue
    await test.step(kind, async () => {
      const document = await write(clinic)
      await bill(clinic, kind, document)
      await expect(linesOf(page)).toHaveCount(1)
      // A prescription is also named in the details of the sale, beside the source document that
      // the other kinds use.
      const meta = kind === 'prescription' ? { prescription_id: document.id } : {}
      const source_document = { kind, id: document.id }
      await sell(store.owner, saleOf([{ product: ointment, quantity: 1 }], { source_document, meta }))
      await page.getByRole('button', { name: 'نقدي فوري' }).click()
      await page.getByRole('button', { name: 'إخراجه وبيع الباقي' }).click()
      await sellWater(clinic)
    })
  }
})

test('prices that arrive after the next customer has come are not theirs', async ({ page }) => {
  const clinic = await openClinic(page)
  await openTill(clinic)
  await scan(page, ointmentCode)
  await expect(linesOf(page)).toHaveCount(1)
  await page.keyboard.press('F2')
  await dialogOf(page).getByRole('combobox', { name: 'العميل' }).fill('هند')
  await expect(page.getByRole('option', { name: /هند/ })).toBeVisible()
  // A gate that holds back the answer with her prices until the next customer's water is in the
  // cart.
  const answer = Promise.withResolvers<void>()
  // Waiting starts before the click that causes the request; started afterwards, it could miss it.
  const asked = page.waitForRequest(/customer_prices/)
  await page.route(/customer_prices/, async (route) => {
    await answer.promise
    await route.continue()
  })
  await page.getByRole('option', { name: /هند/ }).click()
  await asked
  await page.keyboard.press('Escape')
  await page.keyboard.press('F9')
  await scan(page, waterCode)
  await expect(linesOf(page)).toHaveText([/ماء/])
  // Registered before the gate opens, for the same reason. The sale is paid only once the late
  // answer has arrived, so the total shows whether it was applied.
  const answered = page.waitForResponse(/customer_prices/)
  answer.resolve()
  await answered
  await payWater(clinic)
})

test('an empty cart says whose it is, and is let go of with one press', async ({ page }) => {
  const clinic = await openClinic(page)
  const visit = await documents.appointment?.(clinic)
  // Her service is no product.
  await bill(clinic, 'appointment', visit as Document, [])
  await expect(page.getByText('هذه السلة باسم')).toContainText('هند')
  await page.getByRole('button', { name: 'سلة لعميل آخر' }).click()
  await sellWater(clinic)
  // The visit was neither sold nor closed by the water sale that followed it.
  const [row] = await clinic.store.owner.select('appointments', { select: 'status,sale_id' })
  expect(row).toEqual({ status: 'scheduled', sale_id: null })
})

test('a ticket is sold on account to whoever was chosen last', async ({ page }) => {
  const clinic = await openClinic(page)
  const firm = await newCustomer(clinic.store, { name: 'شركة النور' })
  await bill(clinic, 'repair', (await documents.repair?.(clinic)) as Document)
  await expect(linesOf(page)).toHaveCount(1)
  await page.keyboard.press('F2')
  // A locator searches anew at each use, so this one still works after the dialog has been closed
  // and opened again.
  const dialog = dialogOf(page)
  await expect(dialog).toContainText('هند')
  await dialog.getByRole('button', { name: 'إلغاء اختيار العميل' }).click()
  await dialog.getByRole('combobox', { name: 'العميل' }).fill('النور')
  await page.getByRole('option', { name: /شركة النور/ }).click()
  await page.keyboard.press('Escape')
  await scan(page, waterCode)
  await expect(linesOf(page)).toHaveCount(2)
  await page.keyboard.press('F2')
  await dialog.getByRole('button', { name: /آجل/ }).first().click()
  await expect(dialog).toContainText('شركة النور')
  await dialog.getByRole('button', { name: 'تأكيد البيع الآجل' }).click()
  await expect(linesOf(page)).toHaveCount(0)
  // Ointment at 20 and water at 3 make 23, and 26.45 with tax. With هند's price for the water it
  // would be 24.15, so the balance proves both who owes and whose prices were used.
  expect(await firm.balance()).toBe(26.45)
})

test('a patient who was let go of does not come back with the parked cart', async ({ page }) => {
  const clinic = await openClinic(page)
  // This patient is linked to the customer, which is how choosing her in the patients' tab brings
  // her special price along.
  await add(clinic, 'patients', { name: 'هند', customer_id: clinic.hind })
  await openTill(clinic)
  await page.getByRole('tab', { name: 'المرضى والمواعيد' }).click()
  await page.getByRole('button', { name: /هند/ }).click()
  await scan(page, waterCode)
  await page.keyboard.press('F2')
  await expect(dialogOf(page)).toContainText('طُبّقت أسعار خاصة للعميل')
  await page.keyboard.press('Escape')
  // She is let go of while the water stays in the cart. Parking and recalling must then keep both
  // facts: the line is there, the patient is not.
  await page.getByRole('button', { name: 'تغيير' }).click()
  await page.keyboard.press('F6')
  await expect(linesOf(page)).toHaveCount(0)
  await page.keyboard.press('F7')
  await dialogOf(page).getByRole('button', { name: 'استرجاع' }).click()
  await expect(linesOf(page)).toHaveText([/ماء/])
  await page.keyboard.press('F2')
  await expect(dialogOf(page)).toContainText('بلا مريض')
  // The ordinary price is back as well: 3.45 and not 1.15.
  await expect(dialogOf(page)).toContainText(/الإجمالي\s*3\.45/)
})

test('a visit is paid with its service and not without it, also by a father who is a patient', async ({
  page,
}) => {
  const clinic = await openClinic(page)
  const father = await newCustomer(clinic.store, { name: 'فهد' })
  await add(clinic, 'patients', { name: 'فهد', customer_id: father.id })
  // Each round makes a visit of its own. In the first the service stays in the cart, in the second
  // it is removed and only the water is paid.
  for (const isServed of [true, false]) {
    await bill(clinic, 'appointment', (await documents.appointment?.(clinic)) as Document)
    await scan(page, waterCode)
    await expect(linesOf(page)).toHaveCount(2)
    if (!isServed) {
      // With two lines in the cart the line has to be picked by its text, so the press helper
      // cannot be used.
      await linesOf(page).filter({ hasText: 'مرهم' }).click()
      await page.getByRole('button', { name: 'حذف', exact: true }).click()
    }
    await page.keyboard.press('F2')
    const dialog = dialogOf(page)
    // The payer is exchanged for the father, who is a patient himself. The visit must still be
    // settled by its service and not by who pays.
    await dialog.getByRole('button', { name: 'إلغاء اختيار العميل' }).click()
    await dialog.getByRole('combobox', { name: 'العميل' }).fill('فهد')
    await page.getByRole('option', { name: /فهد/ }).click()
    await dialog.getByRole('button', { name: 'تأكيد البيع' }).click()
    await expect(linesOf(page)).toHaveCount(0)
  }
  const visits = await clinic.store.owner.select('appointments', { select: 'status', order: 'created_at' })
  // In order of creation: the visit whose service was paid is done, and the other still stands as
  // scheduled although a sale was made from its cart.
  expect(visits).toEqual([{ status: 'done' }, { status: 'scheduled' }])
})
