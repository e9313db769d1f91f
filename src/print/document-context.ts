/*
 * Gathers the printing store's name, logo, tax number, currency and receipt language into the one
 * object that document builders take, so that they need no hooks.
 */
import { useAppStore, useMoney } from '#src/core/app-store.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { usePrintedStore } from '#src/ui/printed-store.ts'
import type { DocumentPrintContext } from './statement-document.ts'

/** What vouchers and statements say of the store that prints them. */
export function useDocumentContext(): DocumentPrintContext {
  const { name, logo, taxNumber } = usePrintedStore()
  const money = useMoney()
  const lang = useAppStore(({ settings }) => storeSetting('receipt_lang', settings))
  return {
    businessName: name,
    logo,
    taxNumber: taxNumber ?? '',
    currency: money.currency,
    // Wrapped, so that `format` keeps `money` as its `this` when `fmt` is handed on alone.
    fmt: (amount) => money.format(amount),
    lang,
  }
}
