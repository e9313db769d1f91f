import { useMemo } from 'react'
import type { BusinessGroup } from '#src/access/business-types.ts'
import { useBusinessType } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { densityScale, type PosDensity } from '#src/core/device-prefs.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import { type PosFeatures, usePosFeatures } from '#src/domain/settings/pos-settings.ts'
import type { AddOptions } from '../layout/add-product.ts'
import type { CatalogEntry, VariantGroup } from './catalog-entries.ts'

/** What all entries are drawn by. One object, so that an entry is drawn again only when it changes itself. */
export type CatalogueLook = {
  money: MoneyFormatter
  features: PosFeatures
  business: BusinessGroup
  /** Sizes in px are multiplied by it. */
  scale: number
  /** Lists and tiles show pictures; cards always do. */
  pictures: boolean
}

export function useCatalogueLook(density: PosDensity, pictures: boolean): CatalogueLook {
  const money = useMoney()
  const features = usePosFeatures()
  const { group: business } = useBusinessType()
  return useMemo(
    () => ({ money, features, business, scale: densityScale(density), pictures }),
    [money, features, business, density, pictures],
  )
}

/** The till's one way into the cart. Answers why the product was not added, which it has then said, or null. */
export type AddProduct = (product: PosProduct, options?: AddOptions) => Promise<string | null>

export interface CatalogueActions {
  onPress: (product: PosProduct) => void
  /** Asks how many. */
  onOptions: (product: PosProduct) => void
  onOpenGroup: (group: VariantGroup) => void
}

/** Products and groups stay the same objects while nothing changes in them, and are then not drawn again. */
export type ProductProps = Pick<CatalogueActions, 'onPress' | 'onOptions'> & {
  product: PosProduct
  look: CatalogueLook
}
export type GroupProps = Pick<CatalogueActions, 'onOpenGroup'> & { group: VariantGroup; look: CatalogueLook }

export type EntriesProps = CatalogueActions & { entries: readonly CatalogEntry[]; look: CatalogueLook }
