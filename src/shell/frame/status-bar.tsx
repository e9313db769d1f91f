/*
 * Draws the thin footer that names the person and role, the business, this device, and at the far
 * end the brand line, version and clock. StatusBar takes session and business name from the app
 * store and the brand line from useBrand. DeviceChip and Clock read their own sources, so a new
 * device answer or a clock tick re-renders that small piece rather than the whole bar.
 */
import { Link } from 'react-router'
import { roleLabel } from '#src/access/roles.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { appVersion } from '#src/core/app-version.ts'
import { useBrand } from '#src/core/brand/brand.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { sessionDisplayName, sessionRole } from '#src/core/session.ts'
import { useNow } from '#src/core/use-now.ts'
import { deviceDisplayName, useThisDevice } from '#src/domain/devices/this-device.ts'
import { Icon } from '#src/ui/icon.tsx'

/** Who works where, at the foot of a wide screen. */
export function StatusBar() {
  const session = useAppStore((state) => state.session)
  // `||` and not `??`, because a business_name of only spaces trims to an empty string and must
  // also fall back to the tenant's name. With neither, the store entry is left out.
  const businessName = useAppStore((state) => state.settings.business_name?.trim() || state.tenant?.name)
  const { showPoweredBy, poweredByText } = useBrand()
  return (
    <footer
      data-testid="status-bar"
      className="flex h-7 shrink-0 items-center gap-4 px-4 text-2xs text-secondary print:hidden"
    >
      <span className="flex min-w-0 items-center gap-1.5">
        <Icon name="person" size={14} />
        {session ? (
          <span className="truncate">
            <bdi>{sessionDisplayName(session)}</bdi> <span>{`(${roleLabel(sessionRole(session))})`}</span>
          </span>
        ) : (
          '—'
        )}
      </span>
      {businessName && (
        <span className="flex min-w-0 items-center gap-1.5">
          <Icon name="store" size={14} />
          <bdi className="truncate">{businessName}</bdi>
        </span>
      )}
      <DeviceChip />
      <span className="ms-auto flex shrink-0 items-center gap-4">
        {showPoweredBy && <span data-testid="powered-by">{poweredByText}</span>}
        <span>{`الإصدار ${appVersion}`}</span>
        <Clock />
      </span>
    </footer>
  )
}

function Clock() {
  return <time className="num">{formatDateTime(useNow())}</time>
}

export function DeviceChip() {
  const { data: device } = useThisDevice()
  // Undefined means there is no answer to show yet, so nothing appears. Null passes on and is
  // shown as an unregistered device.
  if (device === undefined) return null
  const name = device && deviceDisplayName(device)
  // The label joins the tooltip only beside a name of the device's own: name "Till 1" with label
  // "A7" gives " (A7)", while a blank name gives nothing.
  const label = device?.name?.trim() && device.label ? ` (${device.label})` : ''
  return (
    <Link
      to="/security"
      data-testid="device-chip"
      data-bound={device ? '1' : '0'}
      title={
        device
          ? `هذا الجهاز: ${name}${label} — انقر للتسمية`
          : 'هذا الجهاز غير مسجَّل بعد — يُسجَّل تلقائياً عند تحديث الجلسة أو من «الأمان ▸ الأجهزة»'
      }
      className="touch-target flex min-w-0 items-center gap-1.5 rounded-sm hover:text-primary-ink hover:underline"
    >
      {device && <Icon name="devices" size={14} />}
      {device ? <bdi className="truncate">{name}</bdi> : <span>غير مسجَّل</span>}
    </Link>
  )
}
