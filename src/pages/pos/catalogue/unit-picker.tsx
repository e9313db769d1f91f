import { useMoney } from '#src/core/app-store.ts'
import type { PosProduct, UnitPack } from '#src/domain/catalogue/records.ts'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { ChoiceButton, ChoiceList } from './choice-list.tsx'
import { displayPrice } from './product-face.ts'

export interface UnitPickerDialogProps {
  product: PosProduct
  wholesale: boolean
  onClose: () => void
  /** Without a unit it is the base unit. */
  onPick: (product: PosProduct, unit: UnitPack | null) => void
}

/** Sells a product by the piece or by one of its packs. */
export function UnitPickerDialog({ product, wholesale, onClose, onPick }: UnitPickerDialogProps) {
  const money = useMoney()
  const basePrice = displayPrice(product, { wholesale })
  // A pack of nothing can't be sold.
  const packs = product.units_json.filter((unit) => unit.factor > 0)
  const pick = (unit: UnitPack | null) => () => {
    onClose()
    onPick(product, unit)
  }
  return (
    <Modal open size="sm" onClose={onClose} title={<Name>{product.name}</Name>}>
      <ChoiceList>
        <ChoiceButton value={money.format(basePrice)} onClick={pick(null)}>
          {product.unit}
        </ChoiceButton>
        {packs.map((unit, index) => (
          <ChoiceButton
            // biome-ignore lint/suspicious/noArrayIndexKey: two packs may have one name, and the list doesn't change
            key={index}
            note={
              unit.factor !== 1 && (
                <>
                  <span className="num">× {unit.factor}</span> <span>{product.unit}</span>
                </>
              )
            }
            value={money.format(unit.price ?? basePrice * unit.factor)}
            onClick={pick(unit)}
          >
            {unit.name}
          </ChoiceButton>
        ))}
      </ChoiceList>
    </Modal>
  )
}
