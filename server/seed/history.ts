// untranslated file: the expenses and notes of a made-up shop are data.
import { randomUUID } from 'node:crypto'
import { round4 } from '#src/core/rounding.ts'
import { cartSubtotal, lineNet, splitTaxByRate, totalDue } from '#src/domain/cart/totals.ts'
import type { Caller } from '../caller.ts'
import type { Database } from '../database/connection.ts'
import { callProcedure } from '../procedure.ts'
import type { ProcedureArgs } from '../procedures/contract.ts'
import { loadProcedures } from '../procedures/registry.ts'
import { Refusal } from '../refusal.ts'

interface Product {
  id: string
  name: string
  unit: string | null
  sell_price: number
  cost_price: number
  stock_qty: number
  tax_rate_id: string | null
  tax_rate: number
  is_service: boolean
}

interface Person {
  user_id: string
  display_name: string
  role: string
}

export interface HistoryOptions {
  days: number
  /** Sales of a usual day; weekends have more. */
  salesADay: number
  random?: () => number
}

/**
 * Fills a store with weeks of trade, each step through the procedure that a screen would call, dated as it would have
 * been. Only for a store without documents: it would make up a real shop's past.
 */
export async function writeHistory(
  database: Database,
  slug: string,
  options: HistoryOptions,
): Promise<number> {
  const { random = Math.random } = options
  const store = await openStore(database, slug)
  await openBefore(database, store.id, new Date(store.midnight.getTime() - (options.days + 1) * 86_400_000))
  const procedures = await loadProcedures()
  const call = <Name extends keyof ProcedureArgs>(
    by: Person,
    at: Date,
    name: Name,
    args: ProcedureArgs[Name],
  ): Promise<unknown> => {
    const called = procedures.get(name)
    if (!called) throw new Error(`There is no procedure ${name}`)
    return callProcedure(database, name, called, args, callerOf(store.id, by, at))
  }
  const between = (from: number, to: number) => from + random() * (to - from)
  const whole = (from: number, to: number) => Math.floor(between(from, to + 1))
  const pick = <Item>(list: readonly Item[]) => list[Math.floor(random() * list.length)] as Item
  const chance = (share: number) => random() < share

  const read = <Row extends object>(at: Date, sql: string, values: unknown[] = []) =>
    database.as(callerOf(store.id, store.owner, at), 'procedures', (db) => db.query<Row>(sql, values))

  let posted = 0
  for (let back = options.days; back >= 0; back--) {
    const morning = new Date(store.midnight.getTime() - back * 86_400_000 + 8 * 3_600_000)
    const end = Math.min(morning.getTime() + 14 * 3_600_000, Date.now() - 60_000)
    if (end <= morning.getTime()) break
    const at = (share: number) => new Date(morning.getTime() + share * (end - morning.getTime()))
    if (back % 4 === 0) await refillShelves(morning)
    await payBills(back, morning)

    const cashier = store.cashiers[back % store.cashiers.length] as Person
    const shift = (await call(cashier, morning, 'open_shift', {
      p_shift_id: randomUUID(),
      p_opening: 200,
      p_opened_at: morning.toISOString(),
    })) as { id: string }
    const isBusy = [4, 5].includes(morning.getUTCDay())
    const count = Math.round(options.salesADay * (isBusy ? 1.5 : 1) * between(0.75, 1.25))
    const sold: { id: string; items: readonly { id: string; quantity: number; unit_price: number }[] }[] = []
    for (let sale = 0; sale < count; sale++) {
      // More people come before noon and in the evening.
      const moment = at(Math.min(0.999, (sale + random()) / count))
      const made = saleOf(moment, shift.id)
      const answer = (await call(cashier, moment, 'post_sale', made)) as { id: string }
      sold.push({ id: answer.id, items: made.p_items as (typeof sold)[number]['items'] })
      posted += 1
    }
    if (chance(0.6)) await takeBack(cashier, at(0.9995), pick(sold))
    if (chance(0.1)) {
      await call(store.owner, at(0.9997), 'void_sale', {
        p_sale_id: (sold.at(-1) as { id: string }).id,
        p_reason: 'أدخلت بالخطأ',
      }).catch(refusedOnly)
    }
    if (back > 0) await closeShift(cashier, new Date(end), shift.id)
  }
  return posted

  /** A few goods make most of the trade. */
  function popular(): Product {
    return store.products[Math.floor(random() ** 2 * store.products.length)] as Product
  }

  /** Orders what runs low from one supplier, has it delivered, and pays a part of what is owed. */
  async function refillShelves(morning: Date) {
    const supplier = pick(store.suppliers)
    const stock = await read<{ id: string; stock_qty: number }>(morning, 'select id, stock_qty from products')
    const left = new Map(stock.map((row) => [row.id, row.stock_qty]))
    const low = store.products.filter((product) => !product.is_service && (left.get(product.id) ?? 0) < 200)
    if (low.length === 0) return
    const items = low.map((product) => ({
      product_id: product.id,
      product_name: product.name,
      quantity: 300,
      unit_price: round4(product.cost_price * between(0.95, 1.08)),
    }))
    const net = items.reduce((sum, item) => sum + item.quantity * item.unit_price, 0)
    const order = (await call(store.owner, morning, 'create_purchase_order', {
      p_order: {
        supplier_id: supplier,
        tax_amount: Math.round(net * store.taxRate) / 100,
        created_at: morning.toISOString(),
      },
      p_items: items,
    })) as { id: string }
    const lines = await read<{ id: string }>(
      morning,
      'select id from purchase_order_items where purchase_order_id = $1',
      [order.id],
    )
    await call(store.owner, morning, 'receive_purchase_order', {
      p_order_id: order.id,
      p_items: lines.map(({ id }) => ({ item_id: id, qty: 300 })),
    })
    await call(store.owner, morning, 'post_supplier_payment', {
      p_payment: {
        id: randomUUID(),
        supplier_id: supplier,
        amount: Math.round(net * between(0.5, 1)),
        payment_method: 'bank',
        created_at: morning.toISOString(),
      },
    })
  }

  function saleOf(moment: Date, shiftId: string): ProcedureArgs['post_sale'] & { p_items: object[] } {
    const wanted = new Set(Array.from({ length: whole(1, 6) }, () => popular()))
    const lines = [...wanted].map((product) => {
      const isWeighed = /^(كجم|كيلو|kg)$/i.test(product.unit ?? '')
      const quantity = isWeighed ? Math.round(between(0.2, 3) * 1000) / 1000 : whole(1, 3)
      const gross = product.sell_price * quantity
      const discount = chance(0.04) ? Math.floor(gross / 10) : 0
      return {
        product,
        unitPrice: product.sell_price,
        quantity,
        discount,
        ruleDiscounts: [],
        taxRate: product.tax_rate,
      }
    })
    const { decimals, taxRate } = store
    const tax = splitTaxByRate(lines, 0, 0, taxRate, decimals)
    const subtotal = cartSubtotal(lines)
    const total = totalDue(subtotal, { discount: 0, tax: tax.totalTax, fee: 0 }, decimals)
    const customer = chance(0.2) && store.customers.length > 0 ? pick(store.customers) : null
    const method =
      customer && chance(0.4) ? 'credit' : pick(['cash', 'cash', 'cash', 'card', 'card', 'split'] as const)
    const half = Math.floor(total / 2)
    const isPaid = method !== 'credit'
    return {
      p_sale: {
        id: randomUUID(),
        customer_id: customer,
        subtotal: round4(subtotal),
        discount: 0,
        tax: tax.totalTax,
        total: total,
        paid: isPaid ? total : 0,
        payment_method: method,
        payment_details: method === 'split' ? { cash: half, card: round4(total - half) } : null,
        sale_channel: 'pos',
        shift_id: shiftId,
        created_at: moment.toISOString(),
        offline_synced: true,
      },
      p_items: tax.items.map(({ product, ...line }) => ({
        id: randomUUID(),
        product_id: product.id,
        product_name: product.name,
        unit_name: product.unit,
        quantity: line.quantity,
        unit_price: line.unitPrice,
        discount: line.discount,
        total: round4(lineNet(line)),
        tax_rate_id: product.tax_rate_id,
        tax_rate: line.taxRate,
        tax_amount: round4(line.taxAmount),
      })),
    }
  }

  async function takeBack(
    cashier: Person,
    moment: Date,
    sale: { id: string; items: readonly { id: string }[] },
  ) {
    const [item] = sale.items
    if (!item) return
    await call(cashier, moment, 'post_refund', {
      p_refund: { sale_id: sale.id, reason: pick(['تالف', 'غير مناسب', 'غيّر العميل رأيه']) },
      p_items: [{ sale_item_id: item.id, quantity: 1 }],
    }).catch(refusedOnly)
  }

  async function payBills(back: number, morning: Date) {
    const expense = (title: string, category: string, amount: number, method: 'cash' | 'bank') =>
      call(store.owner, morning, 'post_expense', {
        p_expense: {
          id: randomUUID(),
          title,
          category,
          amount,
          payment_method: method,
          created_at: morning.toISOString(),
        },
      })
    if (morning.getUTCDate() === 1) await expense('إيجار المحل', 'إيجار', 4500, 'bank')
    if (morning.getUTCDate() === 5)
      await expense('فاتورة الكهرباء', 'كهرباء', Math.round(between(600, 900)), 'bank')
    if (back % 6 === 2) await expense('أكياس ومستلزمات', 'مستلزمات', Math.round(between(30, 120)), 'cash')
    if (back % 3 !== 0) return
    const [owing] = await read<{ id: string; balance: number }>(
      morning,
      'select id, balance from customers where balance > 50 order by balance desc limit 1',
    )
    if (!owing) return
    await call(store.owner, morning, 'post_customer_payment', {
      p_payment: {
        id: randomUUID(),
        customer_id: owing.id,
        amount: Math.ceil(owing.balance / 2),
        payment_method: 'cash',
        created_at: morning.toISOString(),
      },
    })
  }

  async function closeShift(cashier: Person, moment: Date, id: string) {
    const { expected_cash: expected } = (await call(cashier, moment, 'shift_live_stats', {
      p_shift_id: id,
    })) as {
      expected_cash: number
    }
    const miscounted = chance(0.2) ? pick([-5, -1.5, 2, 10]) : 0
    await call(cashier, moment, 'close_shift', {
      p_shift_id: id,
      p_closing: Math.max(0, round4(expected + miscounted)),
      p_notes: miscounted < 0 ? 'خطأ في الصرف' : null,
      p_closed_at: moment.toISOString(),
    })
  }
}

