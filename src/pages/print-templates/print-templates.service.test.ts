/*
 * Runs the template calls in one new store whose owner client the tests share. The first test
 * works on templates of the usual kind, while the others insert rows of a kind of their own, so
 * the lists they read hold just those rows. Between them they cover moving and protecting the
 * default mark, two saves from one stale copy, and the reading of badly stored options.
 */
import { beforeAll, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { changedMeanwhile } from '#src/core/changed-fields.ts'
import { defaultReceiptOptions } from '#src/domain/sales/receipt-options.ts'
import { newStore } from '#tests/harness/store.ts'
import { type PrintTemplate, printTemplatesApi } from './print-templates.ts'

let owner: ApiClient

beforeAll(async () => {
  owner = (await newStore()).owner
})

const named = (rows: readonly PrintTemplate[], name: string) =>
  rows.find((row) => row.name === name) as PrintTemplate

it('a store always has one default template, which cannot be deleted', async () => {
  // Neither row is marked and ب goes in first, so أ can only become the default by the name order
  // of the list.
  await owner.insert('print_templates', [{ name: 'ب' }, { name: 'أ' }])
  const first = await printTemplatesApi.ensureDefault(owner)
  expect(first.map(({ name, is_default }) => [name, is_default])).toEqual([
    ['أ', true],
    ['ب', false],
  ])
  await printTemplatesApi.setDefault(owner, named(first, 'ب'))
  const then = await printTemplatesApi.list(owner)
  expect(then.filter((row) => row.is_default).map(({ name }) => name)).toEqual(['ب'])

  // The row comes from the second list because remove goes by the mark on the row it is given; in
  // `first`, ب is still unmarked.
  await expect(printTemplatesApi.remove(owner, named(then, 'ب'))).rejects.toThrow(
    'لا يمكن حذف القالب الافتراضي',
  )
  await expect(printTemplatesApi.save(owner, named(then, 'ب'), { name: ' ' })).rejects.toThrow(
    'اسم القالب مطلوب',
  )
  await printTemplatesApi.remove(owner, named(then, 'أ'))
  expect(await printTemplatesApi.list(owner)).toHaveLength(1)
})

it('two who design one template keep each other’s footer', async () => {
  await owner.insert('print_templates', { name: 'مشترك', kind: 'shared' })
  const [opened] = await printTemplatesApi.list(owner, 'shared')
  if (!opened) throw new Error('No template')
  // Both designers save from the same `opened` row, which is not read again, so the second and
  // third saves start from stale options.
  const design = (options: object) =>
    printTemplatesApi.save(owner, opened, { options_json: { ...opened.options_json, ...options } })
  await design({ footerText: 'شكراً' })
  await design({ headerText: 'حي الورود' })
  // The footer now differs from the one in `opened`, so a third footer is refused, whereas the
  // header above touched another option and went through.
  await expect(design({ footerText: 'إلى اللقاء' })).rejects.toThrow(changedMeanwhile)
  const [after] = await printTemplatesApi.list(owner, 'shared')
  expect(after?.options_json).toMatchObject({ footerText: 'شكراً', headerText: 'حي الورود' })
})

it.each([
  ['no JSON', {}],
  [JSON.stringify({ showQr: '0', fontScale: '2', paperWidth: 58 }), { showQr: false, paperWidth: '58' }],
  [
    { showQr: 'FALSE', headerText: 'undefined', footerText: 7, fontScale: 1.2 },
    { footerText: '7', fontScale: 1.2 },
  ],
])('options saved as %j are read field by field', async (options_json, read) => {
  // The options' own JSON serves as the kind, which gives each case a list with a single row.
  const kind = JSON.stringify(options_json)
  await owner.insert('print_templates', { name: 'قديم', kind, options_json })
  const [template] = await printTemplatesApi.list(owner, kind)
  expect(template?.options_json).toEqual({ ...defaultReceiptOptions, ...read })
})
