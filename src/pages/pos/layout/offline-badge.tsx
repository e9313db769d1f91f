/*
 * Shows up to two warning buttons, one for the clock and one for the sales queue, which decide
 * separately whether to appear and share one `onOpen`.
 */
import { useIsOffline, useQueueCounts } from '#src/core/sync-status.ts'
import { useClockLag } from '#src/core/use-clock-lag.ts'
import { Button } from '#src/ui/button.tsx'

/** Only while something is the matter: no server, sales that wait on this device, a clock that is wrong. */
export function OfflineBadge({ onOpen }: { onOpen: () => void }) {
  // No margin is applied here: any lag other than zero, ahead or behind, brings the button up.
  const isClockWrong = useClockLag() !== 0
  return (
    <>
      {isClockWrong && (
        <Button
          size="sm"
          icon="clock"
          title="ساعة هذا الجهاز لا توافق ساعة الخادم — صحّحها"
          onClick={onOpen}
          className="border-danger/50 bg-danger-light text-danger"
        >
          ساعة خاطئة
        </Button>
      )}
      <QueueBadge onOpen={onOpen} />
    </>
  )
}

function QueueBadge({ onOpen }: { onOpen: () => void }) {
  const offline = useIsOffline()
  const { pending, failed } = useQueueCounts()
  // Being offline is enough, even with an empty queue. Online, either count above zero will do: 0
  // pending and 1 failed still shows the button, with the failed part alone.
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
