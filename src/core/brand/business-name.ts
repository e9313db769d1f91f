import { useAppStore } from '../app-store.ts'
import { currentBrand, useBrand } from './brand.ts'

type Settings = Readonly<Record<string, string | undefined>>

/** The name on receipts and headings: the store's own setting, else its registered name, else the brand's. */
export function getBusinessName(settings: Settings = useAppStore.getState().settings): string {
  return settings.business_name?.trim() || useAppStore.getState().tenant?.name.trim() || currentBrand().name
}

export function useBusinessName(): string {
  const setting = useAppStore((state) => state.settings.business_name)
  const tenantName = useAppStore((state) => state.tenant?.name)
  const brand = useBrand()
  return setting?.trim() || tenantName?.trim() || brand.name
}
