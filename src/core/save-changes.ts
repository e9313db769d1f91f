import type { z } from 'zod'
import type { ApiClient } from './api-client.ts'
import { ApiError } from './api-error.ts'
import { changedFields, changedMeanwhile, isContested, isSame } from './changed-fields.ts'
import { validateRows } from './rows.ts'

/** A record as its form was opened on it. */
export type Opened = { id: string; updated_at: string | null }

/** The form's fields, changed or not. `attrs` hold only the keys that changed, which the database merges. */
export type Changes<Row> = { [Key in keyof Row]?: unknown } & { attrs?: object | null | undefined }

/**
 * Writes what a form has changed, as long as that still stands as the form has read it. Two people who change different
 * fields both get their way; of two who change the same one the second is refused, and nothing is written.
 *
 * `seen` names further fields that must stand as they were, such as the state that allowed the change. Where nothing was
 * changed, the answer is `opened` itself.
 */
export async function saveChanges<Row extends Opened>(
  api: ApiClient,
  [table, schema, view = table]: readonly [table: string, z.ZodType<Row>, readFrom?: string],
  opened: Row,
  { attrs, ...fields }: Changes<Row>,
  seen: readonly (keyof Row)[] = [],
): Promise<Row> {
  const changes = changedFields<object>(fields, opened)
  const patch = { ...changes, ...(attrs && { attrs }) }
  if (Object.keys(patch).length === 0) return opened
  const first = (rows: readonly unknown[]) => validateRows(schema, rows)[0]
  // Compared as the schema reads them: it may turn what is stored into something else. What stands there already may have
  // come from a first try whose answer was lost.
  const read = first([{ ...opened, ...changes }]) ?? changes
  const wanted = Object.fromEntries(Object.keys(changes).map((key) => [key, read[key as keyof typeof read]]))

  let latest = opened
  for (;;) {
    const { id, updated_at: readAt } = latest
    const asRead = { id: `eq.${id}`, updated_at: readAt ? `eq.${readAt}` : 'is.null' }
    const written = await api.update(table, patch, asRead)
    // One that the schema can't read is written all the same.
    if (written.length > 0) return first(written) ?? { ...latest, ...changes }

    const present = first(await api.select(view, { filters: { id: `eq.${id}` }, limit: 1 }))
    if (!present) throw new ApiError('السجل غير موجود', 404, 'gone')
    const stands = (key: keyof Row) => key in wanted || isSame(present[key], opened[key])
    if (isContested(wanted, opened, present) || !seen.every(stands)) {
      throw new ApiError(changedMeanwhile, 409, 'changed')
    }
    // Something else was written, as each sale does with its products. Where nothing was, no further try will do.
    if (present.updated_at === readAt) throw new ApiError('ليس لديك صلاحية لهذه العملية', 403, 'unwritten')
    latest = present
  }
}
