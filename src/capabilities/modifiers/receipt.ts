/*
 * Builds the receipt lines that name each dish's options, to be placed after the items. Items that
 * carry options speak for themselves; the order's dishes are read just when no item gives a line.
 */
import { modifierOptionText, readModifierChoices } from '#src/domain/catalogue/modifiers.ts'
import { contributionFormatter, type ReceiptFunction } from '#src/extensions/receipt-contribution.ts'

/** How each dish was wanted. Of a share of a table's bill, the order's own dishes say it. */
// untranslated: receipts are Arabic
const modifiersReceipt: ReceiptFunction = ({ items, meta }, context) => {
  const format = contributionFormatter(context)
  // The details come untyped, so anything but an object is read as having no choices. The empty
  // list returned then vanishes in flatMap, leaving no blank line.
  const modifiersReceiptLine = (name: string, own: unknown) => {
    const choices = readModifierChoices(isRecord(own) ? own : {})
    const texts = choices.map((choice) => modifierOptionText(choice, format))
    return texts.length > 0 ? `إضافات ${name}: ${texts.join('، ')}` : []
  }
  const sold = items.flatMap((item) => modifiersReceiptLine(item.name, item.meta))
  // Entries that aren't objects are dropped here, so reading a dish's name below can't fail on
  // null.
  const ordered = Array.isArray(meta.order_lines) ? meta.order_lines.filter(isRecord) : []
  const lines =
    sold.length > 0
      ? sold
      : ordered.flatMap((dish) =>
          modifiersReceiptLine(String(dish.product_name ?? dish.name ?? ''), dish.meta),
        )
  return lines.length > 0 ? [{ place: 'afterItems', lines }] : []
}

/**
 * The null test is needed because typeof null is 'object' too. Arrays also pass.
 */
const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null

export default modifiersReceipt
