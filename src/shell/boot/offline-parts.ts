/*
 * Connects the offline engine to the domain and page code in one call: services it can use, a
 * listener for posted operations and a loader for back-office reads. The call is made while
 * open-store.ts loads, so it comes before that module starts the sync.
 */
import { useAppStore } from '#src/core/app-store.ts'
import { activityRecorder } from '#src/domain/activity/activity-recorder.ts'
import { attachQueuedStockOverlay } from '#src/domain/catalogue/queued-stock.ts'
import { zatcaService } from '#src/domain/einvoice/zatca-service.ts'
import { tellInterrupted } from '#src/domain/interrupted/interrupted.ts'
import { salePostingApi } from '#src/domain/sales/sale-posting.ts'
import { countMoved } from '#src/domain/shifts/device-shifts.ts'
import { movedByDocument } from '#src/domain/shifts/queued-figures.ts'
import { renewShiftFigures } from '#src/domain/shifts/shift-figures.ts'
import { onPosted } from '#src/offline/outbox.ts'
import { registerBackOfficeReads } from '#src/offline/prefetch.ts'
import { registerOfflineServices } from '#src/offline/services.ts'
import { loadPage } from '../routes/route-table.ts'

/** Gives the offline engine what it uses of the parts above it. */
export function registerOfflineParts(): void {
  registerOfflineServices({
    postSale: salePostingApi.postSale,
    async afterPosting(api) {
      // Not awaited, so the next step needn't wait for the figures. The shift is the one open now,
      // or undefined.
      void renewShiftFigures(api, useAppStore.getState().shift?.id)
      await tellInterrupted(api)
    },
    recordActivity: activityRecorder.record,
    signSale: (api, saleId) => zatcaService.signSafe(api, 'sale', saleId),
    attachQueuedStock: attachQueuedStockOverlay,
    loadSalesPage: () => loadPage('/sales'),
  })
  // Until the server's next figures hold it.
  onPosted(async (op) => {
    // Opening or closing a shift is not counted, even when the operation carries a shift id.
    const isDocument = op.kind !== 'shift_open' && op.kind !== 'shift_close'
    if (op.shiftId && isDocument) await countMoved(op.shiftId, movedByDocument(op))
  })
  // Imported inside the function, so that code loads only when the reads are asked for.
  registerBackOfficeReads(async () => (await import('./back-office-reads.ts')).backOfficeReads)
}
