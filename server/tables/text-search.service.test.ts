/*
 * Runs the statements that textSearch builds on a test database and checks which of the inserted
 * rows the index names. A query string is parsed into conditions, the search leaves its ids in a
 * setting, and a second statement reads them back as positions in the inserted rows. An empty list
 * means that the index found nothing, undefined that it was not used or found too many.
 */
import { expect, it } from 'vitest'
import { database, newStore } from '#tests/harness/store.ts'
import type { Caller } from '../caller.ts'
import { catalogueOf } from './catalogue.ts'
import { parseTableRequest } from './request.ts'
import { textSearch } from './text-search.ts'

it('looks parts of texts up in the index, in the caller’s store alone', async () => {
  const [mine, other] = [await newStore(), await newStore()]
  const rows = [
    { name: 'شاي أخضر', barcode: '6281001' },
    { name: 'قهوة', scientific_name: 'Coffea Arabica' },
    { name: 'فلتر زيت', attrs: { oem_numbers: ['90915-YZZD2'] } },
    { name: '100% عصير' },
  ]
  const added = (await mine.owner.insert('products', rows)) as { id: string }[]
  // With the same rows in a second store, an id from there would show up as position -1.
  await other.owner.insert('products', rows)
  const table = (await catalogueOf(database())).get('products')
  if (!table) throw new Error('There are no products.')
  const caller = { storeId: mine.id } as Caller
  const find = async (query: string) => {
    const { where } = parseTableRequest(new URLSearchParams(query))
    const search = textSearch(table, where)
    if (!search) return undefined
    const answers: string[] = []
    const onRow = (row: Buffer) => void answers.push(row.toString())
    // The setting lasts only as long as its transaction, so it is read in the same call as the
    // search.
    const found = { text: `select current_setting('vantu.found')`, values: [] }
    await database().read(
      caller,
      [search, found].map((statement) => ({ ...statement, onRow })),
    )
    const ids = answers[1]?.match(/[0-9a-f-]{36}/g) ?? []
    return answers[0]?.includes('true')
      ? ids.map((id) => added.findIndex((row) => row.id === id)).sort()
      : undefined
  }
  const picker = (text: string) =>
    `is_active=is.true&or=(name.ilike.*${text}*,barcode.eq.${text},scientific_name.ilike.*${text}*,attrs->>oem_numbers.ilike.*${text}*)`
  expect(await find(picker('أخضر'))).toEqual([0])
  expect(await find(picker('6281001'))).toEqual([0])
  expect(await find(picker('arabica'))).toEqual([1])
  expect(await find(picker('yzzd2'))).toEqual([2])
  // Decoding turns %25 into %, so the pattern is 100\%*, where the backslash makes the percent
  // sign literal.
  expect(await find('name=ilike.100\\%25*')).toEqual([3])
  expect(await find('barcode=ilike.6281*')).toEqual([0])
  expect(await find(picker('nothing'))).toEqual([])
  // Too short for the index, turned round, or about a column that it does not hold.
  for (const query of [picker('شا'), 'name=not.ilike.*أخضر*', 'or=(name.ilike.*أخضر*,unit.eq.قطعة)']) {
    expect(await find(query), query).toBeUndefined()
  }
  // One row more than the 1000 that textSearch passes as its limit.
  await mine.owner.insert(
    'products',
    Array.from({ length: 1001 }, (_, index) => ({ name: `كوب ${index}` })),
  )
  expect(await find(picker('كوب')), 'more than are worth naming').toBeUndefined()
  // The request itself still counts them all, since the index only narrows it down.
  expect(await mine.owner.count('products', { name: 'ilike.*كوب*' })).toBe(1001)
})
