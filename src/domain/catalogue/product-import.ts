import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { numberOrZero } from '#src/core/record-fields.ts'
import { rpcObject } from '#src/core/rpc.ts'
import type { ImportedRow, ImportRefusal, ImportStockMode } from './imported-product.ts'

const importBatch = rpcObject(
  'import_products',
  z.object({
    created: numberOrZero,
    updated: numberOrZero,
    failed: z.array(z.object({ id: z.string(), reason: z.string() })),
  }),
)

export type ImportProgress = {
  /** Rows of the file that the server has dealt with. */
  done: number
  created: number
  updated: number
  failed: ImportRefusal[]
}

/** Rows that travel together: a second or less on the server. */
const batchSize = 500

/**
 * Writes the rows of a file batch by batch. When the line breaks it fails, and the same run goes on at the first
 * unwritten row when it is started again with the progress that was reported last:
 *
 *     let progress = importStart()
 *     await importProducts(api, { runId, rows, stockMode }, progress, (next) => { progress = next })
 */
export async function importProducts(
  api: ApiClient,
  run: { runId: string; rows: readonly ImportedRow[]; stockMode: ImportStockMode },
  from: ImportProgress,
  report: (progress: ImportProgress) => void,
): Promise<ImportProgress> {
  let progress = from
  while (progress.done < run.rows.length) {
    const rows = run.rows.slice(progress.done, progress.done + batchSize)
    const args = { p_rows: rows, p_stock_mode: run.stockMode }
    // The key names these rows of this run: a batch whose answer was lost is not written again.
    const reply = await importBatch(api, args, { idempotencyKey: `${run.runId}:${progress.done}` })
    progress = {
      done: progress.done + rows.length,
      created: progress.created + reply.created,
      updated: progress.updated + reply.updated,
      failed: [...progress.failed, ...reply.failed],
    }
    report(progress)
  }
  return progress
}

export const importStart = (): ImportProgress => ({ done: 0, created: 0, updated: 0, failed: [] })
