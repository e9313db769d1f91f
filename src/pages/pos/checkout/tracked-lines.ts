import type { ApiClient } from '#src/core/api-client.ts'
import { formatQty } from '#src/core/numbers.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { batchAvailabilityApi, serialAvailabilityApi } from '#src/domain/catalogue/availability.ts'
import type { BatchAvailability } from '#src/domain/catalogue/expiry.ts'
import type { SerialNumber } from '#src/domain/catalogue/stock-records.ts'
import { isConnectivityError } from '#src/offline/failures.ts'

/** Asks the cashier which pieces go out, those that were scanned among them; null when no answer was given. */
export type PickSerials = (
  line: CartLine,
  count: number,
  scanned: readonly SerialNumber[],
) => Promise<readonly SerialNumber[] | null>

/**
 * Sees to it that the pieces of tracked goods are known before they are sold. Answers what is missing, or null. Without
 * a connection the line's own word counts: the server checks it when the sale arrives.
 */
export async function validateTrackedLines(api: ApiClient, pickSerials: PickSerials): Promise<string | null> {
  const lines = cartStore.getState().items
  // Asked for together: a pharmacy's cart is tracked from the first line to the last.
  const [serials, batches] = await Promise.all([
    readEach(lines.filter(needsSerials), (id) => serialAvailabilityApi.available(api, id)),
    readEach(lines.filter(needsBatches), (id) => batchAvailabilityApi.availability(api, id)),
  ])
  for (const [index, { lineId }] of lines.entries()) {
    const line = cartStore.getState().items[index]
    if (line?.lineId !== lineId) continue
    const problem =
      (needsSerials(line) && (await serialProblem(line, index, serials.get(line.productId), pickSerials))) ||
      (needsBatches(line) && batchProblem(line, batches.get(line.productId)))
    if (problem) return problem
  }
  return null
}

const needsSerials = (line: CartLine) => line.trackSerial
const needsBatches = (line: CartLine) =>
  line.trackBatch && line.batchPicks.length === 0 && line.quantity + line.freeQty > 0

/** What the server says of each product; nothing while it is out of reach. */
async function readEach<T>(
  lines: readonly CartLine[],
  read: (productId: string) => Promise<T>,
): Promise<Map<string, T>> {
  const ids = [...new Set(lines.map((line) => line.productId))]
  try {
    return new Map(await Promise.all(ids.map(async (id) => [id, await read(id)] as const)))
  } catch (error) {
    if (isConnectivityError(error)) return new Map()
    throw error
  }
}

async function serialProblem(
  line: CartLine,
  index: number,
  inStock: readonly SerialNumber[] | undefined,
  pickSerials: PickSerials,
): Promise<string | null> {
  const { productName: name, quantity: count } = line
  if (!Number.isInteger(count)) {
    return `الكمية يجب أن تكون عدداً صحيحاً للصنف "${name}" (متتبَّع بالأرقام التسلسلية)`
  }
  if (!inStock) {
    // Nothing to pick from: the line takes numbers that are scanned off the box.
    return line.serials.length === count
      ? null
      : `يلزم اختيار ${count} رقم تسلسلي للصنف "${name}" — بلا اتصال يُدخَل بزر «سيريال» في البند`
  }
  const chosen = inStock.filter(({ serial }) => line.serials.includes(serial))
  const isComplete = line.serials.length === count && chosen.length === count
  const picked = isComplete ? chosen : await pickSerials(line, count, chosen)
  if (picked?.length !== count) return `يلزم اختيار ${count} رقم تسلسلي للصنف "${name}"`
  cartStore.getState().updateSerialSelection(
    index,
    picked.map(({ serial }) => serial),
    picked.map(({ id }) => id),
  )
  return null
}

function batchProblem(line: CartLine, available: BatchAvailability | undefined): string | null {
  const required = line.quantity + line.freeQty
  if (!available || available.valid + 1e-9 >= required) return null
  const [valid, expired] = [formatQty(available.valid), formatQty(available.expired)]
  return available.expired > 0
    ? `الكمية غير المنتهية الصلاحية غير كافية للصنف «${line.productName}» (المتاح ${valid}، المنتهي ${expired})`
    : `كمية الدفعات غير كافية للصنف "${line.productName}" (المتاح ${valid} والمطلوب ${formatQty(required)})`
}
