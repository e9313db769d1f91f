/*
 * Pure rules for choosing options within a group's limits. The choices of all groups share one
 * list, so counting goes through `chosenOf`, and changes give back a new list.
 */
import type { ModifierChoice, ModifierGroup, ModifierOption } from '#src/domain/catalogue/modifiers.ts'

type Choices = readonly ModifierChoice[]

export const isSingleChoice = (group: ModifierGroup): boolean => group.max_select <= 1

export const chosenOf = (choices: Choices, group: ModifierGroup): Choices =>
  choices.filter((choice) => choice.group_id === group.id)

/** A press on an option: it comes, goes, or takes the place of the group's only one. A full group takes no more. */
export function toggleChoice(choices: Choices, group: ModifierGroup, option: ModifierOption): Choices {
  // Comes before the limit is looked at, so that a full group can still give an option back. It
  // compares option ids alone, whatever group they belong to.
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
  // With `max_select` 2 and two chosen, a third press returns the very same list.
  return chosenOf(choices, group).length >= group.max_select ? choices : [...choices, chosen]
}

/**
 * A `min_select` of 0 is never missing anything.
 */
export const isMissing = (choices: Choices, group: ModifierGroup): boolean =>
  chosenOf(choices, group).length < group.min_select
