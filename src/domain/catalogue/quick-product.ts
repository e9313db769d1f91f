/*
 * Checks the texts typed into the short product form and turns them into a full product input. The
 * figures stay text until `quickProductInput` parses them, so the errors must be checked first: it
 * turns an unreadable price into 0 without complaint.
 */
import { parseNumber, parseQuantity } from '#src/core/numbers.ts'
import type { FormErrors } from '#src/ui/use-form.ts'
import type { ProductInput } from './products.ts'

/** The few things that the till asks of a product it does not know. */
export type QuickProduct = {
  name: string
  sellPrice: string
  cost: string
  barcode: string
  isService: boolean
  quantity: string
  categoryId: string
}

/**
 * Unreadable text becomes -1 and fails together with negative figures, while 0 passes.
 */
const isFigure = (text: string, read = parseNumber) => (read(text) ?? -1) >= 0

/**
 * A field that is in order gets `false`. Cost and quantity may be blank, and the quantity of a
 * service is not checked, since its stock is set to 0 anyway.
 */
export function quickProductErrors(product: QuickProduct): FormErrors<QuickProduct> {
  const { name, sellPrice, cost, quantity, isService } = product
  return {
    name: name.trim() === '' && 'اسم الصنف مطلوب',
    sellPrice: !isFigure(sellPrice) && 'أدخل سعر بيع صحيح',
    cost: cost.trim() !== '' && !isFigure(cost) && 'أدخل تكلفة صحيحة',
    quantity: !isService && quantity.trim() !== '' && !isFigure(quantity, parseQuantity) && 'أدخل كمية صحيحة',
  }
}

/**
 * Blank barcode and category become null rather than empty text.
 */
export const quickProductInput = (product: QuickProduct, unit: string): ProductInput => ({
  name: product.name.trim(),
  barcode: product.barcode.trim() || null,
  category_id: product.categoryId || null,
  cost_price: parseNumber(product.cost) ?? 0,
  sell_price: parseNumber(product.sellPrice) ?? 0,
  wholesale_price: null,
  // The piece that lies before the cashier is in stock, whatever nobody counted.
  stock_qty: product.isService ? 0 : (parseNumber(product.quantity) ?? 1),
  min_stock: 0,
  max_stock: 0,
  min_order_qty: 0,
  unit,
  color: null,
  size: null,
  expiry_date: null,
  image_path: null,
  description: null,
  is_active: true,
  price_tiers: null,
  units_json: null,
  alternatives_json: null,
  scientific_name: null,
  warranty_months: 0,
  is_service: product.isService,
  tax_rate_id: null,
  track_serial: false,
  track_batch: false,
})
