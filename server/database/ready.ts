import type { Settings } from '../settings.ts'
import { type Database, openDatabase } from './connection.ts'
import { migrate } from './migrate.ts'
import { startDatabase, type Use } from './start.ts'

export interface ReadyDatabase {
  database: Database
  close(): Promise<void>
}

/** The database of these settings, our own or somebody's, running and up to date. */
export async function readyDatabase(
  settings: Pick<Settings, 'databaseUrl' | 'dataFolder'>,
  use: Use,
): Promise<ReadyDatabase> {
  const own = settings.databaseUrl ? undefined : await startDatabase(settings.dataFolder, use)
  const url = own?.url ?? settings.databaseUrl ?? ''
  try {
    await migrate(url)
  } catch (error) {
    await own?.stop()
    throw error
  }
  const database = openDatabase(url)
  return {
    database,
    async close() {
      await database.close()
      await own?.stop()
    },
  }
}
