/*
 * Checks the table operations against hand-made API objects, so no server is involved. The cases
 * follow a page request out and its rows back through the schema, then the writes whose answer is
 * empty, then the filter built from typed text.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { z } from 'zod'
import type { ApiClient } from './api-client.ts'
import { searchFilter } from './search-filter.ts'
import { tableCrud } from './table-crud.ts'

// Gives `console.warn` its own behaviour back after the test that silences it.
afterEach(() => vi.restoreAllMocks())

const products = tableCrud('products', z.object({ id: z.string(), stock: z.number().default(0) }))

it('asks for the rows of a page and leaves out those that do not fit', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const page = vi.fn(async () => ({ rows: [{ id: 'a' }, { id: 7 }], total: 60 }))
  const answer = await products.page({ page } as unknown as ApiClient, { page: 2, pageSize: 25 })
  expect(answer).toEqual({ rows: [{ id: 'a', stock: 0 }], total: 60 })
  // Pages count from 0: 2 × 25 = 50 is the first row, and 50 + 25 − 1 = 74 the last, both
  // included.
  expect(page).toHaveBeenCalledWith('products', { from: 50, to: 74, order: 'created_at.desc' })
  expect(warn.mock.calls[0]?.[0]).toContain('id:')
})

it('does not pass for saved what the server did not return', async () => {
  const api = { insert: async () => [], update: async () => [] } as unknown as ApiClient
  await expect(products.create(api, {})).rejects.toThrow('لم يُرجِع الخادم السجل المُنشأ')
  await expect(products.update(api, 'a', {})).rejects.toThrow('لم يُرجِع الخادم السجل المُحدَّث')
})

it('makes a safe filter of any typed text', () => {
  // Signs with a meaning in the filter turn into spaces and the ends are trimmed; text of such
  // signs alone gives no filter.
  expect(searchFilter(' (ab*cd) ', ['name', 'barcode'], ['sku'])).toEqual({
    or: '(name.ilike.*ab cd*,barcode.ilike.*ab cd*,sku.eq.ab cd)',
  })
  expect(searchFilter(' ,(', ['name'])).toEqual({})
})
