import { useAppStore } from '#src/core/app-store.ts'
import { useBrand } from '#src/core/brand/brand.ts'

/** The store's name as the frame shows it: short where only the brand's is known. */
export function useFrameName(): string {
  const own = useAppStore((state) => state.settings.business_name?.trim() || state.tenant?.name.trim())
  const { shortName } = useBrand()
  return own || shortName
}
