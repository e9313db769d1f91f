import type { ActivityAction } from '#src/domain/activity/activity-actions.ts'
import type { Db } from './database/connection.ts'

export interface Activity {
  action: ActivityAction
  entityType?: string | null
  entityId?: string | null
  /** Arabic, for people. */
  details?: string | null
}

/** Transactions that have said in the log what they do. */
const onRecord = new WeakSet<Db>()

/** Writes one line of the store's activity log; who, when, from which device and address come from the request. */
export async function recordActivity(db: Db, activity: Activity): Promise<void> {
  onRecord.add(db)
  await db.rows`
    insert into activity_log (action, entity_type, entity_id, details)
    values (${activity.action}, ${activity.entityType ?? null}, ${activity.entityId ?? null}, ${activity.details ?? null})`
}

export const isOnRecord = (db: Db): boolean => onRecord.has(db)
