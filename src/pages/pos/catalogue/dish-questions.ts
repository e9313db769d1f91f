import { createStore } from 'zustand'
import type { ApiClient } from '#src/core/api-client.ts'
import { newId } from '#src/core/new-id.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import type { ModifierChoice, ModifierGroup } from '#src/domain/catalogue/modifiers.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import type { PosFeatures } from '#src/domain/settings/pos-settings.ts'
import type { AddOptions } from '../layout/add-product.ts'
import { addDishWithModifiers } from './add-dish.ts'
import { displayPrice } from './product-face.ts'

/** How a dish is wanted. */
export type DishQuestion = {
  id: string
  name: string
  groups: readonly ModifierGroup[]
  /** Of the dish without options. */
  basePrice: number
  /** The dish is in the cart already. */
  line?: CartLine
  /** Puts the answer into the cart, or says why not. */
  take: (choices: readonly ModifierChoice[], note: string) => Promise<string | null>
  /** As `AddProduct` answers. */
  end: (refusal: string | null) => void
}

/** Asked one after the other: a scanner is quicker than any answer. */
export const dishQuestions = createStore<{ waiting: readonly DishQuestion[] }>()(() => ({ waiting: [] }))

/** The cashier has thought better of it: nothing was added, and there is nothing to say. */
export const takenBack = ''

/** Answers like `AddProduct`, once the question has its answer. */
export const askDish = (question: Omit<DishQuestion, 'id' | 'end'>): Promise<string | null> =>
  new Promise((resolve) => {
    const id = newId()
    const end = (refusal: string | null) => {
      dishQuestions.setState(({ waiting }) => ({ waiting: waiting.filter((each) => each.id !== id) }))
      resolve(refusal)
    }
    dishQuestions.setState(({ waiting }) => ({ waiting: [...waiting, { ...question, id, end }] }))
  })

/** For a dish that is not in the cart yet. */
export const askAndAdd = (
  { api, features }: { api: ApiClient; features: Pick<PosFeatures, 'wholesale'> },
  dish: PosProduct,
  groups: readonly ModifierGroup[],
  options: AddOptions = {},
): Promise<string | null> =>
  askDish({
    name: dish.name,
    groups,
    basePrice: options.priceOverride ?? displayPrice(dish, features),
    take: (choices, note) => addDishWithModifiers(api, dish, choices, note, features, options),
  })

export function forgetQuestions(): void {
  for (const { end } of dishQuestions.getState().waiting) end(takenBack)
}
