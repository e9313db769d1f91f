/*
 * Takes a code through its possible sources in a fixed order until one settles it: the device's
 * copy, the server's barcodes, a serial number, and last a search by name. The order decides which
 * source wins when a code could mean several things. The outcome is 'keep' when several products
 * match the name or when something throws, and 'done' otherwise, even if the goods were refused
 * with a message.
 */
import type { ApiClient } from '#src/core/api-client.ts'
import { useSyncStatus } from '#src/core/sync-status.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { cleanCode } from '#src/domain/catalogue/pos-catalogue.ts'
import { heldProductLookup, posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import type { PosProduct, UnitPack } from '#src/domain/catalogue/records.ts'
import { serialStatusLabel } from '#src/domain/catalogue/stock-records.ts'
import type { PosFeatures } from '#src/domain/settings/pos-settings.ts'
import { isScannable } from '#src/ui/scan-watch.ts'
import { toast } from '#src/ui/toast.tsx'
import type { AddProduct } from '../layout/add-product.ts'
import type { ScanOutcome } from './code-entry.ts'
import { packAddition, type ScannedGoods, type ScanRules, scannedGoods } from './scanned-goods.ts'
import { searchStore } from './search-store.ts'

export type ScanTill = ScanRules & {
  api: ApiClient
  features: PosFeatures
  addProduct: AddProduct
  /** Says nothing when it refuses. */
  addQuietly: AddProduct
  /** Has the server look at what was sold from the device's copy. */
  checkLater: (product: PosProduct) => void
  /** Whether this user may define a product that nobody knows. */
  canDefine: boolean
}

/**
 * Read afresh at each call, because the connection can change while a look-up is awaited.
 */
const isOffline = () => useSyncStatus.getState().status === 'offline'

/** Turns a scanned or typed code into a line of the cart. Only a code that the till doesn't hold waits for the server. */
export async function resolveScannedCode(text: string, till: ScanTill): Promise<ScanOutcome> {
  const code = cleanCode(text)
  if (code === '') return 'done'
  try {
    if (await sellHeld(code, till)) return 'done'
    // A refusal counts as an answer here: sell shows it and the search ends, without trying
    // serials or names.
    const goods = await scannedGoods(till.api, posProductLookup, code, till)
    if (goods) {
      await sell(goods, till.addProduct)
      return 'done'
    }
    const piece = till.features.serials && !isOffline() ? await pieceWithSerial(till.api, code) : undefined
    // A piece that isn't in stock is handed on, so that its state can be reported if no product
    // matches by name.
    if (piece?.status === 'in_stock' && (await sellPiece(piece, till))) return 'done'
    return await sellOnlyMatch(text, till, piece)
  } catch (error) {
    toast.error(error)
    return 'keep'
  }
}

/**
 * False means that the device's copy couldn't settle the code and the server should be asked. A
 * refusal found in the copy is not shown, since the server may know the goods by now.
 */
async function sellHeld(code: string, till: ScanTill): Promise<boolean> {
  const held = await scannedGoods(till.api, heldProductLookup, code, till)
  if (!held || 'refusal' in held) return false
  const refusal = await sell(held, till.addQuietly)
  if (!refusal) {
    // Goods from a price label are left out: a later check can change the unit price but not the
    // weight, and the line would no longer come to the amount on the label.
    if (!isOffline() && !held.isPriced) till.checkLater(held.product)
    return true
  }
  // Goods may have come in, or a date been mended, since the device took its copy.
  const [current] = isOffline() ? [] : await posProductLookup.byIds(till.api, [held.product.id])
  if (!current?.is_active) toast.error(refusal)
  else await sell({ ...held, product: current }, till.addProduct)
  return true
}

/**
 * Null means that nothing is left to report: the goods were added, or their own refusal has just
 * been shown. A string is the reason that add gave.
 */
async function sell(goods: ScannedGoods, add: AddProduct): Promise<string | null> {
  if ('refusal' in goods) {
    toast.error(goods.refusal)
    return null
  }
  const { product, qty, pack, isPriced } = goods
  const byPiece = { qty, ...(isPriced && { meta: { by_price: true } }) }
  const refusal = await add(product, pack ? packAddition(pack) : byPiece)
  if (refusal === null && pack) toast.success(packAdded(product, pack))
  return refusal
}

const packAdded = ({ name, unit }: PosProduct, pack: UnitPack) =>
  `تمت إضافة ${pack.name} (${pack.factor} ${unit}) — ${name}`

type Piece = { id: string; product_id: string; serial: string; status: string }

/** Of several products that share the number, the piece that can be sold. */
async function pieceWithSerial(api: ApiClient, serial: string): Promise<Piece | undefined> {
  // A failed request counts as no piece found, so the code still gets its chance in the search by
  // name.
  const pieces = (await api
    .select('serial_numbers', {
      select: 'id,product_id,serial,status',
      filters: { serial: `eq.${serial}` },
      order: 'created_at.desc',
    })
    .catch(() => [])) as Piece[]
  // The list is newest first, so without a piece in stock the latest record supplies the state to
  // report.
  return pieces.find(({ status }) => status === 'in_stock') ?? pieces[0]
}

async function sellPiece(piece: Piece, { api, addProduct }: ScanTill): Promise<boolean> {
  const [product] = await posProductLookup.byIds(api, [piece.product_id])
  if (!product) return false
  // Checked before adding: a second scan of the same piece would otherwise raise the quantity for
  // one physical item.
  if (cartStore.getState().items.some((line) => line.serialIds.includes(piece.id))) {
    toast.info(`الجهاز بالسيريال ${piece.serial} في السلة`)
    return true
  }
  if ((await addProduct(product)) !== null) return true
  // Read after the await, because addProduct has changed the cart. The serial and its id are
  // appended together, which keeps both lists in step.
  const { items, updateSerialSelection } = cartStore.getState()
  const index = items.findIndex((line) => line.productId === product.id)
  const line = items[index]
  if (line) updateSerialSelection(index, [...line.serials, piece.serial], [...line.serialIds, piece.id])
  toast.success(`أُضيف الجهاز بالسيريال: ${piece.serial}`)
  return true
}

/** What is left is a name, or a part of one. */
async function sellOnlyMatch(
  text: string,
  { api, addProduct, canDefine }: ScanTill,
  piece: Piece | undefined,
): Promise<ScanOutcome> {
  // Two hits are enough to know that the choice is the cashier's. The search gets the text as it
  // was entered, not the cleaned code.
  const [match, another] = await posProductLookup.search(api, text)
  if (another) return 'keep'
  if (match) {
    searchStore.setState({ missingBarcode: null })
    await addProduct(match)
    return 'done'
  }
  if (piece && piece.status !== 'in_stock') {
    const state = serialStatusLabel(piece.status)
    toast.error(
      // One that is sold comes back with its refund.
      piece.status === 'sold'
        ? `الجهاز بالسيريال ${piece.serial}: ${state}`
        : `الجهاز بالسيريال ${piece.serial}: ${state} — يُعاد للبيع من صفحة «الأرقام التسلسلية»`,
    )
    return 'done'
  }
  const code = cleanCode(text)
  toast.error(`لا يوجد منتج بهذا الباركود: ${code}`)
  // The code is remembered as missing only if this user may define products and it has the form of
  // a scannable code; a mistyped name isn't.
  if (canDefine && isScannable(code)) searchStore.setState({ missingBarcode: code })
  return 'done'
}
