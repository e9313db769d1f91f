import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { numberOrZero } from '#src/core/record-fields.ts'
import { rpcObject } from '#src/core/rpc.ts'
import type { ImportedRow, ImportRefusal, ImportStockMode } from './imported-product.ts'

const written = z.object({
  created: numberOrZero,
  updated: numberOrZero,
  failed: z.array(z.object({ id: z.string(), reason: z.string() })),
})
type Written = z.output<typeof written>

const importBatch = rpcObject('import_products', written)

export type ImportProgress = {
  /** Rows of the file that the server has dealt with. */
  done: number
  created: number
  updated: number
  failed: ImportRefusal[]
}

export type ImportRun = { runId: string; rows: readonly ImportedRow[]; stockMode: ImportStockMode }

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
  run: ImportRun,
  from: ImportProgress,
  report: (progress: ImportProgress) => void,
): Promise<ImportProgress> {
  let progress = from
  while (progress.done < run.rows.length) {
    const to = Math.min(progress.done + batchSize, run.rows.length)
    const reply = await writeRows(api, run, progress.done, to)
    progress = {
      done: to,
      created: progress.created + reply.created,
      updated: progress.updated + reply.updated,
      failed: [...progress.failed, ...reply.failed],
    }
    report(progress)
  }
  return progress
}

async function writeRows(api: ApiClient, run: ImportRun, from: number, to: number): Promise<Written> {
  const args = { p_rows: run.rows.slice(from, to), p_stock_mode: run.stockMode }
  try {
    // The key names these rows of this run: a batch whose answer was lost is not written again.
    return await importBatch(api, args, { idempotencyKey: `${run.runId}:${from}-${to}` })
  } catch (failure) {
    // The database takes back the whole batch for one value that it can't hold. Halves find the row.
    if (!(failure instanceof ApiError) || failure.status !== 400) throw failure
    const [row, second] = args.p_rows
    if (row && !second) return { created: 0, updated: 0, failed: [{ id: row.id, reason: failure.message }] }
    const middle = Math.ceil((from + to) / 2)
    const before = await writeRows(api, run, from, middle)
    const after = await writeRows(api, run, middle, to)
    return {
      created: before.created + after.created,
      updated: before.updated + after.updated,
      failed: [...before.failed, ...after.failed],
    }
  }
}

export const importStart = (): ImportProgress => ({ done: 0, created: 0, updated: 0, failed: [] })
