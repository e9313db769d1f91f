/*
 * Two tests of dialogs whose record changes on the server while the page still holds an older
 * copy. In both the page is loaded first and the owner's client writes behind its back, so the
 * order of loading, writing and pressing is what is being tested. The first looks at what a dialog
 * shows on opening, the second at what saving an open one does to a colleague's addition.
 */
import { randomUUID } from 'node:crypto'
import { expect, test } from '@playwright/test'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

test('a dialog opens on its record as it stands, and of two presses on the last one', async ({ page }) => {
  const store = await newStore()
  const [first, second] = (await store.owner.insert(
    'suppliers',
    ['مصنع التمور', 'مزارع الوادي'].map((name) => ({ id: randomUUID(), name })),
  )) as { id: string }[]
  await page.goto(`${store.address}/${store.slug}pos/suppliers`)
  await signIn(page, store)
  await page.goto(`${store.address}/${store.slug}pos/suppliers`)
  const edit = (name: string) => page.getByRole('row', { name }).getByRole('button', { name: 'تعديل' })
  const field = (name: string) => page.getByRole('dialog').getByLabel(name)
  await expect(edit('مزارع الوادي')).toBeVisible()
  // The list is drawn by now, so the new address can reach the dialog only if the record is read
  // again on opening.
  await store.owner.update('suppliers', { address: 'القصيم' }, { id: `eq.${second?.id}` })

  // The line is slow, and the person presses again.
  const isRead = ({ search }: URL) => search.includes(`id=eq.${first?.id}`)
  // A handler that neither answers nor continues leaves the request hanging, so the first
  // supplier's read does not finish.
  await page.route(isRead, () => undefined)
  await edit('مصنع التمور').click()
  await edit('مزارع الوادي').click()
  await expect(field('اسم المورد *')).toHaveValue('مزارع الوادي')
  await expect(field('العنوان')).toHaveValue('القصيم')
})

test('a recipe keeps what a colleague adds while its editor is open and the line is gone for a moment', async ({
  page,
}) => {
  const store = await newStore({ type: 'restaurant' })
  const product = (name: string) => newProduct(store, { name, sell_price: 5 })
  const [cake, flour, cinnamon] = [await product('كعكة'), await product('طحين'), await product('قرفة')]
  const line = ({ id }: { id: string }, qty: number) => ({ component_product_id: id, qty })
  // Each call names all the components the recipe is to have, which is why the flour is repeated
  // below.
  const write = (...p_components: ReturnType<typeof line>[]) =>
    store.owner.rpc('save_recipe', { p_product_id: cake.id, p_components })
  await write(line(flour, 1))
  await page.goto(`${store.address}/${store.slug}pos/recipes`)
  await signIn(page, store)
  await page.goto(`${store.address}/${store.slug}pos/recipes`)
  await page.getByRole('row', { name: 'كعكة' }).click()
  const dialog = page.getByRole('dialog')
  await expect(dialog).toContainText('طحين')

  await write(line(flour, 1), line(cinnamon, 0.1))
  await page.context().setOffline(true)
  await expect(page.getByTestId('connection-chip')).toHaveAttribute('data-status', 'offline')
  // Listening starts before the line is back; otherwise the answer could pass before anybody waits
  // for it.
  const readAgain = page.waitForResponse((answer) => answer.url().includes('/product_components'))
  await page.context().setOffline(false)
  await readAgain
  await dialog
    .getByRole('textbox', { name: /الكمية/ })
    .first()
    .fill('3')
  await dialog.getByRole('button', { name: 'حفظ الوصفة' }).click()
  await expect(dialog).toHaveCount(0)
  const stored = await store.owner.select('product_components', { select: 'qty', order: 'qty.asc' })
  // Sorted by quantity: the colleague's cinnamon is still 0.1, and the flour went from 1 to 3. An
  // editor that saved just what it had opened with would have dropped the cinnamon.
  expect(stored).toEqual([{ qty: 0.1 }, { qty: 3 }])
})
