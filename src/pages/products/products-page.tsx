import { Suspense } from 'react'
import { Navigate, Route, Routes } from 'react-router'
import { LoadingBlock } from '#src/ui/states.tsx'
import { ProductEditor } from './editor/product-editor.tsx'
import { ProductInsightsScreen } from './insights/product-insights-screen.tsx'
import { ProductListScreen } from './list/product-list-screen.tsx'
import { ProductImportScreen } from './product-tools.ts'

/** The catalogue: its list, the editor of one product, the import from a file and the reports. */
export default function ProductsPage() {
  return (
    <Suspense fallback={<LoadingBlock />}>
      <Routes>
        <Route index element={<ProductListScreen />} />
        <Route path="add" element={<ProductEditor />} />
        <Route path="edit/:id" element={<ProductEditor />} />
        {ProductImportScreen && <Route path="import" element={<ProductImportScreen />} />}
        <Route path="insights" element={<ProductInsightsScreen />} />
        <Route path="*" element={<Navigate to="/products" replace />} />
      </Routes>
    </Suspense>
  )
}
