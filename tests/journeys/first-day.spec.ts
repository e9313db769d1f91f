/*
 * Walks through the list of first steps on the home page, from the store's details to a sale whose
 * receipt reaches a print agent. Each step is opened from the list, done on its own page and then
 * checked back at home with `isTicked`. The order matters: the agent must run before its address
 * is entered, and the printer, the product and the name that are set up on the way are what the
 * final receipt depends on.
 */
import { expect, test } from '@playwright/test'
import { decodeZatcaTlv } from '#src/domain/einvoice/qr-content.ts'
import { codeOnPaper, startPrintAgent } from '#tests/harness/print-agent.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'

test('a new owner goes from an empty store, step by step, to the first printed receipt', async ({ page }) => {
  const store = await newStore({ type: 'grocery' })
  // Nobody has named the store yet, and its cashier has an account.
  await store.owner.insert('settings', { key: 'business_name', value: 'فانتو POS' }, { upsert: true })
  await store.as('cashier')
  const agent = await startPrintAgent()
  await page.goto(`${store.address}/${store.slug}pos/`)
  await signIn(page, store)

  const steps = page.getByRole('region', { name: 'ابدأ من هنا' })
  // A step is a link only while it is still to be done; `isTicked` relies on that.
  const step = (title: string) => steps.getByRole('link', { name: title })
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const field = (name: string) => page.getByLabel(name, { exact: true })
  const home = () => page.getByRole('link', { name: 'الرئيسية' }).first().click()
  const isTicked = async (title: string) => {
    await home()
    // The item must be seen first. Without this, the missing link would also be found on a page
    // that has not loaded its list yet.
    await expect(steps.getByRole('listitem').filter({ hasText: title })).toBeVisible()
    await expect(step(title)).toHaveCount(0)
  }

  await step('بيانات النشاط والضريبة').click()
  await page.getByLabel('اسم النشاط').fill('بقالة النور')
  await page.getByLabel('الرقم الضريبي').fill('300000000000003')
  await page.getByRole('tab', { name: 'الطابعة' }).click()
  await page.getByRole('switch', { name: 'طباعة تلقائية بعد البيع' }).press('Space')
  await page.getByRole('radio', { name: 'وكيل الطباعة الصامتة' }).check()
  await page.getByLabel('عنوان الوكيل المحلي').fill(agent.url)
  // Printing is automatic and silent from here on, so the sale below needs no further click to
  // reach the agent.
  await page.getByLabel('الطابعة المختارة للطباعة التلقائية الصامتة').selectOption('XP-80C')
  await button('حفظ الإعدادات').click()
  await expect(page.getByText('تم حفظ الإعدادات')).toBeVisible()
  await isTicked('بيانات النشاط والضريبة')

  await step('إضافة الأصناف').click()
  await button('إضافة أول منتج').click()
  await field('اسم المنتج').fill('حليب')
  await field('سعر البيع').fill('10')
  await field('الكمية').fill('5')
  await button('إضافة المنتج').click()
  await expect(page.getByRole('row', { name: /حليب/ })).toBeVisible()
  await isTicked('إضافة الأصناف')

  await step('العملاء').click()
  await button('إضافة عميل').click()
  await page.getByLabel('اسم العميل').fill('أم خالد')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('row', { name: /أم خالد/ })).toBeVisible()
  await isTicked('العملاء')

  await step('قالب الطباعة').click()
  // This step asks for no entry: looking at the preview, which already bears the new name, is
  // enough.
  await expect(page.getByRole('article', { name: 'معاينة الإيصال' })).toContainText('بقالة النور')
  // The last step takes the list along.
  await home()
  await expect(page.getByRole('heading', { level: 1 })).toContainText('بقالة النور')
  await expect(steps).toHaveCount(0)

  await page.getByRole('link', { name: 'فتح الكاشير' }).click()
  await page.getByRole('button', { name: /حليب/ }).click()
  await expect(page.locator('[data-line]')).toContainText('حليب')
  await page.keyboard.press('F2')
  // The price of 10 plus 15% tax. The field is filled in beforehand, so Enter alone completes the
  // sale.
  await expect(field('المبلغ المدفوع')).toHaveValue('11.50')
  await page.keyboard.press('Enter')
  // The paper arrives some time after the sale, and exactly one job may come of it.
  await expect.poll(() => agent.jobs.length).toBe(1)
  const [paper] = agent.papers()
  const code = decodeZatcaTlv(String(paper && codeOnPaper(paper)))
  // In the ZATCA code, tag 1 is the seller's name and tag 4 the total with tax. The name must be
  // the one entered in the settings, not the one the store began with.
  expect([code.get(1), code.get(4)]).toEqual(['بقالة النور', '11.50'])
  await agent.stop()
})
