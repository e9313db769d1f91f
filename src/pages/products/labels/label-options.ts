/*
 * Holds the label options while a user works on them, turns them to and from the store's settings,
 * and prints labels with them. `labelOptions` reads the text settings and `labelSettings` writes
 * them back under the same keys, so the two must change together. `useLabels` starts from the
 * stored options and applies them to content, price and page.
 */
import { useState } from 'react'
import { useAppStore, useMoney } from '#src/core/app-store.ts'
import { useBusinessName } from '#src/core/brand/business-name.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import { usePosTaxRates } from '#src/domain/catalogue/use-catalogue.ts'
import { usePriceWithTax } from '#src/domain/catalogue/use-price-with-tax.ts'
import { printDocumentHtml } from '#src/ui/report-print.ts'
import { buildLabelHtml, buildLabelSheetHtml, type LabelSize, labelSizes } from './label-html.ts'

export interface LabelOptions {
  size: LabelSize
  showName: boolean
  showPrice: boolean
  showStore: boolean
  /** On A4 sheets to be cut; otherwise on a label printer. */
  onSheets: boolean
}

/** As the store printed its labels last. */
export function labelOptions(
  settings: Readonly<Record<string, string | undefined>>,
  usuallyOnSheets: boolean,
): LabelOptions {
  // An absent or unknown size ends as 'medium'. `Object.hasOwn` also turns away names that objects
  // merely inherit, such as 'toString'.
  const size = settings.barcode_label_size ?? ''
  // A missing setting takes the default: name and price are on unless '0', the store's name is off
  // unless '1', and sheets follow `usuallyOnSheets`.
  return {
    size: Object.hasOwn(labelSizes, size) ? (size as LabelSize) : 'medium',
    showName: settings.barcode_show_name !== '0',
    showPrice: settings.barcode_show_price !== '0',
    showStore: settings.barcode_show_store === '1',
    onSheets: usuallyOnSheets ? settings.barcode_sheet_mode !== '0' : settings.barcode_sheet_mode === '1',
  }
}

/**
 * Writes '0' for off instead of leaving the setting out, because a missing one would come back as
 * the default.
 */
const flag = (on: boolean) => (on ? '1' : '0')

/** As `storeSettings.setMany` takes them. */
export const labelSettings = (options: LabelOptions): Record<string, string> => ({
  barcode_label_size: options.size,
  barcode_show_name: flag(options.showName),
  barcode_show_price: flag(options.showPrice),
  barcode_show_store: flag(options.showStore),
  barcode_sheet_mode: flag(options.onSheets),
})

/** `12 ⃁`, `12.50 ⃁` */
export const labelPriceText = (price: number, money: MoneyFormatter): string =>
  Number.isInteger(price) ? `${price} ${money.symbol}` : money.format(price)

type Labelled = Pick<ProductRecord, 'name' | 'barcode' | 'sell_price' | 'tax_rate_id'>

export function useLabels(usuallyOnSheets: boolean) {
  const money = useMoney()
  const storeName = useBusinessName()
  // Settings are read once, when the state is created. A later change to them does not overwrite
  // what the user has picked meanwhile.
  const [options, setOptions] = useState(() => labelOptions(useAppStore.getState().settings, usuallyOnSheets))
  const { size, showName, showPrice, showStore, onSheets } = options

  const withTax = usePriceWithTax()
  const { data: taxRates } = usePosTaxRates()
  /** A shelf promises what the till will ask for. */
  const priceOf = ({ sell_price, tax_rate_id }: Labelled) => withTax(sell_price, tax_rate_id).price
  // Parts that are switched off are undefined, which both the preview and `buildLabelHtml` leave
  // out. A missing barcode becomes empty text, so callers have to check it before printing.
  const contentOf = (product: Labelled) => ({
    barcode: product.barcode ?? '',
    name: showName ? product.name : undefined,
    price: showPrice ? labelPriceText(priceOf(product), money) : undefined,
    store: showStore ? storeName : undefined,
  })

  return {
    options,
    /** Without the tax rates a label would promise the store's usual tax on bread that has none. */
    isReady: taxRates !== undefined,
    // Merges into the latest options, so two patches made before the next render both take effect.
    set: (patch: Partial<LabelOptions>) => setOptions((now) => ({ ...now, ...patch })),
    priceOf,
    contentOf,
    /** Each product's label so many times, one product after the other. */
    print(products: readonly Labelled[], copies: number, title: string): Promise<void> {
      // Builds a product's label once and repeats it: two products with 2 copies come out as A, A,
      // B, B. `copies` has to be a whole number and not negative, or `Array` throws.
      const labels = products.flatMap((product) =>
        Array<string>(copies).fill(buildLabelHtml(contentOf(product), size)),
      )
      return printDocumentHtml(buildLabelSheetHtml(labels, size, onSheets, title))
    },
  }
}

/**
 * Derived from the hook, so components that take `labels` follow what it returns.
 */
export type Labels = ReturnType<typeof useLabels>
