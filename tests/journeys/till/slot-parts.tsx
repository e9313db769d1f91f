/*
 * Components for places in the till, which reach the sale only through the ctx they are handed.
 * One works from an effect and draws nothing; the others are buttons that call a ctx function when
 * pressed.
 */
import { useEffect } from 'react'
import type { SlotProps } from '#src/extensions/slots.ts'

/** The product that the journey has chosen. */
const productId = () => localStorage.getItem('every-slot') ?? ''

/** A piece off for every third one of a line. */
export function ThirdForFree({ ctx: { cart, applyDiscounts } }: SlotProps<'pos.pricing'>) {
  // Runs again whenever the cart changes, so the amounts follow the quantities. Seven pieces at 10
  // give floor(7 / 3) = 2 free ones, an amount of 20; two pieces give 0.
  useEffect(() => {
    applyDiscounts([
      { ruleId: 'third', amount: 0, label: '' },
      ...cart.map(({ lineId, quantity, unitPrice }) => ({
        ruleId: 'third',
        lineId,
        amount: Math.floor(quantity / 3) * unitPrice,
        label: 'الثالثة مجاناً',
      })),
    ])
  }, [cart, applyDiscounts])
  return null
}

/**
 * The product is read from local storage at the press, not when the button is drawn.
 */
export const Boxes = ({ ctx }: SlotProps<'pos.sidePanel'>) => (
  <button type="button" onClick={() => ctx.addProduct(productId(), 2)}>
    {`صندوق لسلة من ${ctx.cart.length}`}
  </button>
)

export const Connection = ({ ctx }: SlotProps<'pos.actions'>) => (
  <button type="button" onClick={() => ctx.openDialog('connection')}>
    الخط
  </button>
)

export const Dozen = ({ ctx }: SlotProps<'pos.cartLine'>) => (
  <button type="button" onClick={() => ctx.patchLine({ quantity: 12, note: 'دزينة' })}>
    {`دزينة من ${ctx.line.productName}`}
  </button>
)

export const Thanks = ({ ctx }: SlotProps<'pos.afterSale'>) => (
  <button type="button" onClick={ctx.onDone}>
    {`شكراً على ${ctx.sale.totalText}`}
  </button>
)
