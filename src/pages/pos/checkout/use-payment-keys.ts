import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'
import { flushSync } from 'react-dom'
import { isScannedCode } from '#src/core/numbers.ts'
import { isScannable, isTyped, keyRunOf } from '#src/ui/scan-watch.ts'
import { toast } from '#src/ui/toast.tsx'
import { searchStore } from '../scan/search-store.ts'
import type { CheckoutForm } from './checkout-form.ts'
import { methodKeys } from './payment-methods.ts'
import type { CheckoutState } from './use-checkout.ts'

/**
 * Alt with a digit chooses how to pay, and Enter pays wherever the focus is. A code that is scanned meanwhile does
 * neither: what it has written into an amount is taken back. In a field of words it stays, as a coupon's does.
 */
export function usePaymentKeys(
  formRef: RefObject<HTMLFormElement | null>,
  confirmRef: RefObject<HTMLElement | null>,
  { form, change, setMethod }: Pick<CheckoutState, 'form' | 'change' | 'setMethod'>,
): void {
  const isTold = useRef(false)
  const before = useRef<CheckoutForm>(form)

  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const dialog = formRef.current?.closest('[role="dialog"]')
    if (!dialog) return
    if (dialog !== [...document.querySelectorAll('[role="dialog"]')].at(-1)) {
      // A question has just opened above the payment, and the rest of a scan still comes in below it.
      if (dialog.contains(event.target as Element) && isTyped(event)) event.preventDefault()
      return
    }
    const method = event.altKey && methodKeys[event.code]
    if (method) {
      event.preventDefault()
      setMethod(method)
      // In an amount Enter pays; elsewhere it would press a button, look for a coupon or begin a line.
      if (!document.activeElement?.matches('[data-figure]')) confirmRef.current?.focus()
    }
    if (!isTyped(event)) return
    // A held key is one press, and the Enter that opened the dialog was meant for its opener.
    if (event.repeat) return event.key === 'Enter' ? event.preventDefault() : undefined

    const isEnter = event.key === 'Enter'
    const { isFirst, isScan } = keyRunOf(event)
    if (isFirst) {
      before.current = form
      isTold.current = false
    }
    const field = event.target as Element
    // The key after the one that opened the dialog may still have been aimed at the search box.
    const isForWords =
      dialog.contains(field) &&
      field.matches('textarea, input:not([inputmode="decimal"], [inputmode="numeric"])')
    // A scanner that is as slow as fingers is found out by what it has written.
    const isWritten =
      isEnter && !isForWords && field instanceof HTMLInputElement && isScannedCode(field.value)
    if (isScan || isWritten) {
      if (isEnter || !isForWords) event.preventDefault()
      if (!isTold.current && !isForWords) takeBack(field)
    } else if (isEnter && !field.matches('input, textarea, select, button, a')) {
      formRef.current?.requestSubmit()
    }
  })

  function takeBack(field: Element): void {
    isTold.current = true
    // The code may have begun before the dialog opened: what it left in the search box would spoil the next one.
    if (isScannable(searchStore.getState().text)) searchStore.setState({ text: '', term: '' })
    flushSync(() => change(before.current))
    if (field instanceof HTMLInputElement && formRef.current?.contains(field)) field.select()
    toast.warning('لم يُضف الصنف الممسوح — أغلق الدفع أولاً ثم امسحه')
  }

  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKey(event)
    // Before any field: a scanner's Enter must not reach the button that has the focus.
    window.addEventListener('keydown', listener, true)
    return () => window.removeEventListener('keydown', listener, true)
  }, [])
}
