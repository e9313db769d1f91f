import { type ComponentType, useState } from 'react'
import { toast } from '#src/ui/toast.tsx'

/** A panel whose code is fetched when somebody opens it: `Panel` is there while it is open. */
export function useOnDemand<Props>(load: () => Promise<ComponentType<Props>>) {
  const [Panel, setPanel] = useState<ComponentType<Props> | null>(null)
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
