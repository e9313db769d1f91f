/*
 * Routes the sales section: offline-queue leads to the queue page, and any other path falls
 * through to the sales list.
 */
import { Route, Routes } from 'react-router'
import { OfflineQueuePage } from './offline-queue.tsx'
import { SalesListPage } from './sales-list.tsx'

export default function SalesPageRoutes() {
  return (
    <Routes>
      <Route path="offline-queue" element={<OfflineQueuePage />} />
      <Route path="*" element={<SalesListPage />} />
    </Routes>
  )
}
