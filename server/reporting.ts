import { type Caller, can, isManager } from './caller.ts'
import type { Db } from './database/connection.ts'

/** The figures of the whole store: managers, and the accountant who keeps its books. */
export const figures = (caller: Caller) => isManager(caller) || caller.role === 'accountant'
export const reports = (caller: Caller) => figures(caller) && can(caller, 'reports')

/**
 * Comes before the statements of a report: the database plans each of them for the period that is asked for, in place of
 * once for all, and gives them one processor, for the others belong to the tills. Answers the store's today, which the
 * statements take as a value: of a day that it still has to compute, the database can't tell how few rows it has.
 */
export async function beginReport(db: Db): Promise<string> {
  const begun = await db.row<{ today: string }>`
    select app.today() as today, set_config('plan_cache_mode', 'force_custom_plan', true),
           set_config('max_parallel_workers_per_gather', '0', true)`
  return begun?.today as string
}
