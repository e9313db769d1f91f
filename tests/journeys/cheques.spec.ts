/*
 * Follows one incoming cheque through the browser from entry to deposit to bounce, and then the
 * cash payment that settles the debt behind it. The store starts with a debt of 250 posted
 * straight into the journal, and each step works on the same customer and cheque, so the steps
 * cannot change places. After each of them expectStatement leaves for the customers page and reads
 * the statement there, which is why the test goes back to the cheques page before its next step.
 */
import { expect, type Page, test } from '@playwright/test'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'

test("a customer's cheque comes in, goes to the bank and bounces, and his statement says so each time", async ({
  page,
}) => {
  const store = await newStore()
  const debt = 'دين قديم'
  const cheque = 'شيك 000417 من سارة القحطاني'
  const [customer] = (await store.owner.insert('customers', { name: 'سارة القحطاني' })) as { id: string }[]
  // The entry balances at 250 on each side, and the line on 1103 names the customer, which puts
  // the debt on his statement.
  await store.owner.rpc('post_journal_entry', {
    p_entry: { description: debt },
    p_lines: [
      { account_code: '1103', debit: 250, party_type: 'customer', party_id: customer?.id },
      { account_code: '4102', credit: 250 },
    ],
  })
  await signIn(page, store)
  const home = `${store.address}/${store.slug}pos`
  // Locators are looked up anew at each use, so this means whichever dialog is last in the page at
  // that moment.
  const dialog = page.getByRole('dialog').last()
  const row = page.getByRole('row', { name: /000417/ })

  await page.goto(`${home}/cheques`)
  await page.getByRole('button', { name: 'شيك مقبوض جديد' }).click()
  // Saved empty first. The refusal has to leave the dialog open, because the next steps fill in
  // the same one.
  await dialog.getByRole('button', { name: 'حفظ' }).click()
  await expect(dialog).toContainText('رقم الشيك مطلوب')
  await dialog.getByRole('combobox', { name: 'العميل' }).fill('سارة')
  await page.getByRole('option', { name: 'سارة القحطاني' }).click()
  await dialog.getByLabel('رقم الشيك').fill('000417')
  await dialog.getByLabel('المبلغ').fill('250')
  await dialog.getByRole('button', { name: 'حفظ' }).click()
  await expect(page.getByText('تم تسجيل الشيك المقبوض')).toBeVisible()
  await expect(row).toContainText('تحت التحصيل')
  // 250 owed less a cheque of 250 gives 0.00, although the bank has not paid yet.
  await expectStatement(page, home, [debt, cheque], '0.00')

  await page.goto(`${home}/cheques`)
  await row.getByRole('button', { name: 'إيداع' }).click()
  // The store's usual account is proposed.
  await expect(dialog.getByLabel('الحساب البنكي')).toHaveValue('1102')
  await dialog.getByRole('button', { name: 'إيداع' }).click()
  await expect(row).toContainText('مودع')
  // The deposit adds no line to the statement and leaves the balance alone.
  await expectStatement(page, home, [debt, cheque], '0.00')

  await page.goto(`${home}/cheques`)
  // The row has to be drawn as deposited before the bounce happens elsewhere; a page that loaded
  // later would know of it already and the stale press could not be tried.
  await expect(row).toContainText('مودع')
  // Somebody else has heard from the bank meanwhile.
  const [known] = (await store.owner.select('cheques')) as { id: string }[]
  await store.owner.rpc('cheque_bounce', { p_cheque_id: known?.id ?? '' })
  await row.getByRole('button', { name: 'ارتداد' }).click()
  await dialog.getByRole('button', { name: 'تأكيد الارتداد' }).click()
  await expect(page.getByText('لا يمكن ذلك — الشيك 000417 ارتد من قبل')).toBeVisible()
  await expect(row).toContainText('مرتد')
  await expect(row.getByRole('button', { name: 'تحصيل' })).toBeHidden()
  // 250 less 250 and 250 again: the bounce brings the whole debt back as a third line.
  await expectStatement(page, home, [debt, cheque, 'ارتداد الشيك 000417'], '250.00')

  // He pays in cash in the end, for that very debt.
  await page.goto(`${home}/payments`)
  await page.getByRole('row', { name: /سارة القحطاني/ }).click()
  await expect(dialog.getByLabel('مبلغ الدفعة *')).toHaveValue('250.00')
  await dialog.getByRole('button', { name: 'تسجيل التسوية' }).click()
  await expect(page.getByText(/سُجّلت دفعة .*250.* وسُوّيت على JE-/)).toBeVisible()
  await expect(page.getByText('لا توجد بنود مفتوحة')).toBeVisible()
  await expectStatement(page, home, [debt, cheque, 'ارتداد الشيك 000417', 'تحصيل من سارة القحطاني'], '0.00')
})

/** His account, line by line, with what he owes after the last one. */
async function expectStatement(page: Page, home: string, lines: readonly string[], balance: string) {
  await page.goto(`${home}/customers`)
  await page.getByRole('row', { name: /سارة القحطاني/ }).click()
  await page.getByRole('button', { name: 'كشف الحساب' }).click()
  const rows = page.getByRole('dialog').last().getByRole('row')
  // Given a list, toContainText wants matching rows in this order but lets other rows stand
  // between them. The heading row comes first.
  await expect(rows).toContainText(['التاريخ', ...lines])
  // The anchor keeps 250.00 from passing for 0.00.
  await expect(rows.last().getByRole('cell').last()).toHaveText(new RegExp(`^${balance} `))
}
