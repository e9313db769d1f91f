/*
 * Lets three people work in one store at the same time and compares the server's figures with a
 * tally kept beside it. `work` plays one person: it draws a step at random, waits for the server's
 * answer and only then enters the effects in the shared `Notebook`. Once all three are done, the
 * expected cash of each drawer, four ledger accounts, the customers' balances and the stock are
 * held against its pages. A second test sends thirty vouchers for one supplier at once and expects
 * them to cancel out.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

/*
 * Several people work in one shop at the same moment, and one notebook lies between them. Whatever each does only adds to
 * it or takes away, so in the end it holds the truth in whatever order the server took things. In whole coins; it shares
 * no code with the postings.
 */
class Notebook {
  /**
   * Money pages are in coins, stock pages in pieces.
   */
  readonly pages = new Map<string, number>()

  /**
   * Reads and writes without an `await` between, so no entry of another person can slip in and be
   * lost.
   */
  add(page: string, amount: number) {
    this.pages.set(page, this.of(page) + amount)
  }

  of(page: string) {
    return this.pages.get(page) ?? 0
  }
}

interface Shop {
  store: TestStore
  products: TestProduct[]
  buyers: string[]
  supplier: string
  notebook: Notebook
}

/**
 * `closedAt` is null while the drawer is open, and `counted`, in coins, means something only after
 * that.
 */
interface Drawer {
  id: string
  openedAt: string
  closedAt: string | null
  counted: number
}

/**
 * Rounded because a product of decimals can miss the whole number: 1.15 * 100 gives
 * 114.99999999999999.
 */
const coins = (amount: number) => Math.round(amount * 100)
const drawerPage = ({ id }: Drawer) => `drawer ${id}`

