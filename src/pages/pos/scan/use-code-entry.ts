/*
 * Builds the page's code entry and connects it to the API, the settings, the tax rates and the
 * later server check. Settings change between renders while the entry should not, so its callbacks
 * read them through a ref at the moment of a scan. A code then goes through resolveScannedCode,
 * and goods sold from the device's copy go on to the server check.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useMemo, useRef } from 'react'
import { useSetting } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { heldProductLookup, posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import { resolveTaxRate } from '#src/domain/catalogue/tax.ts'
import { usePosTaxRates } from '#src/domain/catalogue/use-catalogue.ts'
import {
  isWeightBarcode,
  parseWeightBarcodeFormat,
  weightBarcodeFormatKey,
} from '#src/domain/catalogue/weight-barcode.ts'
import { usePosFeatures, usePosTaxSettings } from '#src/domain/settings/pos-settings.ts'
import { dishQuestions } from '../catalogue/dish-questions.ts'
import { type CodeEntry, createCodeEntry } from './code-entry.ts'
import { resolveScannedCode, type ScanTill } from './resolve-scanned-code.ts'
import { createServerCheck } from './server-check.ts'

type CodeEntryOptions = Pick<ScanTill, 'addProduct' | 'addQuietly' | 'canDefine'> & {
  focusSearch: () => void
}

/** The way of a code into the cart. It stays the same as long as the page, so that no scan meets two of them. */
export function useCodeEntry({ focusSearch, ...options }: CodeEntryOptions): CodeEntry {
  const api = useApi()
  const queries = useQueryClient()
  const features = usePosFeatures()
  const setting = useSetting(weightBarcodeFormatKey)
  const weightFormat = useMemo(() => parseWeightBarcodeFormat(setting), [setting])
  const rates = usePosTaxRates()
  const { taxRate } = usePosTaxSettings()
  const rules = {
    ...options,
    features,
    weightFormat,
    // Waits for the rates if they haven't loaded, joining a request that is already running. A
    // price of 60 with 15 percent tax gives 69.
    async priceWithTax({ sell_price, tax_rate_id }: PosProduct) {
      // The weight stays in the cart: one that follows from a guessed tax would never be put right.
      const { data = [] } = rates.data ? rates : await rates.refetch({ cancelRefetch: false })
      return sell_price * (1 + resolveTaxRate(data, tax_rate_id, taxRate) / 100)
    },
  }
  const latest = useRef(rules)
  // Without a dependency list this runs after every render, so the ref holds the rules of the
  // latest one.
  useEffect(() => {
    latest.current = rules
  })

  // The focusSearch passed in must keep its identity between renders; a new function would stop
  // this entry and build another.
  const entry = useMemo(() => {
    const checkLater = createServerCheck({
      api,
      isWholesale: () => latest.current.features.wholesale,
      renewCopy: () => void queries.invalidateQueries({ queryKey: queryKeys.list('till-products') }),
    })
    return createCodeEntry({
      resolve: (code) => resolveScannedCode(code, { ...latest.current, api, checkLater }),
      async isKnown(code) {
        const { features, weightFormat } = latest.current
        // The device's copy answers first, and the server is asked only when it has nothing.
        const found =
          (await heldProductLookup.byBarcode(api, code)) ?? (await posProductLookup.byBarcode(api, code))
        if (found) return true
        if (features.unitConversion && (await posProductLookup.byUnitBarcode(api, code))) return true
        // A scale's label is known by its format alone; whether its product exists comes out when
        // the code is resolved.
        return features.weightBarcode && isWeightBarcode(code, weightFormat)
      },
      focusInput() {
        // What is scanned while a dish is asked about leaves the cursor there.
        if (dishQuestions.getState().waiting.length === 0) focusSearch()
      },
    })
  }, [api, queries, focusSearch])
  // Stops the old entry on unmount or when another replaces it. React calls stop without its
  // object, so it can't rely on this.
  useEffect(() => entry.stop, [entry])
  return entry
}
