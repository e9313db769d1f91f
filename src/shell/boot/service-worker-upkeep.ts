import { isNativeShell } from '#src/core/config.ts'
import { getLanguage, subscribe } from '#src/core/language/language.ts'
import { speaksEnglish } from '#src/core/language/speaks-english.ts'

/** The script that `vite.config.ts` builds from `src/service-worker.ts`. */
const script = '/service-worker.js'

const isOfEarlierGenerations = (cache: string) => /^(vantu-pos-|flutter-app-)/.test(cache)
const isOurs = (cache: string) => cache.startsWith('korvan-')

/** Keeps the one service worker in place and current. Never fails: without it the page only needs the network. */
export async function maintainServiceWorker(): Promise<void> {
  try {
    // A native shell has the files itself, and in development they must come from their sources.
    const isUnwanted = isNativeShell() || import.meta.env.DEV
    await deleteCaches((name) => isOfEarlierGenerations(name) || (isUnwanted && isOurs(name)))
    if (!navigator.serviceWorker) return
    if (!isUnwanted) {
      subscribe(() => void tellLanguage())
      void tellLanguage()
    }
    const registrations = await navigator.serviceWorker.getRegistrations()
    let found = false
    for (const registration of registrations) {
      const worker = registration.active ?? registration.waiting ?? registration.installing
      if (isUnwanted || !worker || new URL(worker.scriptURL).pathname !== script) {
        await registration.unregister()
        continue
      }
      found = true
      if (navigator.onLine) registration.update().catch(() => undefined) // The next start asks again.
    }
    if (found || isUnwanted) return
    await navigator.serviceWorker.register(script, { scope: '/', updateViaCache: 'none' })
  } catch (failure) {
    console.warn('The application was not kept for offline starts', failure)
  }
}

async function tellLanguage(): Promise<void> {
  if (getLanguage() === 'en') (await navigator.serviceWorker.ready).active?.postMessage(speaksEnglish)
}

async function deleteCaches(unwanted: (name: string) => boolean): Promise<void> {
  if (!('caches' in globalThis)) return
  for (const name of await caches.keys()) if (unwanted(name)) await caches.delete(name)
}
