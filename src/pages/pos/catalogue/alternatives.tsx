/*
 * Finds substitutes for a product that ran out and offers them in a dialog. The search merges two
 * lookups into one list without duplicates; the dialog takes such a list as a prop and hands the
 * chosen product back through `onPick`.
 */
import type { ApiClient } from '#src/core/api-client.ts'
import { useMoney } from '#src/core/app-store.ts'
import { posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import type { PosFeatures } from '#src/domain/settings/pos-settings.ts'
import { Button } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { ChoiceButton, ChoiceList } from './choice-list.tsx'
import { displayPrice, isUnavailable, wholeStock } from './product-face.ts'

/** What can be sold in the product's place: what it names itself, then others with its active ingredient. */
export async function findAlternatives(
  api: ApiClient,
  product: PosProduct,
  features: Pick<PosFeatures, 'scientificName'>,
): Promise<PosProduct[]> {
  const ingredient = features.scientificName ? (product.scientific_name ?? '') : ''
  // Both lookups run side by side, and if either fails the whole search fails.
  const [named, same] = await Promise.all([
    posProductLookup.byIds(api, product.alternatives_json),
    posProductLookup.byScientificName(api, ingredient, product.id),
  ])
  // Only the products named by hand are filtered and sorted here, the fullest stock first.
  // `filter` makes a new array, so sorting leaves the lookup's own result as it was.
  const listed = named.filter((each) => each.is_active).sort((a, b) => b.stock_qty - a.stock_qty)
  // Keyed by id, so a product found both ways appears once. It keeps its place among the named
  // ones: A, B and then B, C give A, B, C.
  const found = new Map([...listed, ...same].map((each) => [each.id, each]))
  // A product may list itself, and what ran out is no substitute for itself.
  found.delete(product.id)
  return [...found.values()]
}

export interface AlternativesDialogProps {
  /** What ran out. */
  product: PosProduct
  alternatives: readonly PosProduct[]
  features: Pick<PosFeatures, 'wholesale'>
  onClose: () => void
  onPick: (product: PosProduct) => void
}

export function AlternativesDialog(props: AlternativesDialogProps) {
  const { product, alternatives, features, onClose, onPick } = props
  const money = useMoney()
  const ingredient = product.scientific_name?.trim()
  return (
    <Modal
      open
      size="sm"
      onClose={onClose}
      title={`نفد «${product.name}» — البدائل المتاحة`}
      footer={<Button onClick={onClose}>إغلاق</Button>}
    >
      {ingredient && <p className="mb-3 text-secondary text-sm">{`المادة الفعالة: ${ingredient}`}</p>}
      <ChoiceList>
        {alternatives.map((each) => {
          // One that is out as well stays in the list but cannot be chosen.
          const out = isUnavailable(each)
          return (
            <ChoiceButton
              key={each.id}
              disabled={out}
              note={out ? 'نفد أيضاً' : !each.is_service && `متوفر: ${wholeStock(each.stock_qty)}`}
              value={money.format(displayPrice(each, features))}
              onClick={() => {
                // Closes before picking, so that a dialog opened by `onPick` is not shut by this
                // call.
                onClose()
                onPick(each)
              }}
            >
              <Name className="whitespace-normal">{each.name}</Name>
            </ChoiceButton>
          )
        })}
      </ChoiceList>
    </Modal>
  )
}