/** One person's day: sales of every kind, voids, money in and out, and a new drawer now and then. */
async function work(shop: Shop, person: ApiClient, seed: number, steps: number): Promise<Drawer[]> {
  const { products, buyers, supplier, notebook } = shop
  // All choices of this person come from one sequence, so an additional draw anywhere changes
  // every later step of the same seed.
  const random = seeded(seed)
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item
  const drawers: Drawer[] = []
  const sales: { id: string; drawer: Drawer; effects: [string, number][] }[] = []

  async function open() {
    const id = randomUUID()
    const opening = Math.floor(random() * 10_000)
    const shift = (await person.rpc('open_shift', { p_shift_id: id, p_opening: opening / 100 })) as {
      opened_at: string
    }
    const drawer = { id, openedAt: shift.opened_at, closedAt: null, counted: 0 }
    // Newest first: the open drawer is at index 0, and the one closed last is at index 1.
    drawers.unshift(drawer)
    notebook.add(drawerPage(drawer), opening)
  }
  // Cash is entered twice, since the ledger has one account for all drawers while each shift has
  // an expected balance of its own.
  const cash = (drawer: Drawer, amount: number): [string, number][] => [
    ['cash', amount],
    [drawerPage(drawer), amount],
  ]
  const note = (effects: readonly [string, number][]) => {
    for (const [page, amount] of effects) notebook.add(page, amount)
  }

  /** In the open drawer, or late from a device into one that was closed since. */
  async function ring() {
    // A person's steps run one after another and `changeDrawer` closes before it opens, so the
    // second of these two is a closed drawer.
    const drawer = pick(drawers.slice(0, 2)) as Drawer
    const isLate = drawer.closedAt !== null
    // Each product has an even chance and one more is added, so a sale has at least one line and
    // may have the same product on two.
    const lines = products.filter(() => random() < 0.5).concat(pick(products))
    // Quantities are eighths, up to 3. Binary numbers hold eighths exactly, so the stock can be
    // compared without rounding.
    const sold = lines.map((product) => ({ product, quantity: Math.ceil(random() * 24) / 8 }))
    const buyer = pick(buyers)
    const method = pick(['cash', 'card', 'credit', 'split', 'insured'])
    const worth = sold.reduce((sum, line) => sum + line.product.sell_price * line.quantity, 0)
    const part = Math.floor(worth / 2)
    // `split` offers the card the full `worth` on top of the cash; what is expected to be booked
    // there is only what the cash leaves open.
    const headers: Record<string, object> = {
      credit: { payment_method: 'credit', customer_id: buyer, paid: part },
      split: { payment_method: 'split', payment_details: { cash: part, card: worth } },
      insured: { customer_id: buyer, credit_party_id: buyer, credit_party_amount: part },
      card: { payment_method: 'card' },
      cash: {},
    }
    const sale = saleOf(sold, {
      shift_id: drawer.id,
      ...headers[method],
      ...(isLate && { offline_synced: true, created_at: drawer.openedAt }),
    })
    const total = coins((await sell(person, sale)).total)
    // The total is the server's, the division is reckoned here. For goods worth 20, `part` is 10;
    // if the server answers 23, a credit sale brings 1000 coins in cash and 1300 of debt, an
    // insured one 1300 in cash and 1000 of debt.
    const taken = { cash: total, card: 0, credit: part * 100, split: part * 100, insured: total - part * 100 }
    const inCash = taken[method as keyof typeof taken]
    const rest = total - inCash
    const effects: [string, number][] = [
      ...cash(drawer, inCash),
      [method === 'card' || method === 'split' ? 'bank' : `owed by ${buyer}`, rest],
      ...sold.map(({ product, quantity }): [string, number] => [`stock ${product.id}`, -quantity]),
    ]
    note(effects)
    sales.push({ id: sale.p_sale.id, drawer, effects })
  }

  /** The money comes out of the drawer that took it while it is open, else out of the one that is. */
  async function undo() {
    // Taken off the list first, so that no sale is voided twice. With an empty list `splice` gives
    // nothing and the step passes without a call.
    const [sale] = sales.splice(Math.floor(random() * sales.length), 1)
    if (!sale) return
    await person.rpc('void_sale', { p_sale_id: sale.id })
    const running = sale.drawer.closedAt === null ? sale.drawer : (drawers[0] as Drawer)
    // Only the drawer's page is exchanged. If a closed drawer took 1300, it keeps them and the
    // open one loses 1300, while the page `cash` falls in either case.
    note(
      sale.effects.map(([page, amount]) => [
        page === drawerPage(sale.drawer) ? drawerPage(running) : page,
        -amount,
      ]),
    )
  }

  async function collect() {
    // From 1 to 5000 coins whatever the buyer owes, so a page of debt may fall below zero.
    const [buyer, amount] = [pick(buyers), Math.ceil(random() * 5_000)]
    const payment = { id: randomUUID(), customer_id: buyer, amount: amount / 100, payment_method: 'cash' }
    await person.rpc('post_customer_payment', { p_payment: payment })
    note([...cash(drawers[0] as Drawer, amount), [`owed by ${buyer}`, -amount]])
  }

  async function payOut() {
    const amount = Math.ceil(random() * 3_000)
    const party = { account_code: '2101', party_type: 'supplier', party_id: supplier } as const
    await person.rpc('post_voucher', {
      p_voucher: { id: randomUUID(), type: 'payment', amount: amount / 100, ...party },
    })
    note([...cash(drawers[0] as Drawer, -amount), ['owed to the supplier', -amount]])
  }

  async function changeDrawer() {
    const drawer = drawers[0] as Drawer
    // Up to 200 coins off what should be there, so that closing has differences to book. Payments
    // may have brought the page below zero, but a count cannot be.
    const counted = Math.max(0, notebook.of(drawerPage(drawer)) + Math.floor(random() * 400) - 200)
    const closed = (await person.rpc('close_shift', { p_shift_id: drawer.id, p_closing: counted / 100 })) as {
      closed_at: string
    }
    Object.assign(drawer, { counted, closedAt: closed.closed_at })
    await open()
  }

  await open()
  for (let step = 0; step < steps; step++) {
    // Half of the steps are sales. Each step is awaited, so calls overlap between people and not
    // within one person's day.
    await pick([ring, ring, ring, ring, undo, collect, payOut, changeDrawer])()
  }
  return drawers
}

