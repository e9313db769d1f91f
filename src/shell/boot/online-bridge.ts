import { onlineManager } from '@tanstack/react-query'
import { useAppStore } from '#src/core/app-store.ts'

/** The query cache is online when the application is, whoever found out: the browser, a request or the sync engine. */
export function bridgeOnlineState(): void {
  onlineManager.setEventListener((report) => {
    const readBrowser = () => useAppStore.getState().setOnline(navigator.onLine)
    window.addEventListener('online', readBrowser)
    window.addEventListener('offline', readBrowser)
    report(useAppStore.getState().online)
    const stop = useAppStore.subscribe(({ online }, before) => {
      if (online !== before.online) report(online)
    })
    return () => {
      window.removeEventListener('online', readBrowser)
      window.removeEventListener('offline', readBrowser)
      stop()
    }
  })
}
