/*
 * Values the stock product by product for a chosen day, and reads the balance of the stock account
 * to set beside it. The valuation starts from the present quantities and values on the products
 * and works backwards through the stock movements, while the balance is summed from the daily
 * totals of the account.
 */
import { z } from 'zod'
import { partExpression } from '#src/core/search-filter.ts'
import { text } from '../arguments.ts'
import { procedure } from '../procedure.ts'

/**
 * What was in stock at the end of a day, at present costs. Movements count from the day on which the stock account has them;
 * goods of a sale that waits for its transfer belong to the stock until that is decided. Of the whole store today it adds up
 * to that account, to the last coin: so a unit costs the value by the quantity.
 */
export const inventory_valuation = procedure({
  may: 'inventory_valuation',
  args: z.object({
    p_as_of: z.iso.date().nullish(),
    p_branch_id: z.guid().nullish(),
    p_category_id: z.guid().nullish(),
    p_search: text,
  }),
  // Present stock gets the goods of pending sales back and loses what moved after the day. With 7
  // on hand, 3 in a pending sale and 4 received since, 10 are held and 6 wanted; if the 10 are
  // worth 50, the 6 are worth 30. Pending sales are left out of the later movements, or their
  // goods would be added twice.
  run: (db, { p_as_of, p_branch_id, p_category_id, p_search: search }) => {
    const [day, branch, category] = [p_as_of ?? null, p_branch_id ?? null, p_category_id ?? null]
    const expression = partExpression(search ?? '')
    // Cost is store-wide even for one branch. Where the wanted quantity is the whole, its value is
    // taken unrounded: 3 units worth 100 stay 100. A product with no quantity but some value left
    // is kept, or the sum would miss the account. Shares are of the rows selected, not of the
    // whole store.
    return db.rows`
      with waiting as (
        select m.product_id, -sum(quantity) as qty, -sum(value) as value,
               -sum(quantity) filter (where m.branch_id = ${branch}::uuid) as branch_qty
          from sales s join stock_movements m on m.source_id = s.id where s.status = 'pending' group by m.product_id
      ), later as (
        select product_id, sum(quantity) as qty from (
          select * from stock_movements where booked_on is null and created_at >= app.day_start(${day}::date + 1)
          union all select * from stock_movements where booked_on > ${day}::date) m
         where ${day}::date < app.today() and (${branch}::uuid is null or branch_id = ${branch}::uuid)
           and not exists (select from sales s where s.id = m.source_id and s.status = 'pending')
         group by product_id
      ), held as (
        select p.id, p.name, p.barcode, p.category_id, p.cost_price, p.stock_qty + coalesce(w.qty, 0) as qty,
               p.stock_value + coalesce(w.value, 0) as value,
               case when ${branch}::uuid is null then p.stock_qty + coalesce(w.qty, 0)
                    else coalesce(b.qty, 0) + coalesce(w.branch_qty, 0) end - coalesce(l.qty, 0) as wanted
          from products p left join waiting w on w.product_id = p.id left join later l on l.product_id = p.id
          left join branch_stock b on b.product_id = p.id and b.branch_id = ${branch}::uuid
         where not p.is_service and (${category}::uuid is null or p.category_id = ${category}::uuid)
           and (${search}::text is null or p.name ~* ${expression} or p.barcode ~* ${expression})
      ), valued as (
        select *, case when qty <> 0 then value / qty else cost_price end as cost,
               case when wanted = qty then value else app.money(wanted * case when qty <> 0 then value / qty else cost_price end) end as worth
          from held where wanted <> 0 or wanted = qty and value <> 0
      )
      select v.id as product_id, v.name, v.barcode, coalesce(c.name, 'بلا قسم') as category_name, v.wanted as qty,
             case when v.wanted <> 0 then v.worth / v.wanted else 0 end as cost, v.worth as value,
             coalesce(round(100 * v.worth / nullif(sum(v.worth) over (), 0), 4), 0) as share
        from valued v left join categories c on c.id = v.category_id
       order by v.worth desc, v.name`
  },
})

export const inventory_gl_balance = procedure({
  may: 'inventory_valuation',
  args: z.object({ p_as_of: z.iso.date().nullish() }),
  // Without a day the bound is infinity, so all days count; an account without rows gives 0.
  run: (db, { p_as_of }) => db.value`
    select coalesce(sum(debit - credit), 0) from account_days
     where account_code = '1104' and day <= coalesce(${p_as_of ?? null}::date, 'infinity')`,
})

declare module './contract.ts' {
  interface Areas {
    inventoryValue: typeof import('./inventory-value.ts')
  }
}
