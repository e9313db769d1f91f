import { createStore } from 'zustand'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { currentCountry } from '#src/core/current-country.ts'
import { todayIso } from '#src/core/dates.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import { round4 } from '#src/core/rounding.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { toast } from '#src/ui/toast.tsx'
import { cartStore, mergedMeta } from '../cart/cart-store.ts'
import type { CartLine } from '../cart/line.ts'
import { forNextCustomer } from '../cart/repricing.ts'
import { documentRule } from '../cart/rule-discounts.ts'
import { parseBundleComponents } from '../catalogue/bundles.ts'
import { posTaxRatesApi } from '../catalogue/pos-catalogue.ts'
import { posProductLookup } from '../catalogue/product-lookup.ts'
import type { PosProduct } from '../catalogue/records.ts'
import { readCustomer } from '../customers/read-customer.ts'
import { type Customer, customer as customerRow } from '../customers/records.ts'
import { buildHandoffLine, withoutTax } from './handoff-line.ts'
import { type CartHandoff, readCartHandoff } from './handoff-record.ts'
import { type HandoffOrigin, type Handover, isEmptyHandover, noHandover, withoutPieces } from './handover.ts'
import type { SourceDocument } from './sale-payload.ts'
import type { SubmitSaleResult } from './submit-sale.ts'

type HandoffActions = {
  set(fields: Partial<Handover>): void
  /** What a capability keeps with this cart; null takes its key away. */
  note(patch: Readonly<Record<string, unknown>>): void
  clear(): void
}

/** Where the cart in the till came from, what the checkout starts with, and what capabilities note of the cart. */
export const handoffStore = createStore<Handover & HandoffActions>()((set) => ({
  ...noHandover,
  set: (fields) => set(fields),
  note: (patch) => set(({ noted }) => ({ noted: mergedMeta(noted, patch) })),
  clear() {
    applyDocumentDiscount(0, null)
    set(noHandover)
  },
}))

// Whatever empties the cart ends its hand-over, or the next customer would inherit it. One that arrives empty goes on.
cartStore.subscribe(({ items }, before) => {
  if (items.length === 0 && before.items.length > 0) handoffStore.getState().clear()
  else if (items !== before.items) letGoOfDocument(before.items)
})

/** Kinds whose sale hands something over. Of visits and prescriptions the payment itself looks for the goods. */
const handedOver: readonly string[] = ['repair', 'preorder']

/** Where none of a ticket's goods is left, the sale of the others must neither close it nor use up its deposit. */
function letGoOfDocument(before: readonly CartLine[]): void {
  const { origin, pieces, set } = handoffStore.getState()
  const { items } = cartStore.getState()
  const isOwn = ({ lineId }: CartLine) => pieces[lineId] !== undefined
  if (!origin || !handedOver.includes(origin.source)) return
  if (Object.keys(pieces).length === 0 || items.some(isOwn)) return
  // Scanned once more, a part lies there twice, and either line may be the one that is deleted.
  const last = before.find(isOwn)
  const same = last && items.find(({ productId }) => productId === last.productId)
  if (same) {
    set({ pieces: { [same.lineId]: pieces[last.lineId] ?? 1 } })
    return
  }
  takeOutDocuments([{ kind: origin.source, id: origin.refId }])
  toast.info(`لم يبقَ في السلة شيء من ${origin.refLabel ?? 'الطلب'} — لن تُغلقه هذه الفاتورة`)
}

/** The hand-over as plain data; undefined when there is nothing to keep. */
export function presentHandover(): Handover | undefined {
  const { set: _, note: __, clear: ___, ...fields } = handoffStore.getState()
  return isEmptyHandover(fields) ? undefined : fields
}

/** Gives a cart that comes back what belongs to it; call it when the lines are in the till. */
export function restoreHandover(fields: Partial<Handover> | undefined, heldId: string | null = null): void {
  handoffStore.getState().set({ ...noHandover, ...fields, heldId })
  const { invoiceDiscount, origin } = handoffStore.getState()
  if (invoiceDiscount > 0) applyDocumentDiscount(invoiceDiscount, origin?.refLabel ?? null)
  // Its own goods may have run out meanwhile.
  letGoOfDocument([])
}

function applyDocumentDiscount(amount: number, refLabel: string | null): void {
  const label = refLabel ? `خصم الطلب ${refLabel}` : 'خصم الطلب'
  cartStore.getState().applyRuleDiscounts([{ ruleId: documentRule, amount, label }])
}

/** The document that the cart belongs to, for its sale to name: the one handed over, or the order that was called back. */
export function cartSource(): SourceDocument | null {
  const { origin } = handoffStore.getState()
  if (origin) return { kind: origin.source, id: origin.refId, ...(origin.seen && { seen: origin.seen }) }
  const { orderId } = cartStore.getState().foodOrder
  return orderId ? { kind: 'order', id: orderId } : null
}

/**
 * Takes documents that somebody else has sold out of the cart, with the pieces that came from them. What was added to them
 * stays, and the customer with it.
 */
