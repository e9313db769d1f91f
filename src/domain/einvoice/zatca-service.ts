import type { ApiClient } from '#src/core/api-client.ts'

export const zatcaService = {
  /** For a document that was just posted. Never fails and never keeps a receipt waiting: the server signs it anyway. */
  signSafe: async (
    _api: ApiClient,
    _kind: 'sale' | 'refund',
    _id: string,
  ): Promise<{ qr: string | null } | null> => null,
}
