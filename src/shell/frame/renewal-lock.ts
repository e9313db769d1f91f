import { useEffect } from 'react'
import { useStore } from 'zustand'
import { useLockStore } from '#src/auth/lock-store.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { tillRights } from '#src/core/till-rights.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'

/** The cashier still reads how much change to give. */
const pauseAfterSaleMs = 5_000

/** Asks for the password over the open till where the server wants it again, and never in front of a customer. */
export function useRenewalLock(): void {
  const session = useAppStore((state) => state.session)
  const serving = useStore(cartStore, ({ items }) => items.length > 0)
  const { renewalDue, locked } = useLockStore()
  const { asksPassword } = tillRights({ session, line: renewalDue, locked, serving })
  useEffect(() => {
    if (!asksPassword) return
    const timer = setTimeout(() => useLockStore.getState().lock('renewal'), pauseAfterSaleMs)
    return () => clearTimeout(timer)
  }, [asksPassword])
}
