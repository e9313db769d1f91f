import { placeRefusal } from '#src/domain/stock/place-rules.ts'
import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import { lockProducts } from './stock.ts'

/** The branch itself, or the main one when none is named. */
export async function placeOf(db: Db, branchId: string | null | undefined): Promise<string> {
  const place = await db.value<string>`
    select id from branches where id = coalesce(${branchId ?? null}::uuid, app.main_branch())`
  if (!place) throw new Refusal('الفرع غير موجود', { status: 409, code: '23503' })
  return place
}

/** Refuses to take more out of a place than lies there, over all lines. The products stay locked. */
export async function assertLiesThere(
  db: Db,
  branchId: string,
  lines: readonly { productId: string; quantity: number }[],
): Promise<void> {
  await lockProducts(
    db,
    lines.map(({ productId }) => productId),
  )
  const held = await db.rows<{
    name: string
    wanted: number
    inPlace: number
    total: number
    isMain: boolean
  }>`
    select p.name, w.wanted, coalesce(s.qty, 0) as "inPlace", p.stock_qty as total, ${branchId} = app.main_branch() as "isMain"
      from (select "productId" as id, sum(quantity) as wanted
              from jsonb_to_recordset(${JSON.stringify(lines)}::jsonb) as l ("productId" uuid, quantity numeric) group by 1) w
      join products p on p.id = w.id and not p.is_service
      left join branch_stock s on s.product_id = p.id and s.branch_id = ${branchId}
     order by p.name`
  for (const { name, wanted, ...stock } of held) {
    const reason = placeRefusal(wanted, stock)
    if (reason) throw new Refusal(`«${name}»: ${reason}`, { status: 409, code: 'out_of_stock' })
  }
}