/** A refund of what is back already, a void of what was refunded: no more than a person at a till would hear. */
function refusedOnly(error: unknown): void {
  if (!(error instanceof Refusal)) throw error
}

/** Somebody of the store at a moment of its past. */
export const callerOf = (
  storeId: string,
  by: Pick<Person, 'user_id' | 'role' | 'display_name'>,
  at: Date,
): Caller => ({
  storeId,
  userId: by.user_id,
  role: by.role,
  // This past has cashiers who may take goods back.
  permissions: { refunds: true },
  displayName: by.display_name,
  sessionId: null,
  deviceId: null,
  readOnly: false,
  address: null,
  at: at.toISOString(),
})

/** What stands on the shelves was there before the first day of this past. Nothing else is in the store's books yet. */
const openBefore = (database: Database, storeId: string, eve: Date) =>
  database.platform(
    (db) => db.rows`
      with eve as (
        select (${eve.toISOString()}::timestamptz at time zone time_zone)::date as day from stores where id = ${storeId}
      ), movements as (
        update stock_movements set created_at = ${eve.toISOString()} where tenant_id = ${storeId}
      ), entries as (
        update journal_entries set posting_date = eve.day from eve where tenant_id = ${storeId}
      ), lines as (
        update journal_entry_lines set posting_date = eve.day from eve where tenant_id = ${storeId}
      )
      update account_days set day = eve.day from eve where tenant_id = ${storeId}`,
  )

