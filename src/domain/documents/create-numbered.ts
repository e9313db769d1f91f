import type { ApiClient } from '#src/core/api-client.ts'
import { insertOnce } from '#src/core/table-crud.ts'

type Numbered = {
  table: string
  /** Its series, as `QT`. */
  kind: 'QT' | 'DN' | 'RPR'
  /** The column that takes the number. */
  column: string
}

/**
 * Writes a document under the next number of its kind. `id` is the device's own: the same document sent again, after an
 * answer that was lost, is there once and keeps its number.
 */
export async function createNumbered(
  api: ApiClient,
  { table, kind, column }: Numbered,
  row: { id: string } & Record<string, unknown>,
): Promise<unknown> {
  const [known] = await api.select(table, { filters: { id: `eq.${row.id}` }, limit: 1 })
  if (known) return known
  const number = String((await api.rpc('next_document_number', { p_kind: kind })) ?? '')
  const [created] = await insertOnce(api, table, { ...row, [column]: number })
  return created
}
