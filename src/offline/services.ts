import type { SignedDocument } from '#src/auth/posting-key.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import type { SyncEngine } from '#src/core/sync-status.ts'

export type AuditEntry = { action: string; entity: string; entityId: string; details: string }

export type PostedSale = { saleId: string; invoiceNumber: string; warnings: string[]; duplicate: boolean }

/** What the offline engine uses of the parts built above it. Start-up registers them, before any store is open. */
export type OfflineServices = {
  postSale(
    api: ApiClient,
    sale: Record<string, unknown>,
    items: Record<string, unknown>[],
    /** With it the sale goes out in its maker's name. */
    signed: SignedDocument | null,
  ): Promise<PostedSale>
  recordActivity(api: ApiClient, entry: AuditEntry): Promise<unknown>
  /** When what waited has gone out: finds out what became of the postings that were cut off, and tells whoever is there. */
  afterPosting(api: ApiClient): Promise<unknown>
  /** Has the sale signed for the tax authority. Never fails. */
  signSale(api: ApiClient, saleId: string): Promise<unknown>
  /** Lowers the stock on screen by what queued sales have taken; once an engine. */
  attachQueuedStock(engine: SyncEngine): void
  loadSalesPage(): Promise<unknown>
}

let registered: OfflineServices | undefined

export function registerOfflineServices(services: OfflineServices): void {
  registered = services
}

export function offlineServices(): OfflineServices {
  if (!registered) throw new Error('registerOfflineServices has not been called')
  return registered
}