async function openStore(database: Database, slug: string) {
  return database.platform(async (db) => {
    const store = await db.row<{ id: string; decimals: number; midnight: string; tax_rate: number }>`
      select id, decimals, date_trunc('day', now() at time zone time_zone) at time zone time_zone as midnight,
             coalesce((select rate from tax_rates where tenant_id = s.id and is_default), 0) as tax_rate
        from stores s where slug = ${slug}`
    if (!store) throw new Error(`There is no store "${slug}". npm run store -- list shows them.`)
    const hasDocuments = await db.value<boolean>`
      select exists (select from sales where tenant_id = ${store.id}) or exists (select from shifts where tenant_id = ${store.id})
          or exists (select from journal_entries where tenant_id = ${store.id} and source_type <> 'stock_adjustment')`
    if (hasDocuments)
      throw new Error(`The store "${slug}" has documents already: a past is written for empty stores only.`)
    const people = await db.rows<Person>`
      select user_id, display_name, role from staff where tenant_id = ${store.id} and is_active order by created_at`
    const products = await db.rows<Product>`
      select p.id, p.name, unit, sell_price, cost_price, stock_qty, tax_rate_id, is_service, coalesce(t.rate, ${store.tax_rate}) as tax_rate
        from products p left join tax_rates t on t.tenant_id = p.tenant_id and t.id = p.tax_rate_id
       where p.tenant_id = ${store.id} and p.is_active order by p.name`
    const suppliers = await db.rows<{ id: string }>`select id from suppliers where tenant_id = ${store.id}`
    const customers = await db.rows<{ id: string }>`select id from customers where tenant_id = ${store.id}`
    const owner = people.find(({ role }) => role === 'owner')
    if (!owner || products.length === 0) throw new Error('The store needs an owner and products first.')
    const cashiers = people.filter(({ role }) => role === 'cashier')
    return {
      id: store.id,
      decimals: store.decimals,
      midnight: new Date(store.midnight),
      taxRate: store.tax_rate,
      owner,
      cashiers: cashiers.length > 0 ? cashiers : [owner],
      products,
      suppliers: suppliers.map(({ id }) => id),
      customers: customers.map(({ id }) => id),
    }
  })
}
