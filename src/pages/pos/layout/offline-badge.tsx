import { useIsOffline, useQueueCounts } from '#src/core/sync-status.ts'
import { Button } from '#src/ui/button.tsx'

/** Only while the server is out of reach, or sales wait on this device. */
export function OfflineBadge({ onOpen }: { onOpen: () => void }) {
  const offline = useIsOffline()
  const { pending, failed } = useQueueCounts()
  if (!offline && pending === 0 && failed === 0) return null
  return (
    <Button
      size="sm"
      icon={offline ? 'wifiOff' : 'repeat'}
      title={offline ? 'بلا اتصال — البيع يستمر وتُرحَّل الفواتير عند العودة' : 'فواتير بانتظار الترحيل'}
      onClick={onOpen}
      className="border-warning/50 bg-warning-light text-warning-ink"
    >
      {offline && <span>بلا اتصال</span>}
      {pending > 0 && <span>{` معلّقة ${pending}`}</span>}
      {failed > 0 && <span className="text-danger">{` · فاشلة ${failed}`}</span>}
    </Button>
  )
}
