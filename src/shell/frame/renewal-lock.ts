import { useEffect } from 'react'
import { useLocation } from 'react-router'
import { useStore } from 'zustand'
import { useLockStore } from '#src/auth/lock-store.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { tillRights } from '#src/core/till-rights.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { pageKey } from '#src/extensions/menu-tree.ts'

/** The cashier still reads how much change to give. */
const pauseAfterSaleMs = 5_000

/**
 * Asks for the password over the open page where the server wants it again: on the till's own page never in front of a
 * customer, on any other, which has nothing to show without the server, at once. The cart stays.
 */
export function useRenewalLock(): void {
  const session = useAppStore((state) => state.session)
  const isTill = pageKey(useLocation().pathname) === '/pos'
  const serving = useStore(cartStore, ({ items }) => items.length > 0) && isTill
  const { renewalDue, locked } = useLockStore()
  const { asksPassword } = tillRights({ session, line: renewalDue, locked, serving })
  useEffect(() => {
    if (!asksPassword) return
    const timer = setTimeout(() => useLockStore.getState().lock('renewal'), isTill ? pauseAfterSaleMs : 0)
    return () => clearTimeout(timer)
  }, [asksPassword, isTill])
}
