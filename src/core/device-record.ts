import type { z } from 'zod'
import { readStoredText, type StorageArea, writeStoredText } from './browser-storage.ts'

/**
 * A JSON record kept in the browser's storage. What is missing, unreadable or of another form reads as the
 * fallback; a storage that is full or refused loses the write and nothing else.
 */
export function deviceRecord<T, F = T>(
  key: string,
  schema: z.ZodType<T>,
  fallback: F,
  area: StorageArea = 'local',
) {
  return {
    read(): T | F {
      const text = readStoredText(key, area)
      if (text === null) return fallback
      try {
        const parsed = schema.safeParse(JSON.parse(text))
        return parsed.success ? parsed.data : fallback
      } catch {
        return fallback
      }
    },
    write: (value: T): boolean => writeStoredText(key, JSON.stringify(value), area),
    remove: (): boolean => writeStoredText(key, null, area),
  }
}
