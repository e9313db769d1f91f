import type { Db } from '../database/connection.ts'

/**
 * One at a time for each document, a table of the restaurant among them: a copy from a queue, a second press, its sale and
 * its deletion come one after the other.
 */
export const lockDocument = (db: Db, id: string) =>
  db.row`select pg_advisory_xact_lock(hashtextextended(${id}, 0))`
