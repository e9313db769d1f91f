import { type ComponentType, useEffect, useState } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { toast } from '#src/ui/toast.tsx'

/**
 * A panel whose code is fetched once the page has been idle for a while, so that it opens without a line too, or when
 * somebody opens it. `Panel` is there while it is open.
 */
export function useOnDemand<Props>(load: () => Promise<ComponentType<Props>>) {
  const [Panel, setPanel] = useState<ComponentType<Props> | null>(null)
  useEffect(() => {
    const timer = setTimeout(() => {
      if (useAppStore.getState().online) load().catch(() => undefined) // Opening it tries again, and says why not.
    }, 5_000)
    return () => clearTimeout(timer)
  }, [load])
  return {
    Panel,
    open: () => {
      load().then(
        (loaded) => setPanel(() => loaded),
        () => toast.error('تعذّر فتح هذه النافذة — تحقق من الاتصال ثم أعد المحاولة'),
      )
    },
    close: () => setPanel(null),
  }
}
