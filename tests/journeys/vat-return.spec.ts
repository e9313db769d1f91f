/*
 * Builds one month of trade in a new store through the owner's API calls, then reads it back on
 * screen as an accountant. A credit sale, a partial refund and a received purchase supply the
 * numbers, and the VAT report, aged balances and partner statement must each agree with them. The
 * order matters: the refund needs the sale's id, and the receipt needs the id of the order's line.
 */
import { expect, test } from '@playwright/test'
import { printedText } from '#tests/harness/printed-text.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell } from '#tests/harness/till.ts'

test('at the end of a month an accountant checks the VAT return, prints it, and sends out a statement', async ({
  page,
}) => {
  const store = await newStore()
  const { owner } = store
  await owner.insert('settings', [{ key: 'tax_number', value: '300000000000003' }], { upsert: true })
  const tea = await newProduct(store, { name: 'شاي', sell_price: 100, cost_price: 60 })
  const sara = await newCustomer(store, { name: 'سارة القحطاني' })
  // Three at 100 make 300 before tax and 45 tax, so the customer owes 345.
  const sale = saleOf([{ product: tea, quantity: 3 }], { payment_method: 'credit', customer_id: sara.id })
  await sell(owner, sale)
  // One of the three pieces comes back: 100 and 15 tax, or 115 off the debt.
  const refund = (await owner.rpc('post_refund', {
    p_refund: { sale_id: sale.p_sale.id },
    p_items: [{ product_id: tea.id, quantity: 1 }],
  })) as { refund_number: string }
  const [supplier] = (await owner.insert('suppliers', { name: 'النخيل' })) as { id: string }[]
  const order = (await owner.rpc('create_purchase_order', {
    p_order: { supplier_id: supplier?.id, tax_amount: 9 },
    p_items: [{ product_id: tea.id, product_name: 'شاي', quantity: 1, unit_price: 60 }],
  })) as { id: string }
  // Goods are received per order line, so the line's id is read back first.
  const [item] = (await owner.select('purchase_order_items', {
    filters: { purchase_order_id: `eq.${order.id}` },
  })) as { id: string }[]
  await owner.rpc('receive_purchase_order', {
    p_order_id: order.id,
    p_items: [{ item_id: String(item?.id), qty: 1 }],
  })

  const accountant = await store.as('accountant', {
    vat_report: true,
    aged_balances: true,
    partner_statement: true,
  })
  const paper = await printedText(page)
  const home = `${store.address}/${store.slug}pos`
  await page.goto(`${home}/vat-report`)
  await signIn(page, store, accountant)
  await page.goto(`${home}/vat-report`)

  // The name is matched as a pattern, and the first row is taken because a phrase may occur in
  // several.
  const line = (name: string) => page.getByRole('row', { name: new RegExp(name) }).first()
  await expect(line('المبيعات الخاضعة')).toContainText(/300\.00.*45\.00/)
  await expect(line('تعديلات المبيعات')).toContainText(/100\.00.*15\.00/)
  await expect(line('المشتريات الخاضعة')).toContainText(/60\.00.*9\.00/)
  // 300 - 100 - 60 = 140 before tax, and 45 - 15 - 9 = 21 of tax.
  await expect(line('صافي الضريبة المستحقة للهيئة')).toContainText(/140\.00.*21\.00/)

  // The label itself counts the documents: the single refund.
  await line('تعديلات المبيعات')
    .getByRole('button', { name: /التفاصيل \(1 مستند\)/ })
    .click()
  await page.getByRole('row', { name: refund.refund_number }).click()
  const dialog = page.getByRole('dialog')
  await expect(dialog).toContainText('ضريبة القيمة المضافة المستحقة')
  await dialog.getByRole('button', { name: 'إغلاق' }).last().click()

  // The dialog locator is looked up anew at each use, so it finds the export dialog although it
  // was first used for the refund's.
  const print = async () => {
    await page.getByRole('button', { name: 'تصدير', exact: true }).click()
    await dialog.getByRole('button', { name: 'طباعة', exact: true }).click()
  }
  await print()
  // The s flag lets the dots run across line breaks between the tax number and the net amount.
  await expect.poll(paper).toMatch(/الرقم الضريبي: 300000000000003.*صافي الضريبة المستحقة للهيئة.*21\.00/s)

  await page.goto(`${home}/aged-balances`)
  await expect(page.getByRole('row', { name: /سارة القحطاني/ })).toContainText('230.00')
  await page.getByRole('radio', { name: /ذمم الموردين/ }).click()
  // The purchase is still unpaid: 60 and 9 tax.
  await expect(page.getByRole('row', { name: /النخيل/ })).toContainText('69.00')

  await page.goto(`${home}/partner-statement`)
  await page.getByRole('row', { name: /سارة القحطاني/ }).click()
  // Charged, credited and left over: 345 - 115 = 230, the same balance as in the aged list.
  await expect(page.getByRole('row', { name: /رصيد ختامي/ })).toContainText(/345\.00.*115\.00.*230\.00/)
  await page.getByRole('button', { name: 'طباعة كشف الحساب' }).click()
  await expect.poll(paper).toMatch(/كشف حساب: سارة القحطاني.*230\.00/s)
})
