/*
 * Lets the cashier choose one variant of a group, in a section for each colour with the sizes in
 * the store's own order. Each button shows size, price and state, taken from the same rules as the
 * catalogue. A choice goes out through `onPick`, and nothing here changes the cart or closes the
 * dialog after it.
 */
import type { BusinessGroup } from '#src/access/business-types.ts'
import { useMoney } from '#src/core/app-store.ts'
import { isTesterProduct } from '#src/domain/catalogue/bundles.ts'
import { ColorSwatch } from '#src/domain/catalogue/color-swatch.tsx'
import { useProductFormOptions } from '#src/domain/catalogue/product-form-options.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import type { PosFeatures } from '#src/domain/settings/pos-settings.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import type { VariantGroup } from './catalog-entries.ts'
import { ChoiceList } from './choice-list.tsx'
import {
  displayPrice,
  isMadeNow,
  isUnavailable,
  pressEffect,
  serviceText,
  wholeStock,
} from './product-face.ts'

export interface VariantPickerDialogProps {
  group: Pick<VariantGroup, 'name' | 'variants'>
  /**
   * Decides the price that is shown and whether a variant can be pressed. One that is out stays
   * enabled when `pressEffect` finds that alternatives can be offered for it.
   */
  features: PosFeatures
  business: BusinessGroup
  onClose: () => void
  /** The dialog stays open for the next one. */
  onPick: (variant: PosProduct) => void
}

/** Sizes by colour. */
export function VariantPickerDialog({
  group,
  features,
  business,
  onClose,
  onPick,
}: VariantPickerDialogProps) {
  const money = useMoney()
  const oneSize = features.variantColors ? 'قياس واحد' : 'حجم واحد'
  const { variantSizePresets: sizes } = useProductFormOptions()
  // An empty colour and a missing one both become null and share a section without a heading.
  // Sections stand in the order in which their colours first occur: red, blue, red gives red and
  // then blue.
  const sections = Map.groupBy(group.variants, (variant) => variant.color || null)
  return (
    <Modal open onClose={onClose} title={<Name>{group.name}</Name>}>
      <ChoiceList className="gap-4">
        {[...sections].map(([color, variants]) => (
          <section key={color}>
            {color && (
              <h3 className="mb-1.5 flex items-center gap-2 font-bold text-sm">
                <ColorSwatch color={color} />
                <Name written>{color}</Name>
              </h3>
            )}
            <div className="grid grid-cols-[repeat(auto-fill,minmax(5rem,1fr))] gap-2">
              {variants.toSorted(bySize(sizes)).map((variant) => (
                <button
                  key={variant.id}
                  type="button"
                  disabled={pressEffect(variant, features) === null}
                  onClick={() => onPick(variant)}
                  className="flex min-h-16 min-w-0 flex-col items-center justify-center rounded-lg border border-border px-1.5 py-1 enabled:hover:border-accent-ink enabled:active:bg-accent-light disabled:bg-surface-variant disabled:text-hint"
                >
                  {variant.size ? (
                    <Name className="font-bold text-lg">{variant.size}</Name>
                  ) : (
                    <span className="font-bold text-sm">{oneSize}</span>
                  )}
                  <span className="num text-xs">{money.format(displayPrice(variant, features))}</span>
                  <span
                    className={classNames(
                      'text-2xs',
                      isUnavailable(variant) ? 'font-bold text-danger' : 'text-secondary',
                    )}
                  >
                    {statusText(variant, business)}
                  </span>
                </button>
              ))}
            </div>
          </section>
        ))}
      </ChoiceList>
    </Modal>
  )
}

/** As the store lists its sizes, the smallest first: by name, L would come before M and S. */
function bySize(sizes: readonly string[]) {
  // A size that the store doesn't list gets the place after the last one. With S, M, L listed, M
  // is at 1 and both XXL and a missing size are at 3.
  const place = ({ size }: PosProduct) =>
    sizes.includes(size ?? '') ? sizes.indexOf(size ?? '') : sizes.length
  // Sizes at the same place are compared by name, with numbers read as numbers: 9 comes before 10,
  // where plain text would put 10 first.
  return (one: PosProduct, other: PosProduct) =>
    place(one) - place(other) ||
    (one.size ?? '').localeCompare(other.size ?? '', undefined, { numeric: true })
}

/**
 * The order matters: a tester is unavailable as well and would otherwise read as out, and a dish
 * made from its recipe would read as having 0 in stock.
 */
function statusText(variant: PosProduct, business: BusinessGroup): string {
  if (isTesterProduct(variant)) return 'تستر'
  if (isMadeNow(variant)) return serviceText(business)
  // What is left here has stock or is out. Less than one is kept as it is: 0.4 gives "متوفر: 0.4".
  return isUnavailable(variant) ? 'نفد' : `متوفر: ${wholeStock(variant.stock_qty)}`
}
