/*
 * Finds screens and dialogs among the files that match a glob at build time and hands them out as
 * lazily loaded components. The glob gives a map from path to loader, `tool` takes one loader from
 * it, and an export without one is undefined, so callers test it before rendering.
 */
import { type ComponentType, lazy } from 'react'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'

type Tools = {
  ProductImportScreen: ComponentType
  BarcodeLabelDialog: ComponentType<{ product: ProductRecord; onClose: () => void }>
  ShelfLabelsDialog: ComponentType<{ onClose: () => void }>
  QuickBulkEntryDialog: ComponentType<{ onClose: () => void }>
  BulkRevalueDialog: ComponentType<{ onClose: () => void }>
}

const files = import.meta.glob<Tools>('./{import,labels,bulk}/*-{screen,dialog}.tsx')

/** Fetched when it is first opened. What the application does not have yet is undefined, and nothing offers it. */
function tool<Name extends keyof Tools>(name: Name, file: string) {
  // The path must equal a key of the glob exactly; a misspelt one gives undefined, the same as a
  // file that does not exist.
  const load = files[file]
  // `lazy` expects a module with a default export, so the named one is wrapped as such.
  return load && lazy(async () => ({ default: (await load())[name] as Tools[Name] }))
}

export const ProductImportScreen = tool('ProductImportScreen', './import/product-import-screen.tsx')
export const BarcodeLabelDialog = tool('BarcodeLabelDialog', './labels/barcode-label-dialog.tsx')
export const ShelfLabelsDialog = tool('ShelfLabelsDialog', './labels/shelf-labels-dialog.tsx')
export const QuickBulkEntryDialog = tool('QuickBulkEntryDialog', './bulk/quick-bulk-entry-dialog.tsx')
export const BulkRevalueDialog = tool('BulkRevalueDialog', './bulk/bulk-revalue-dialog.tsx')
