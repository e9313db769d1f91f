import { jsonList } from '#src/core/record-fields.ts'
import { quotationMarks, visitMarks } from '#src/domain/documents/seen-marks.ts'

type QuotedLine = Parameters<typeof quotationMarks>[0][number]
type Visit = Parameters<typeof visitMarks>[0]

export interface Kind {
  /**
   * The document's lines as JSON, and what is taken off the whole. Where they hold for a time only, `valid_until` says the
   * last day; `origin` is the document that a parked cart belongs to.
   */
  read: string
  /** The same of single lines that were just written, where they have a table of their own. */
  readRows?: string
  /** Notes with written rows whose own prices they may have. */
  noteCustomer?: string
  /** Who names it has none of its prices: dishes of an order are named one by one, and a parked cart goes with its sale. */
  lendsNothing?: true
  /** Its goods were made for it: no shelf has to have them. */
  isMade?: true
  /** The till would ask a supervisor for its discounts: where the store wants that, also of those who may give them. */
  asksSupervisor?: true
  /** What its sale does to the document. A kind without it is paid by the piece, or is no document. */
  paid?: PaidDocument
  /** The cart or document that written rows belong to, for which a supervisor may have given their word. */
  ownerOf?: string
}

/** How a document is paid by one sale as a whole. `paid-documents.ts` carries it out. */
export interface PaidDocument {
  table: string
  /** The column that people know it by, and what they call such a document. */
  number: string
  label: (number: string) => string
  /** Which rows of the table are such documents, where not all are. `d` is the alias of the row. */
  only?: string
  /**
   * Whose sale pays it: that of the cart which it handed over, and that which names it under this key of its `meta`. Where a
   * list stands under the plural of the key, it alone counts.
   */
  by: { cart?: true; meta?: string }
  /** What its sale writes beside `sale_id`: the status, and the column that takes the sale's time. */
  closed: { status: string; at?: string }
  /** The status that it has again when no sale stands that paid it. */
  open?: string
  /** Goods that have all come back open it, too. */
  opensWithRefund?: true
  /** In these states nobody may sell it. */
  refuses?: readonly string[]
  /** Takes deposits, whose sum stands on it; some kinds note the payment in their `meta`. */
  takesDeposits?: 'noted' | 'summed'
  /**
   * The key of the sale's `meta` that says when the document was last changed before the cart took it over: what was changed
   * after that is not what the cart holds.
   */
  seen?: string
  /**
   * Its lines, where the cart names those that it has `seen`: what differs by now is not what it holds. `worth` is that of one,
   * also of those without a product, which no invoice can hold.
   */
  lines?: { table: string; owner: string; worth: string }
  /** What the cart has `seen` of it where its lines have no rows of their own. */
  marks?: { columns: string; of: (row: Record<string, unknown>) => string[] }
  /** It may be sold again and again. */
  repeats?: true
  /** It is sold at the present prices: what it cost when it was written says nothing. */
  atPresentPrices?: true
}

const rowsOf = (table: string, quantity: string, owner: string, document: string): Kind => {
  const lines = `select 0 as discount, (select customer_id from ${document} where id = (array_agg(l.${owner}))[1]) as customer_id,
                        jsonb_agg(jsonb_build_object('product_id', product_id, 'quantity', ${quantity}, 'unit_price', unit_price,
                          'meta', to_jsonb(l) -> 'meta', 'priced_for', priced_for, 'priced_at', created_at)) as lines
                   from ${table} l`
  return {
    read: `${lines} where ${owner} = $1`,
    readRows: `${lines} where id = any($1::uuid[])`,
    noteCustomer: `update ${table} l set priced_for = d.customer_id from ${document} d
                    where d.id = l.${owner} and l.id = any($1::uuid[])`,
    ownerOf: `select ${owner} as id from ${table} where id = any($1::uuid[])`,
  }
}

const orderRows = rowsOf('order_items', 'quantity', 'order_id', 'orders')

/** The document that a parked cart belongs to: the one that handed it over, or the order of its table. */
const parkedOrigin = `coalesce(nullif(meta #> '{handover,origin}', 'null'), jsonb_build_object(
                        'source', 'order', 'refId', meta #> '{food_order,orderId}'))`

/**
 * How each kind of document keeps its lines and what it takes off, by the name that the till gives the kind. A kind that
 * is missing here grants nothing: its sale is checked like any other.
 */