// A seed that failed once stays in this list.
it.concurrent.each([1, 2])(
  'books, drawers, debts and stock are what the notebook between three people says: seed %d',
  async (seed) => {
    const store = await newStore({ type: 'grocery' })
    // The stock cannot run out: a sale has at most four lines of 3, which makes 540 pieces in
    // three times 15 steps.
    const products = await Promise.all(
      [10, 3.35, 7.1].map((sell_price) => newProduct(store, { sell_price, stock_qty: 10_000 })),
    )
    const names = ['سعد', 'منى'].map((name) => ({ name, credit_limit: 0 }))
    const buyers = ((await store.owner.insert('customers', names)) as { id: string }[]).map(({ id }) => id)
    const [supplier] = (await store.owner.insert('suppliers', { name: 'مورد' })) as { id: string }[]
    const notebook = new Notebook()
    const shop = { store, products, buyers, supplier: String(supplier?.id), notebook }
    const people = await Promise.all([1, 2, 3].map(() => store.as('admin', {})))
    // Seed 1 gives the people 10, 11 and 12, seed 2 gives 20, 21 and 22, so no two days are alike
    // by their seed.
    const days = await Promise.all(people.map((person, place) => work(shop, person, seed * 10 + place, 15)))

    const shifts = (await store.owner.rpc('shifts_list', {})) as {
      id: string
      expected_balance: number
      difference: number | null
    }[]
    const drawers = days.flat()
    expect(Object.fromEntries(shifts.map((shift) => [shift.id, coins(shift.expected_balance)]))).toEqual(
      Object.fromEntries(drawers.map((drawer) => [drawer.id, notebook.of(drawerPage(drawer))])),
    )
    // Reckoned from the final pages, as a late sale still changes a closed drawer. With 5000
    // expected and 4900 counted the ledger's cash is 100 lower; a late 500 makes that 600.
    const missing = drawers
      .filter((drawer) => drawer.closedAt)
      .reduce((sum, drawer) => sum + drawer.counted - notebook.of(drawerPage(drawer)), 0)

    const accounts = await database().platform(
      (db) => db.rows<{ code: string; balance: number }>`
        select account_code as code, sum(debit - credit) as balance from store.journal_entry_lines
         where tenant_id = ${store.id} group by account_code`,
    )
    const balances = Object.fromEntries(accounts.map(({ code, balance }) => [code, coins(balance)]))
    const owed = buyers.map((id) => notebook.of(`owed by ${id}`))
    // Balances are debit less credit, so what is owed to the supplier appears with its sign
    // turned. Accounts not named here are not compared.
    expect(balances).toMatchObject({
      1101: notebook.of('cash') + missing,
      1102: notebook.of('bank'),
      1103: owed.reduce((sum, amount) => sum + amount, 0),
      2101: -notebook.of('owed to the supplier'),
    })
    const customers = (await store.owner.select('customers', {})) as { id: string; balance: number }[]
    expect(buyers.map((id) => coins(customers.find((each) => each.id === id)?.balance ?? 0))).toEqual(owed)
    const stock = (await store.owner.select('products', {})) as { id: string; stock_qty: number }[]
    expect(Object.fromEntries(stock.map(({ id, stock_qty }) => [id, stock_qty - 10_000]))).toEqual(
      Object.fromEntries(products.map(({ id }) => [id, notebook.of(`stock ${id}`)])),
    )
    expect(await faultsInBooks(store.id)).toEqual([])
  },
)

it('thirty payments to one supplier at the same moment all pass', async () => {
  const store = await newStore()
  const [supplier] = (await store.owner.insert('suppliers', { name: 'مورد' })) as { id: string }[]
  const party = { account_code: '2101', party_type: 'supplier', party_id: String(supplier?.id) } as const
  // Fifteen payments and fifteen receipts of 5 cancel out. If two of them started from the same
  // old balance, one would be lost and the sum would not be 0.
  await Promise.all(
    Array.from({ length: 30 }, (_, turn) =>
      store.owner.rpc('post_voucher', {
        p_voucher: { id: randomUUID(), type: turn % 2 ? 'payment' : 'receipt', amount: 5, ...party },
      }),
    ),
  )
  expect(await store.owner.select('suppliers', {})).toMatchObject([{ balance: 0 }])
  expect(await faultsInBooks(store.id)).toEqual([])
})
