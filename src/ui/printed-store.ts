import { type AppState, useAppStore } from '#src/core/app-store.ts'
import { useBusinessName } from '#src/core/brand/business-name.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'

/** Whose paper it is. */
export interface PrintedStore {
  name: string
  /** An address of a picture, also a `data:` one. */
  logo?: string | null
  taxNumber?: string
}

/** Name, logo and tax number for the head of a printed document. */
export function usePrintedStore(): PrintedStore {
  const name = useBusinessName()
  const logo = useAppStore(storeLogo)
  const taxNumber = useAppStore((state) => storeSetting('tax_number', state.settings))
  return { name, logo, taxNumber }
}

/** A setting that is no address, as a bare file name, counts as none. */
export function storeLogo({ settings, tenant }: Pick<AppState, 'settings' | 'tenant'>): string | null {
  const own = settings.store_logo ?? ''
  return /^(?:data:|\/media\/|https?:\/\/)/.test(own) ? own : tenant?.logoUrl || null
}
