import type { IconName } from '#src/core/icon-names.ts'
import type { PaymentMethod } from '#src/domain/sales/sale-payload.ts'
import type { CheckoutRules } from './checkout-rules.ts'

export type MethodChoice = { id: PaymentMethod; label: string; icon: IconName }

const cash: MethodChoice = { id: 'cash', label: 'نقدي', icon: 'payments' }
const credit: MethodChoice = { id: 'credit', label: 'آجل', icon: 'schedule' }
const split: MethodChoice = { id: 'split', label: 'مقسّم', icon: 'swap' }
const wallet: MethodChoice = { id: 'wallet', label: 'محفظة', icon: 'wallet' }

export const checkoutPaymentMethods: readonly MethodChoice[] = [
  cash,
  { id: 'card', label: 'شبكة', icon: 'cheque' },
  credit,
  split,
]

/** Where people pay by a bank transfer that they show on their phone. */
export const sudanCheckoutPaymentMethods: readonly MethodChoice[] = [
  cash,
  { id: 'bankak', label: 'بنكك', icon: 'account_balance' },
  credit,
  split,
]

export function offeredMethods({
  isSudan,
  wallets,
}: Pick<CheckoutRules, 'isSudan' | 'wallets'>): readonly MethodChoice[] {
  const methods = isSudan ? sudanCheckoutPaymentMethods : checkoutPaymentMethods
  return wallets.length > 0 ? [...methods, wallet] : methods
}

/** The way to pay that this country has in the place of the asked one. */
export const methodHere = (method: PaymentMethod, isSudan: boolean): PaymentMethod =>
  method === 'card' && isSudan ? 'bankak' : method

/** The digit that chooses a method together with Alt, by the key's place on the keyboard. */
export const methodKeys: Partial<Record<string, PaymentMethod>> = {
  Digit1: 'cash',
  Digit3: 'card',
  Digit4: 'credit',
}
