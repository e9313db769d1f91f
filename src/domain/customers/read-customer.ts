import type { ApiClient } from '#src/core/api-client.ts'
import { getSyncEngine } from '#src/core/sync-status.ts'
import { isConnectivityError } from '#src/offline/failures.ts'
import { posCustomersApi } from './pos-customers.ts'
import { type Customer, customer as customerRow } from './records.ts'

/**
 * From the server, else as this device knows them; null for nobody. Somebody newer than the device's copy is `known` from the
 * document that names them.
 */
export async function readCustomer(
  api: ApiClient,
  id: string,
  known: Customer | null = null,
): Promise<Customer | null> {
  try {
    return await posCustomersApi.byId(api, id)
  } catch (error) {
    if (!isConnectivityError(error)) throw error
    const rows = (await getSyncEngine()?.snapshot.customers()) ?? []
    const kept = customerRow.safeParse(rows.find((row) => row.id === id)).data
    return kept ?? (known?.id === id ? known : null)
  }
}
