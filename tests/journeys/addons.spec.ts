/*
 * Walks a manager through the reminder templates, the assistant and the product description writer
 * in a single session. One credit sale made beforehand supplies the debt that the reminder quotes
 * and the invoice that is sent later. The steps share one page and one store, so their order
 * matters: the conversation, for example, is counted from its first question on.
 */
import { expect, test } from '@playwright/test'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell } from '#tests/harness/till.ts'

test('a manager words the reminders of debts, asks the assistant, and has a product described', async ({
  page,
}) => {
  const store = await newStore()
  const manager = await store.as('manager')
  const product = await newProduct(store, { name: 'حليب', sell_price: 20 })
  const customer = await newCustomer(store, { name: 'سعد الحربي', phone: '0551234567' })
  const debt = { customer_id: customer.id, customer_name: 'سعد الحربي', payment_method: 'credit' }
  // Sold on credit, 20 plus 15 percent tax leaves a debt of 23.00, the sum that the reminder must
  // show.
  await sell(store.owner, saleOf([{ product, quantity: 1 }], debt))
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const open = (path: string) => page.goto(`${store.address}/${store.slug}pos${path}`)
  /** To whom a link to WhatsApp leads, and with which words. */
  const messageOf = async (name: string) => {
    // The path holds the phone number, and `searchParams` decodes the text. The local 0551234567
    // is expected as 966551234567, with the country code in place of the leading zero.
    const link = new URL((await page.getByRole('link', { name }).getAttribute('href')) ?? '')
    return `${link.pathname} ${link.searchParams.get('text')}`
  }

  await open('/whatsapp')
  await signIn(page, store, manager)
  await open('/whatsapp')
  const template = page.getByLabel(/^قالب تذكير المديونية/)
  await template.fill('{customer}: {balance}')
  // The reminder follows what is typed.
  expect(await messageOf('إرسال تذكير')).toBe('/966551234567 سعد الحربي: 23.00 ر.س')
  await button('حفظ القوالب').click()
  await expect(page.getByText('تم حفظ قوالب واتساب')).toBeVisible()
  // Only a reload proves that the template was stored and isn't just left over in the field.
  await page.reload()
  await expect(template).toHaveValue('{customer}: {balance}')
  // Saving an empty template brings the default wording back, rather than an empty message.
  await template.fill('')
  await button('حفظ القوالب').click()
  await expect(template).toHaveValue(/^مرحباً {customer}،/)

  await open('/sales')
  await page.getByText('INV-000001').first().click()
  // The `s` flag lets `.*` run across line breaks between the greeting and the invoice number.
  expect(await messageOf('إرسال الفاتورة عبر واتساب')).toMatch(
    /^\/966551234567 مرحباً سعد الحربي،.*INV-000001/s,
  )
  await button('إغلاق').first().click()

  await page.getByRole('link', { name: 'المساعد الذكي' }).first().click()
  const question = page.getByPlaceholder('اكتب سؤالك المحاسبي أو المخزني هنا...')
  const conversation = page.getByRole('log').getByRole('listitem')
  // This question makes the assistant fail, which has to show as a message and not as a broken
  // page.
  await question.fill('status 503')
  await question.press('Enter')
  await expect(page.getByText('تعذّر الوصول إلى المساعد الذكي — حاول بعد قليل')).toBeVisible()
  // The service is away, and not the server: the till goes on as it was.
  await question.fill('كم بعنا؟')
  await question.press('Enter')
  // The failed question stays in the list without a reply: two questions and one answer make three
  // items.
  await expect(conversation).toHaveText([/^أنتstatus 503$/, /^أنتكم بعنا؟$/, /سمعت: كم بعنا؟$/])
  await button('تنبيهات المخزون والصلاحية').click()
  // The ready-made button adds a question and its answer, 3 + 2 = 5.
  await expect(conversation).toHaveCount(5)

  await open('/products')
  await button('إضافة منتج').click()
  // Without a name there is nothing to describe, so the first press must only ask for one.
  await button('توليد الوصف و SEO').click()
  await expect(page.getByText('أدخل اسم الصنف أولاً لتوليد الوصف الذكي وعناوين SEO')).toBeVisible()
  await page.getByLabel('اسم المنتج', { exact: true }).fill('خبز')
  await page.getByLabel('سعر البيع', { exact: true }).fill('2')
  await button('توليد الوصف و SEO').click()
  await expect(page.getByText('SEO (عربي): خبز طازج')).toBeVisible()
  await button('إضافة المنتج').click()
  await expect(page.getByText('تم إضافة المنتج بنجاح')).toBeVisible()
  const filters = { name: 'eq.خبز' }
  // The English text is appended to the description and also kept by itself in `attrs`; a field
  // that the writer left blank is stored as an empty string.
  expect(await store.owner.select('products', { select: 'description,attrs', filters })).toEqual([
    {
      description: 'خبز طازج كل صباح\nEN: Fresh every morning',
      attrs: {
        description_en: 'Fresh every morning',
        seo_title_ar: 'خبز طازج',
        seo_title_en: 'Fresh',
        seo_description_ar: 'يصلك اليوم',
        seo_description_en: '',
      },
    },
  ])
})
