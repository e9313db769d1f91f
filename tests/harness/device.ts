import { expect, type Page } from '@playwright/test'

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

/** The tables and the dishes' options. Their rows are written first, and what finds them again last. */
export async function tablesOnDevice(page: Page): Promise<void> {
  for (const list of ['["pos-food-tables","tables"]', '["pos-dish-modifier-links"]']) {
    await expect.poll(() => textOnDevice(page)).toContain(`"queryKey":${list}`)
  }
}