export const kinds = {
  quotation: {
    read: `select 0 as discount, customer_id, items_json as lines, valid_until, priced_for, created_at as priced_at
             from quotations where id = $1`,
    noteCustomer: `update quotations set priced_for = customer_id where id = any($1::uuid[])`,
    asksSupervisor: true,
    // Marked as converted when it goes to the till: that alone doesn't mean that anybody has paid.
    paid: {
      table: 'quotations',
      number: 'quote_number',
      label: (number) => `عرض السعر ${number}`,
      by: { cart: true },
      closed: { status: 'converted' },
      marks: {
        columns: 'items_json',
        of: ({ items_json }) => quotationMarks(jsonList(items_json) as QuotedLine[]),
      },
      repeats: true,
    },
  },
  // Guests pay an order by the piece, in many sales: `order-of-sale.ts`.
  order: {
    ...orderRows,
    // Its dishes may have been merged into another order.
    read: `with recursive present (id, into_id) as (
             select id, app.as_uuid(meta ->> 'merged_into') from orders where id = $1
             union select o.id, app.as_uuid(o.meta ->> 'merged_into') from present p join orders o on o.id = p.into_id
           )
           select 0 as discount, jsonb_agg(jsonb_build_object('product_id', product_id, 'quantity', quantity - paid_qty,
                    'unit_price', unit_price, 'meta', i.meta)) as lines
             from order_items i join orders o on o.id = i.order_id
            where o.id in (select id from present) and o.status not in ('closed', 'cancelled', 'merged', 'delivered')`,
    lendsNothing: true,
  },
  preorder: {
    ...orderRows,
    isMade: true,
    read: `${orderRows.read} and exists (select from orders where id = $1 and order_type = 'preorder')`,
    paid: {
      table: 'orders',
      number: 'order_number',
      label: (number) => `الطلب المسبق ${number}`,
      only: `d.order_type = 'preorder'`,
      by: { cart: true },
      closed: { status: 'delivered', at: 'closed_at' },
      open: 'ready',
      refuses: ['cancelled'],
      takesDeposits: 'noted',
    },
  },
  repair: {
    ...rowsOf('repair_order_items', 'qty', 'repair_id', 'repair_orders'),
    paid: {
      table: 'repair_orders',
      number: 'ticket_number',
      label: (number) => `تذكرة الصيانة ${number}`,
      lines: { table: 'repair_order_items', owner: 'repair_id', worth: 'qty * unit_price' },
      by: { cart: true },
      closed: { status: 'delivered', at: 'delivered_at' },
      open: 'ready',
      opensWithRefund: true,
      refuses: ['cancelled'],
      takesDeposits: 'summed',
    },
  },
  appointment: {
    read: `select 0 as discount, jsonb_agg(jsonb_build_object('product_id', p.id, 'unit_price', p.sell_price)) as lines
             from appointments a join products p on p.id = a.service_product_id where a.id = $1`,
    paid: {
      table: 'appointments',
      number: 'patient_name',
      label: (patient) => `موعد ${patient}`,
      by: { cart: true, meta: 'appointment_id' },
      closed: { status: 'done' },
      marks: { columns: 'doctor_id, service_product_id', of: (visit) => visitMarks(visit as Visit) },
      open: 'arrived',
      opensWithRefund: true,
      atPresentPrices: true,
    },
  },
  prescription: {
    read: `select 0 as discount, jsonb_agg(jsonb_build_object('product_id', p.id, 'unit_price', p.sell_price,
                  'quantity', i -> 'qty')) as lines
             from prescriptions r cross join jsonb_array_elements(r.items) i
             join products p on p.id::text = i ->> 'product_id' where r.id = $1`,
    paid: {
      table: 'prescriptions',
      number: 'rx_number',
      label: (number) => `الوصفة ${number}`,
      // One whose medicines were all taken out of the cart stays a draft, wherever the cart came from.
      by: { meta: 'prescription_id' },
      seen: 'prescription_seen',
      closed: { status: 'dispensed', at: 'dispensed_at' },
      open: 'draft',
      opensWithRefund: true,
      refuses: ['cancelled'],
      atPresentPrices: true,
    },
  },
  held: {
    read: `select 0 as discount, meta ->> 'customer_id' as customer_id, held_items as lines, ${parkedOrigin} as origin
             from sales where id = $1 and status = 'held'`,
    lendsNothing: true,
    ownerOf: `select app.as_uuid(meta ->> 'sale_id') as id from sales where id = any($1::uuid[])`,
  },
} satisfies Record<string, Kind>

/** Every kind of document that one sale pays as a whole. */
export const paidKinds: ReadonlyMap<string, PaidDocument> = new Map(
  Object.entries<Kind>(kinds).flatMap(([kind, { paid }]) => (paid ? [[kind, paid]] : [])),
)

export type DocumentKind = keyof typeof kinds
