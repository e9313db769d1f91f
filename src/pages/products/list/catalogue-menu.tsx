/*
 * Offers the occasional tools of the catalogue in a menu and hands the chosen one to its caller,
 * except for the export, which it runs itself. Entries depend on the screen width, on whether a
 * tool is present in this build and on the user being a manager.
 */
import { useIsManager } from '#src/access/use-access.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useViewport } from '#src/core/use-viewport.ts'
import { useProductFeatures } from '#src/domain/catalogue/product-features.ts'
import { useProductFormOptions } from '#src/domain/catalogue/product-form-options.ts'
import { productsApi } from '#src/domain/catalogue/products.ts'
import { ActionsMenu } from '#src/ui/popover-menu.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  BulkRevalueDialog,
  ProductImportScreen,
  QuickBulkEntryDialog,
  ShelfLabelsDialog,
} from '../product-tools.ts'
import { exportProductsCsv } from './product-export.ts'

/**
 * The export has no value here because it never reaches the caller, which is also what makes the
 * cast in the menu's handler hold.
 */
export type CatalogueTool = 'labels' | 'insights' | 'revalue' | 'import' | 'bulk-entry'

/** What is done with the whole catalogue now and then. */
export function CatalogueMenu({ onSelect }: { onSelect: (tool: CatalogueTool) => void }) {
  const exportFile = useExportProducts()
  const isManager = useIsManager()
  // Wider headers have room for their buttons.
  const { phone } = useViewport()
  // A condition that fails leaves false or undefined in the list, and the typeof filter below
  // keeps just the entry objects.
  const offered = [
    phone && ProductImportScreen && { key: 'import', label: 'استيراد' },
    phone && QuickBulkEntryDialog && { key: 'bulk-entry', label: 'إدخال سريع' },
    { key: 'export', label: 'تصدير', disabled: exportFile.busy },
    ShelfLabelsDialog && { key: 'labels', label: 'ملصقات الرفّ' },
    { key: 'insights', label: 'تقارير الأصناف' },
    BulkRevalueDialog && isManager && { key: 'revalue', label: 'تحديث بسعر الصرف' },
  ]
  return (
    <ActionsMenu
      title="أدوات المنتجات"
      actions={offered.filter((action) => typeof action === 'object')}
      onSelect={(key) => (key === 'export' ? void exportFile.run() : onSelect(key as CatalogueTool))}
    />
  )
}

/**
 * Fetches the full product list when run, independent of the list's search and filters.
 */
function useExportProducts() {
  const api = useApi()
  const features = useProductFeatures()
  const { variantColors } = useProductFormOptions()
  return useAction({
    call: () => productsApi.all(api),
    onDone(products) {
      // Returns before a file is made, so an empty catalogue gives a message instead of a
      // download.
      if (products.length === 0) return toast.info('لا توجد منتجات للتصدير')
      exportProductsCsv(products, { ...features, variantColors })
      toast.success(`تم تنزيل ملف Excel (${products.length} منتج) — يمكنك تعديله وإعادة استيراده`)
    },
  })
}