export function takeOutDocuments(documents: readonly SourceDocument[]): void {
  const { origin, pieces, set, note } = handoffStore.getState()
  const { items, tieredPricingEnabled, select, replaceItems } = cartStore.getState()
  const isOrigin = ({ kind, id }: SourceDocument) => kind === origin?.source && id === origin.refId
  const gone = new Map<string, number>()
  const take = (lineId: string, quantity: number) => gone.set(lineId, (gone.get(lineId) ?? 0) + quantity)
  for (const document of documents) {
    const { kind, id } = document
    const noted = handoffStore.getState().noted[kind]
    const own = isOrigin(document) ? items.filter(({ lineId }) => pieces[lineId]) : []
    for (const { lineId } of own) take(lineId, pieces[lineId] ?? 0)
    const isOfNote = ({ productId, lineId, quantity }: CartLine) =>
      productId === notedProduct(noted, id) && quantity > (gone.get(lineId) ?? 0)
    const added = own.length === 0 && items.findLast(isOfNote)
    if (added) take(added.lineId, 1)
    note({ [kind]: withoutDocument(noted, id) })
  }
  if (documents.some(isOrigin)) {
    const { advance, extraFee, extraFeeLabel, invoiceDiscount, paymentMethod, notes } = noHandover
    const fees = { extraFee, extraFeeLabel, invoiceDiscount }
    set({ origin: null, heldId: null, pieces: {}, advance, ...fees, paymentMethod, notes })
    applyDocumentDiscount(0, null)
  }
  if (gone.size === 0) return
  select(null)
  replaceItems(
    withoutPieces(items, Object.fromEntries(gone), (line, left) =>
      forNextCustomer(line, left, tieredPricingEnabled),
    ),
  )
}

/** What was put into the cart for one of several documents, as for a visit that the cashier has added. */
const notedProduct = (noted: unknown, id: string): unknown =>
  Array.isArray(noted) && noted.find((note) => note?.id === id)?.productId

/** Of several documents of a kind the others stay noted. */
function withoutDocument(noted: unknown, id: string): unknown {
  const others = Array.isArray(noted) ? noted.filter((note) => note?.id !== id) : []
  return others.length > 0 ? others : null
}

/** A finished sale, left for the page that handed its cart over. */
export type CompletedSaleMessage = HandoffOrigin & { saleId: string; invoiceNumber: string }

export const completedSaleStore = createStore<{ sale: CompletedSaleMessage | null }>()(() => ({ sale: null }))

export const setCompletedSale = (sale: CompletedSaleMessage | null): void =>
  completedSaleStore.setState({ sale })

/** The message of this sale for this kind of document; it is handed out once. */
export function takeCompletedSale(saleId: string, source: string): CompletedSaleMessage | null {
  const { sale } = completedSaleStore.getState()
  if (sale?.saleId !== saleId || sale.source !== source) return null
  setCompletedSale(null)
  return sale
}

/**
 * With every sale, before its lines and the order that the till has called up leave the cart. The server has closed the
 * document already; the message is for what the document's own page has to say. A sale that still waits on the device has no
 * invoice to tell of.
 */
export function finishCartHandoff(
  result: Pick<SubmitSaleResult, 'saleId' | 'invoiceNumber' | 'pending'>,
): void {
  const { origin, clear } = handoffStore.getState()
  const { orderId, orderNumber } = cartStore.getState().foodOrder
  clear()
  const { saleId, invoiceNumber, pending } = result
  const sold = origin ?? (orderId && { source: 'order', refId: orderId, refLabel: orderNumber })
  setCompletedSale(sold && !pending ? { ...sold, saleId, invoiceNumber } : null)
}

const trimmed = (text: string | null | undefined) => text?.trim() || null

/** Sold at the price that the product has by now, or that this customer has. */
const atPresentPrices: readonly string[] = ['prescription', 'appointment']

/**
 * Takes the cart that another page has left into the till. `park` puts the lines aside that lie there; a document that is
 * handed over again replaces its own.
 */
