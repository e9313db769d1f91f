/*
 * Offers a cash button and a second one chosen by country, 'bankak' for Sudan and 'card'
 * elsewhere, and passes the chosen method to `onPay` without doing any payment work itself.
 */
import { useCountry } from '#src/core/current-country.ts'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { useCart } from '#src/domain/cart/cart-store.ts'
import type { PaymentMethod } from '#src/domain/sales/sale-payload.ts'
import { Button } from '#src/ui/button.tsx'
import { useTill } from './till-store.ts'

interface FastPayButtonsProps {
  onPay: (method: PaymentMethod) => void
  className?: string
}

/** Pays with one press, on devices that want it. */
export function FastPayButtons({ onPay, className }: FastPayButtonsProps) {
  const wanted = useDevicePrefs((prefs) => prefs.fastPayButtons)
  const isEmpty = useCart((cart) => cart.items.length === 0)
  // Names the method being paid at once, so the spinner shows on the matching button alone. The
  // bankak button takes no part in this.
  const paying = useTill((till) => till.payingAtOnce)
  const { isSudan } = useCountry()
  // Stands below the hooks because React needs the same hooks in the same order on each render,
  // even when the preference is switched while the till is open.
  if (!wanted) return null
  const common = { disabled: isEmpty, className }
  return (
    <>
      <Button
        {...common}
        icon="bolt"
        loading={paying === 'cash'}
        title="إتمام البيع نقداً بنقرة واحدة"
        onClick={() => onPay('cash')}
      >
        نقدي فوري
      </Button>
      {isSudan ? (
        <Button
          {...common}
          icon="bank"
          title="الدفع عبر بنكك وإدخال آخر 4 أرقام للإشعار"
          onClick={() => onPay('bankak')}
        >
          بنكك
        </Button>
      ) : (
        <Button
          {...common}
          icon="credit_card"
          loading={paying === 'card'}
          title="إتمام البيع عبر الشبكة بنقرة واحدة"
          onClick={() => onPay('card')}
        >
          شبكة فوري
        </Button>
      )}
    </>
  )
}
