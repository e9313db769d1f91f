/*
 * Gathers the extra receipt lines of the enabled extensions one after another, so the result keeps
 * the order of registration. Each extension's function is loaded through a shared cache, called
 * with the sale and the store's currency, and its answer is brought into shape; an error on the
 * way costs only that extension's lines.
 */
import { useAppStore } from '#src/core/app-store.ts'
import { addonRuntime } from './addon-runtime.ts'
import type { ExtensionManifest } from './manifest.ts'
import type {
  ReceiptContribution,
  ReceiptFunction,
  ReceiptLinesContext,
  ReceiptSale,
} from './receipt-contribution.ts'
import { enabledManifests } from './registry.ts'

/**
 * Holds promises rather than functions, so that receipts collected at the same time share one
 * load.
 */
const receiptLoaderCache = new Map<string, Promise<ReceiptFunction>>()

/** The lines of all extensions that are on, in their order. One that fails is left out and logged. */
export async function collectReceiptContributions(
  model: Omit<ReceiptSale, 'meta'> & { meta?: ReceiptSale['meta'] | null },
): Promise<ReceiptContribution[]> {
  const state = useAppStore.getState()
  const sale = { ...model, meta: model.meta ?? {} }
  const context = { currency: state.currency, fmt: (amount: number) => state.money.number(amount) }
  const collected: ReceiptContribution[] = []
  for (const manifest of enabledManifests(state)) {
    collected.push(...(await contributionsOf(manifest, sale, context)))
  }
  return collected
}

async function contributionsOf(
  { key, receipt }: ExtensionManifest,
  sale: ReceiptSale,
  context: ReceiptLinesContext,
): Promise<ReceiptContribution[]> {
  if (!receipt) return []
  try {
    const loading = receiptLoaderCache.get(key) ?? receipt().then((module) => module.default)
    receiptLoaderCache.set(key, loading)
    const contribute = await loading
    // Called inside the `try`, so a function that throws, or answers with something that has no
    // `filter`, ends in the log too.
    return contribute(sale, context)
      .filter((entry) => Array.isArray(entry?.lines))
      .map(({ place, lines }) => ({ place, lines: lines.map(String) }))
  } catch (error) {
    // Forgotten, so that the next receipt loads it again.
    receiptLoaderCache.delete(key)
    addonRuntime.log(key, `تعذّرت مساهمة الإيصال: ${messageOf(error)}`)
    return []
  }
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))
