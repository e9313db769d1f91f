import type { Db } from '../../database/connection.ts'
import type { SaleInput } from '../sale-input.ts'
import type { NamedDocument } from './paid-documents.ts'
import type { Goods } from './sale-goods.ts'

/* The register of controlled drugs, `controlled_drug_moves`: what leaves the shop, what comes back, and no row ever changes. */

/**
 * Enters what leaves the shop into the register, with the names of this moment. A prescription names its own patient and
 * doctor, whoever else is on the invoice; where it was changed since the drug was handed out, a late sale says itself for whom
 * it was. An invoice may bear another day than the one on which that was.
 */
export async function registerDrugs(
  db: Db,
  sale: SaleInput,
  { handedOver }: Goods,
  documents: readonly NamedDocument[],
): Promise<void> {
  const marked = handedOver.filter(({ product }) => product.is_controlled)
  if (marked.length === 0) return
  const drugs = marked.map(({ itemId, product, quantity }) => ({
    itemId,
    id: product.id,
    name: product.name,
    quantity,
  }))
  const prescription = documents.find(({ kind }) => kind === 'prescription')
  const rxId = prescription?.isChanged === false ? prescription.id : null
  await db.rows`
    insert into controlled_drug_moves (sale_id, sale_item_id, product_id, product_name, quantity, dosage, patient_name, doctor_name,
      rx_number, cashier, day, created_at)
    select s.id, i.id, d.id, d.name, d.quantity, i.meta ->> 'dosage',
           case when p.id is null then coalesce(s.meta ->> 'patient_name', c.name) else p.patient_name end,
           case when p.id is null then s.meta ->> 'doctor_name' else p.doctor_name end,
           coalesce(p.rx_number, case when ${sale.offline_synced} then s.meta ->> 'rx_number' end), u.display_name, app.local_date(s.rung_at), s.rung_at
      from jsonb_to_recordset(${JSON.stringify(drugs)}::jsonb) d ("itemId" uuid, id uuid, name text, quantity numeric)
      join sale_items i on i.id = d."itemId" join sales s on s.id = i.sale_id
      left join prescriptions p on p.id = ${rxId} left join customers c on c.id = s.customer_id and not c.is_placeholder
      left join staff u on u.user_id = s.user_id`
}

/** Enters what has come back of a sale by now, or all that was still out, under the names with which it had left. */
export const registerDrugsBack = (db: Db, saleId: string, isWhole: boolean) =>
  db.rows`
    with entered as (
      select sale_item_id, product_id, product_name, dosage, patient_name, doctor_name, rx_number,
             sum(quantity) filter (where quantity > 0) as went, -coalesce(sum(quantity) filter (where quantity < 0), 0) as came
        from controlled_drug_moves where sale_id = ${saleId} group by 1, 2, 3, 4, 5, 6, 7
    ), back as (
      -- Counted over all that has come back, so that thirds of a bundle's part leave nothing behind.
      select e.*, case when ${isWhole} then went when e.product_id = i.product_id then least(went, returned)
                       else round(went * returned / (i.quantity + i.free_qty), 4) end - came as quantity
        from entered e join sale_items i on i.id = e.sale_item_id
       cross join lateral (
         select coalesce(sum(quantity), 0) as returned from refund_items where sale_item_id = i.id) r
    )
    insert into controlled_drug_moves (sale_id, sale_item_id, product_id, product_name, quantity, dosage, patient_name, doctor_name,
      rx_number, cashier, day, created_at)
    select ${saleId}, sale_item_id, product_id, product_name, -quantity, dosage, patient_name, doctor_name, rx_number,
           (select display_name from staff where user_id = app.user_id()), app.today(), app.now()
      from back where quantity > 0`
