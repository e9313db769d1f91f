import type { Page } from '@playwright/test'

/** All that lies in the page's databases, keys and rows as one text: what a till writes there, it writes behind. */
export const textOnDevice = (page: Page): Promise<string> =>
  page.evaluate(async () => {
    const texts: string[] = []
    const read = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result)
        request.onerror = () => reject(request.error)
      })
    for (const { name = '' } of await indexedDB.databases()) {
      const db = await read(indexedDB.open(name))
      for (const table of db.objectStoreNames) {
        texts.push(JSON.stringify(await read(db.transaction(table).objectStore(table).getAll())))
      }
      db.close()
    }
    return texts.join('\n')
  })

/** The service worker has taken the page over, and holds what an offline start needs. `page.route` may miss requests before. */
export const keptOnDevice = (page: Page) =>
  page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated')
