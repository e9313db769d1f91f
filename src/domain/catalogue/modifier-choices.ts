import type { LinePatch } from '#src/domain/cart/cart-store.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import {
  type DishModifierMap,
  type ModifierChoice,
  type ModifierGroup,
  type ModifierOption,
  priceWithModifiers,
  readModifierChoices,
} from '#src/domain/catalogue/modifiers.ts'

type Choices = readonly ModifierChoice[]
type PricedDish = Pick<CartLine, 'meta' | 'unitPrice'>

export const isSingleChoice = (group: ModifierGroup): boolean => group.max_select <= 1

export const chosenOf = (choices: Choices, group: ModifierGroup): Choices =>
  choices.filter((choice) => choice.group_id === group.id)

/** A press on an option: it comes, goes, or takes the place of the group's only one. A full group takes no more. */
export function toggleChoice(choices: Choices, group: ModifierGroup, option: ModifierOption): Choices {
  if (choices.some((choice) => choice.option_id === option.id)) {
    return choices.filter((choice) => choice.option_id !== option.id)
  }
  const chosen: ModifierChoice = {
    group_id: group.id,
    group_name: group.name,
    option_id: option.id,
    name: option.name,
    price_delta: option.price_delta,
    component_product_id: option.component_product_id,
    component_qty: option.component_qty,
  }
  if (isSingleChoice(group)) return [...choices.filter((choice) => choice.group_id !== group.id), chosen]
  return chosenOf(choices, group).length >= group.max_select ? choices : [...choices, chosen]
}

export const isMissing = (choices: Choices, group: ModifierGroup): boolean =>
  chosenOf(choices, group).length < group.min_select

/** What the dish can't be made without, and nobody has chosen for this line. */
export function missingGroup(
  { productId, meta }: Pick<CartLine, 'productId' | 'meta'>,
  dishes: DishModifierMap,
): ModifierGroup | undefined {
  const groups = dishes.get(productId)
  if (!groups) return undefined
  const choices = readModifierChoices(meta)
  return groups.find((group) => isMissing(choices, group))
}

export const priceWithoutOptions = ({ meta, unitPrice }: PricedDish): number =>
  typeof meta.modifiers_base === 'number' && meta.modifiers_base >= 0 ? meta.modifiers_base : unitPrice

/** Makes these the line's choices, in place of those that it has. */
export function withChoices(line: PricedDish, choices: Choices): LinePatch {
  const base = priceWithoutOptions(line)
  const unitPrice = priceWithModifiers(base, choices)
  const isPlain = choices.length === 0
  return {
    // A price that is given counts as typed: price lists then leave the line alone.
    ...(unitPrice !== line.unitPrice && { unitPrice }),
    meta: { modifiers: isPlain ? null : choices, modifiers_base: isPlain ? null : base },
  }
}
