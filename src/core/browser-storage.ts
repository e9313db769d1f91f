export type StorageArea = 'local' | 'session'

/** The browser's storage, or nothing where it does not exist or the browser refuses it (reading the property may throw). */
export function browserStorage(area: StorageArea = 'local'): Storage | null {
  try {
    return (area === 'local' ? globalThis.localStorage : globalThis.sessionStorage) ?? null
  } catch {
    return null
  }
}

export function readStoredText(key: string, area: StorageArea = 'local'): string | null {
  try {
    return browserStorage(area)?.getItem(key) ?? null
  } catch {
    return null
  }
}

/** Writes the text, or removes the key for null. Answers whether it is now on the device: a full storage refuses. */
export function writeStoredText(key: string, text: string | null, area: StorageArea = 'local'): boolean {
  const storage = browserStorage(area)
  if (!storage) return false
  try {
    if (text === null) storage.removeItem(key)
    else storage.setItem(key, text)
    return true
  } catch {
    return false
  }
}
