import { firstUnread, goToField } from '#src/ui/first-unread.ts'

/** On the element that holds the fields of the order. */
export const orderFields = { 'data-order-fields': true }

/**
 * Whether the order can go on. A figure that nobody can read, as `10 ريال` for the delivery, stops it like any form: the
 * cursor goes there, and the field says why.
 */
export function isOrderReadable(): boolean {
  const unread = firstUnread(document.querySelector('[data-order-fields]'))
  if (!unread) return true
  // A field judges its text when it is left.
  unread.blur()
  goToField(unread)
  return false
}
