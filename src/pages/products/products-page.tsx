import { Suspense } from 'react'
import { Navigate, Route, Routes } from 'react-router'
import { allDatesRange } from '#src/core/date-presets.ts'
import { useListState } from '#src/ui/list-body.tsx'
import { LoadingBlock } from '#src/ui/states.tsx'
import { ProductEditor } from './editor/product-editor.tsx'
import { ProductInsightsScreen } from './insights/product-insights-screen.tsx'
import { type ProductListFilters, ProductListScreen } from './list/product-list-screen.tsx'
import { ProductImportScreen } from './product-tools.ts'

/** The catalogue: its list, the editor of one product, the import from a file and the reports. */
export default function ProductsPage() {
  // Kept while a product is edited: whoever mends one after the other comes back to the same place.
  const list = useListState<ProductListFilters>({ stock: 'all', date: allDatesRange })
  return (
    <Suspense fallback={<LoadingBlock />}>
      <Routes>
        <Route index element={<ProductListScreen list={list} />} />
        <Route path="add" element={<ProductEditor />} />
        <Route path="edit/:id" element={<ProductEditor />} />
        {ProductImportScreen && <Route path="import" element={<ProductImportScreen />} />}
        <Route path="insights" element={<ProductInsightsScreen />} />
        <Route path="*" element={<Navigate to="/products" replace />} />
      </Routes>
    </Suspense>
  )
}
