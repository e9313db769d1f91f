import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'

/** The branch itself, or the main one when none is named. */
export async function placeOf(db: Db, branchId: string | null | undefined): Promise<string> {
  const place = await db.value<string>`
    select id from branches where id = coalesce(${branchId ?? null}::uuid, app.main_branch())`
  if (!place) throw new Refusal('الفرع غير موجود', { status: 409, code: '23503' })
  return place
}
