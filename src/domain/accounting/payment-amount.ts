/**
 * What speaks against a payment; nothing when it may go. `open` is what the open invoices come to: money that is held for
 * something else, as a repair, pays none of them. Who offers another way to pay more says so in `tooMuch`.
 */
export function validatePaymentAmount(
  amount: number,
  open: number,
  mayExceed: boolean,
  format: (amount: number) => string,
  tooMuch = (open: string) => `المبلغ يتجاوز المتبقّي (${open})`,
): string | null {
  if (!(amount > 0)) return 'أدخل مبلغاً موجباً'
  // Binary fractions: 10.005 lies a hair above 10 + 0.005.
  return !mayExceed && amount > open + 0.005 + 1e-9 ? tooMuch(format(open)) : null
}
