import { useLayoutEffect, useRef, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { newId } from '#src/core/new-id.ts'
import { useApi } from '#src/core/runtime.tsx'
import { serial } from '#src/core/single-flight.ts'
import { drawBarcodes } from '#src/domain/catalogue/auto-barcode.ts'
import { type ProductFeatures, useProductFeatures } from '#src/domain/catalogue/product-features.ts'
import { type ProductFormOptions, useProductFormOptions } from '#src/domain/catalogue/product-form-options.ts'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import type { ExtensionValuesPatch } from '#src/extensions/slots.ts'
import { type Form, useForm } from '#src/ui/use-form.ts'
import { applyExtensionValues } from './extension-values.ts'
import {
  emptyProductForm,
  type FormRules,
  type ProductForm,
  productFormErrors,
  productToForm,
} from './product-form.ts'
import { distributeVariantQty, type VariantCombination, variantCombinations } from './variants.ts'

/** What the sections of the editor share. */
export type ProductEditorState = {
  /** The product being edited, as it was loaded; null for a new one. */
  product: ProductRecord | null
  form: Form<ProductForm>
  features: ProductFeatures
  options: ProductFormOptions
  rules: FormRules & { loaded?: ProductForm }
  /** Sold without stock. */
  isService: boolean
  /** A new product may become several, one for each colour and size. */
  hasVariants: boolean
  combinations: VariantCombination[]
  /** Takes what an extension or an attribute's field writes. */
  apply: (values: ExtensionValuesPatch) => void
  /** Changes the total or the choice of colours and sizes, with all that follows from it. */
  setVariants: (patch: Partial<ProductForm>) => void
  /** Shares the total out again, over what was typed by hand. */
  distribute: () => void
  /** Gives codes to the combinations that have none, or to all; answers the form with them. */
  fillVariantBarcodes: (all?: boolean) => Promise<ProductForm>
  /** The identifier of a product to be made, by its combination: it stays the same until that has succeeded. */
  idOf: (combination: string) => string
  /** Begins the next new product in the same category and unit. */
  startAnew: () => void
}

export function useProductEditor(product: ProductRecord | null): ProductEditorState {
  const api = useApi()
  const money = useMoney()
  const features = useProductFeatures()
  const options = useProductFormOptions()
  const [loaded] = useState(() => (product ? productToForm(product) : undefined))
  const form = useForm<ProductForm>(loaded ?? emptyProductForm(options.units[0]), (typed) =>
    productFormErrors({ ...typed, isService: options.serviceItems && typed.isService }, loaded),
  )
  const { values } = form

  // Codes come from the server, and people go on typing meanwhile.
  const latest = useRef(values)
  useLayoutEffect(() => {
    latest.current = values
  })
  const change = (patch: Partial<ProductForm>) => {
    latest.current = { ...latest.current, ...patch }
    form.set(patch)
  }

  const withColors = options.variantColors
  const isService = options.serviceItems && values.isService
  const hasVariants = product === null && features.variants
  const [ids] = useState(() => new Map<string, string>())

  const [oneByOne] = useState(() => serial((fill: () => Promise<ProductForm>) => fill()))
  const fillVariantBarcodes = (all = false) => oneByOne(() => drawMissingBarcodes(all))
  async function drawMissingBarcodes(all: boolean): Promise<ProductForm> {
    const needsCode = ({ key }: VariantCombination) => all || !latest.current.variantBarcode[key]?.trim()
    const wanted = variantCombinations(latest.current, withColors).filter(needsCode)
    if (wanted.length === 0) return latest.current
    const codes = await drawBarcodes(api, wanted.length, Object.values(latest.current.variantBarcode))
    const given = wanted.map(({ key }, index) => [key, codes[index] ?? ''] as const)
    const stillNeeded = given.filter(([key]) => all || !latest.current.variantBarcode[key]?.trim())
    change({ variantBarcode: { ...latest.current.variantBarcode, ...Object.fromEntries(stillNeeded) } })
    return latest.current
  }

  return {
    product,
    form,
    features,
    options,
    rules: { serviceItems: options.serviceItems, round: (amount) => money.round(amount), loaded },
    isService,
    hasVariants,
    combinations: variantCombinations(values, withColors),
    apply: (written) => change(applyExtensionValues(latest.current, written)),
    setVariants(patch) {
      const next = { ...values, ...patch }
      const shares = hasVariants && !next.qtyManuallyEdited && !(options.serviceItems && next.isService)
      change(shares ? { ...patch, variantQty: distributeVariantQty(next, withColors) } : patch)
      // Without a connection the codes are given when the products are saved.
      if ('colors' in patch || 'sizes' in patch) fillVariantBarcodes().catch(() => undefined)
    },
    distribute: () =>
      change({ qtyManuallyEdited: false, variantQty: distributeVariantQty(values, withColors) }),
    fillVariantBarcodes,
    idOf(combination) {
      const id = ids.get(combination) ?? newId()
      ids.set(combination, id)
      return id
    },
    startAnew() {
      ids.clear()
      form.restart({ ...emptyProductForm(values.unit), categoryId: values.categoryId })
    },
  }
}
