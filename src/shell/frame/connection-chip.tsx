/*
 * Shows the sync engine's status as an icon with a coloured dot, and opens the offline status
 * dialog when pressed. Status and pending count come from the sync store and also feed the
 * connection toasts. The dialog's code is imported on demand, so the toolbar does not carry it
 * from the start.
 */
import type { IconName } from '#src/core/icon-names.ts'
import { type SyncStatus, useSyncStatus } from '#src/core/sync-status.ts'
import { connectionStatusLabels } from '#src/offline/status-texts.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { quietToolClass, toolbarItemClass } from '#src/ui/toolbar-button.tsx'
import { useConnectionToasts } from './connection-toasts.ts'
import { useOnDemand } from './use-on-demand.ts'

/**
 * The Record type demands an entry for every status, so adding one to SyncStatus fails type
 * checking until it has an icon, tip and dot here.
 */
export const connectionChipStates: Record<
  SyncStatus['status'],
  { icon: IconName; tip: string; dot: string }
> = {
  online: { icon: 'cloud_done_outlined', tip: 'متصل بالمنصّة السحابية', dot: 'bg-success' },
  offline: {
    icon: 'cloud_off_outlined',
    tip: 'وضع عدم الاتصال — البيع مستمر والفواتير تُرحَّل عند العودة',
    dot: 'bg-danger',
  },
  syncing: {
    icon: 'cloud_sync_outlined',
    tip: 'يرحّل فواتير الأوفلاين إلى المنصّة…',
    dot: 'bg-warning',
  },
}

/**
 * Picks the component out of the module, because the hook is given a loader that resolves to the
 * component itself.
 */
const loadStatusDialog = async () => (await import('#src/offline/status-dialog.tsx')).OfflineStatusDialog

/** Whether the server is within reach; pressing it shows what waits on this device. */
export function ConnectionChip({ compact }: { compact: boolean }) {
  const status = useSyncStatus((state) => state.status)
  const pending = useSyncStatus((state) => state.counts.pending)
  // Called in the chip's own render, so the toasts are given the same status that the icon shows.
  useConnectionToasts(status, pending)
  const dialog = useOnDemand(loadStatusDialog)
  const { icon, tip, dot } = connectionChipStates[status]
  // Compact mode drops the visible label, but the tip remains as title and accessible name. The
  // dialog is drawn only while the hook holds a loaded Panel.
  return (
    <>
      <button
        type="button"
        data-testid="connection-chip"
        data-status={status}
        title={tip}
        aria-label={tip}
        onClick={dialog.open}
        className={classNames(
          toolbarItemClass,
          status === 'offline' ? 'bg-danger-light text-danger' : quietToolClass,
        )}
      >
        <span className="relative inline-flex">
          <Icon name={icon} size={20} />
          <span
            aria-hidden
            className={classNames(
              'absolute -end-0.5 -bottom-0.5 size-2 rounded-full ring-2 ring-(--bar,var(--color-frame))',
              dot,
            )}
          />
        </span>
        {!compact && <span>{connectionStatusLabels[status]}</span>}
      </button>
      {dialog.Panel && <dialog.Panel open onClose={dialog.close} />}
    </>
  )
}