export async function loadCartHandoff(
  api: ApiClient,
  park: (lines: readonly CartLine[]) => void,
): Promise<void> {
  const handoff = readCartHandoff()
  if (!handoff) return
  const { source, refId, refLabel, seen, pricesIncludeTax = false } = handoff
  const origin = refId ? { source, refId, refLabel: refLabel ?? null, ...(seen && { seen }) } : null
  const before = { ...cartStore.getState(), ...handoffStore.getState() }
  const isAgain = origin !== null && before.origin?.source === source && before.origin.refId === refId
  const added = isAgain
    ? withoutPieces(before.items, before.pieces, (line, left) =>
        forNextCustomer(line, left, before.tieredPricingEnabled),
      )
    : []
  if (!isAgain && before.items.length > 0) park(before.items)
  // A list without a document leaves the table that was chosen for it.
  if (origin || before.items.length > 0) cartStore.getState().clear()

  const { settings } = useAppStore.getState()
  const defaultTaxRate = storeSetting('tax_rate', settings, { country: currentCountry().code })
  const fee = Math.max(0, handoff.extraFee)
  handoffStore.getState().set({
    ...noHandover,
    origin,
    noted: { ...(isAgain && before.noted), ...handoff.noted },
    customerId: handoff.customerId || null,
    customerName: trimmed(handoff.customerName),
    customerPhone: trimmed(handoff.customerPhone),
    advance: handoff.advance && handoff.advance.amount > 0 ? handoff.advance : null,
    extraFee: pricesIncludeTax && defaultTaxRate > 0 ? withoutTax(fee, defaultTaxRate) : fee,
    extraFeeLabel: trimmed(handoff.extraFeeLabel),
    paymentMethod: handoff.paymentMethod ?? null,
    notes: trimmed(handoff.notes),
  })
  // Only where nobody has begun with another cart meanwhile.
  const { saleId } = cartStore.getState()
  const isStillHere = () =>
    cartStore.getState().saleId === saleId && handoffStore.getState().origin === origin
  const findingCustomer = handoff.customerId ? null : customerWithPhone(api, handoff.customerPhone)
  const readingCustomer = customerOf(api, handoff)

  // Without an answer the lines are built from what the other page knew.
  const [products, taxRates] = await Promise.all([
    productsWithParts(api, [...new Set(handoff.items.map((item) => item.productId))]),
    handoff.items.length > 0 ? posTaxRatesApi.all(api).catch(() => []) : [],
  ])
  const [customerId, customer] = await Promise.all([findingCustomer, readingCustomer])
  if (!isStillHere()) return
  if (customer) handoffStore.getState().set({ customer })
  if (customerId) handoffStore.getState().set({ customerId })
  const isAgreed =
    origin !== null &&
    !atPresentPrices.includes(source) &&
    !handoff.atPresentPrices &&
    !(handoff.validUntil && handoff.validUntil.slice(0, 10) < todayIso())
  const options = {
    pricesIncludeTax,
    isStorefrontOrder: origin?.source === 'storefront',
    prices: isAgreed ? 'agreed' : origin ? 'present' : 'handed',
    useWholesale: useAppStore.getState().profile?.features.wholesale === true,
    taxRates,
    defaultTaxRate,
  } as const
  const lines = handoff.items.map((item) => buildHandoffLine(item, products, options))
  // What was scanned while the products were on their way stays, too.
  const items = [...lines, ...added, ...cartStore.getState().items]
  if (items.length === 0) return
  cartStore.getState().setItems(items, isAgain ? before.saleId : saleId)
  const pieces = Object.fromEntries(lines.map((line) => [line.lineId, line.quantity]))
  const invoiceDiscount = handoff.invoiceDiscount > 0 ? netInvoiceDiscount(handoff, lines) : 0
  handoffStore.getState().set({ pieces: origin ? pieces : {}, invoiceDiscount })
  if (invoiceDiscount > 0) applyDocumentDiscount(invoiceDiscount, refLabel ?? null)
}

/** Of bundles the parts, too: they say how many there are. */
async function productsWithParts(
  api: ApiClient,
  ids: readonly string[],
): Promise<ReadonlyMap<string, PosProduct>> {
  if (ids.length === 0) return new Map()
  const products = await posProductLookup.byIds(api, [...ids]).catch(() => [])
  const parts = products.flatMap(({ attrs }) => parseBundleComponents(attrs).map((part) => part.product_id))
  const missing = [...new Set(parts)].filter((id) => !ids.includes(id))
  const more = missing.length > 0 ? await posProductLookup.byIds(api, missing).catch(() => []) : []
  return new Map([...products, ...more].map((product) => [product.id, product]))
}

/** A discount on prices with tax becomes smaller in the same measure as the lines did. */
function netInvoiceDiscount(handoff: CartHandoff, lines: readonly CartLine[]): number {
  const sum = (items: readonly { unitPrice: number; quantity: number; discount: number }[]) =>
    items.reduce((total, item) => total + item.unitPrice * item.quantity - item.discount, 0)
  const gross = sum(handoff.items)
  if (!handoff.pricesIncludeTax || gross <= 0) return handoff.invoiceDiscount
  return round4((handoff.invoiceDiscount * sum(lines)) / gross)
}

/** Whom the document names. Without a line that is all there is of somebody newer than the device's copy. */
async function customerOf(
  api: ApiClient,
  { customerId: id, customerName: name, customerPhone: phone }: CartHandoff,
): Promise<Customer | null> {
  if (!id) return null
  const named = name ? customerRow.parse({ id, name, phone }) : null
  return readCustomer(api, id, named).catch(() => named)
}

/** By the last nine digits, since country codes are written in many ways. */
async function customerWithPhone(api: ApiClient, phone: string | null | undefined): Promise<string | null> {
  const digits = normalizeDigits(phone ?? '')
    .replace(/\D/g, '')
    .slice(-9)
  if (digits.length < 7) return null
  try {
    const [row] = await api.select('customers', {
      select: 'id',
      filters: { phone: `ilike.*${digits}*` },
      limit: 1,
    })
    return (row as { id?: string } | undefined)?.id ?? null
  } catch {
    return null // The name and the number are kept all the same, and the cashier can choose the customer.
  }
}
