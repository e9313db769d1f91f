import type { z } from 'zod'
import type { ApiClient, Filters } from './api-client.ts'
import { ApiError } from './api-error.ts'
import { changedFields } from './changed-fields.ts'
import { validateRows } from './rows.ts'
import { type Changes, type Opened, saveChanges } from './save-changes.ts'

export type ListQuery = {
  select?: string
  filters?: Filters
  order?: string
  limit?: number
  signal?: AbortSignal
}

export type PageQuery = {
  /** Counted from 0. */
  page: number
  pageSize: number
  select?: string
  filters?: Filters
  order?: string
  signal?: AbortSignal
}

const newestFirst = 'created_at.desc'

/** The operations that every table of the back office needs; rows that do not fit the schema never get out. */
export function tableCrud<T>(table: string, schema: z.ZodType<T>) {
  const first = (rows: readonly unknown[]): T | null => validateRows(schema, rows)[0] ?? null
  return {
    table,

    async list(api: ApiClient, query: ListQuery = {}): Promise<T[]> {
      return validateRows(schema, await api.select(table, { order: newestFirst, ...query }))
    },

    async page(api: ApiClient, query: PageQuery): Promise<{ rows: T[]; total: number | null }> {
      const { page, pageSize, ...rest } = query
      const from = page * pageSize
      const answer = await api.page(table, { order: newestFirst, ...rest, from, to: from + pageSize - 1 })
      return { rows: validateRows(schema, answer.rows), total: answer.total }
    },

    async get(api: ApiClient, id: string, select = '*'): Promise<T | null> {
      return first(await api.select(table, { select, filters: { id: `eq.${id}` }, limit: 1 }))
    },

    async create(api: ApiClient, row: object): Promise<T> {
      const created = first(await insertOnce(api, table, row))
      if (created === null) throw new Error('لم يُرجِع الخادم السجل المُنشأ')
      return created
    },

    async update(api: ApiClient, id: string, patch: object): Promise<T> {
      const updated = first(await api.update(table, patch, { id: `eq.${id}` }))
      if (updated === null) throw new Error('لم يُرجِع الخادم السجل المُحدَّث')
      return updated
    },

    /** What a form has changed of the record that it was opened on: `saveChanges` says when it holds. */
    save<Row extends T & Opened>(
      api: ApiClient,
      opened: Row,
      fields: Changes<Row>,
      seen?: readonly (keyof Row)[],
    ): Promise<Row> {
      return saveChanges(api, [table, schema as unknown as z.ZodType<Row>], opened, fields, seen)
    },

    async remove(api: ApiClient, id: string): Promise<void> {
      await api.delete(table, { id: `eq.${id}` })
    },
  }
}

/**
 * Inserts a row. One that brings an identifier of the device's own is there once, also when sent again after a lost
 * answer, and holds what was sent last.
 */
export async function insertOnce(api: ApiClient, table: string, row: object): Promise<unknown[]> {
  try {
    return await api.insert(table, row)
  } catch (failure) {
    const isTaken = failure instanceof ApiError && failure.code === '23505'
    const id = 'id' in row && row.id
    const filters = { id: `eq.${id}` }
    const [known] = isTaken && id ? await api.select(table, { filters }) : []
    // Something else that only one row may have, as the code of a branch.
    if (!known) throw failure
    const changed = changedFields(row, known)
    return Object.keys(changed).length > 0 ? api.update(table, changed, filters) : [known]
  }
}
