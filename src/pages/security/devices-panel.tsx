/*
 * Shows the device in use, its automatic lock and, for those allowed to manage devices, the list
 * of the store's devices. The panel waits for this device's own query before it draws anything,
 * then holds the one rename dialog that both the card and the list open through a callback.
 * Registering this device means renewing the session and then reading the device again. Ending or
 * removing another device writes the answered list straight into the query cache under the shared
 * key, and the device queries are refreshed as well.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { roleLabel } from '#src/access/roles.ts'
import { autoLockChoices } from '#src/auth/lock-store.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { useApi, useAuth } from '#src/core/runtime.tsx'
import { useNow } from '#src/core/use-now.ts'
import {
  consoleDevicesKey,
  type DeviceList,
  deviceQueries,
  devicesApi,
  useCanManageDevices,
  useStoreDevices,
} from '#src/domain/devices/store-devices.ts'
import { type Device, deviceDisplayName, useThisDevice } from '#src/domain/devices/this-device.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { formatAgo } from '#src/ui/format-ago.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { Notice, Pill } from '#src/ui/notice.tsx'
import { isQueryPending, QueryLoadState } from '#src/ui/query-state.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  DeviceStatusBadge,
  DeviceTile,
  deviceDescription,
  deviceSurfaceLabels,
  Figure,
} from './device-look.tsx'
import { RenameDeviceDialog } from './rename-device-dialog.tsx'

/** This device, when it locks itself, and for those who look after the shop all of its devices. */
export function DevicesPanel() {
  const thisDevice = useThisDevice()
  const canManage = useCanManageDevices()
  // The device whose dialog is open, or null for none. It is the record as it stood when the
  // button was pressed, so a refreshed list doesn't change what the open dialog shows.
  const [renamed, setRenamed] = useState<Device | null>(null)
  if (isQueryPending(thisDevice)) return <QueryLoadState q={thisDevice} />
  // Undefined means nothing was ever read, so there is only the error to show. A failed re-read
  // leaves the earlier data in place, and the panel goes on with that. Null is a real answer, a
  // device that isn't registered, and is passed to the card.
  if (thisDevice.error && thisDevice.data === undefined) {
    return <Notice kind="danger">{thisDevice.error.message || 'تعذّر تحميل حالة الأجهزة'}</Notice>
  }
  return (
    <>
      <ThisDeviceCard device={thisDevice.data ?? null} onRename={setRenamed} />
      <AutoLockCard />
      {canManage && <StoreDevices onRename={setRenamed} />}
      {renamed && <RenameDeviceDialog device={renamed} onClose={() => setRenamed(null)} />}
    </>
  )
}

function ThisDeviceCard({ device, onRename }: { device: Device | null; onRename: (device: Device) => void }) {
  // The hook runs whether or not there is a device, as hooks must be called in the same order on
  // each render; its button is drawn only when the device is null.
  const register = useRegisterThisDevice()
  return (
    <div className="flex flex-wrap items-center gap-3">
      <DeviceTile device={device} isLit />
      <div className="min-w-0 flex-1 basis-60">
        <p className="flex flex-wrap items-center gap-1 font-bold">
          {device ? <Name>{deviceDisplayName(device)}</Name> : 'لم يُسجَّل هذا الجهاز بعد'}
          <Pill tone={device ? 'primary' : 'muted'}>هذا الجهاز</Pill>
          {device?.standalone && <Pill tone="muted">تطبيق مثبَّت</Pill>}
        </p>
        <p className="text-secondary text-xs">
          {device
            ? deviceDescription(device)
            : 'لم يُسجَّل هذا الجهاز بعد — يُسجَّل تلقائياً عند تحديث الجلسة (خلال ساعة على الأكثر) أو الآن بالزر'}
          {device?.last_ip && (
            <>
              {' · '}
              <Figure>{device.last_ip}</Figure>
            </>
          )}
          {device?.first_seen_at && (
            <>
              {' · أول دخول '}
              <Figure>{formatDateTime(device.first_seen_at)}</Figure>
            </>
          )}
        </p>
      </div>
      {device ? (
        <Button size="sm" icon="edit" onClick={() => onRename(device)}>
          تسمية الجهاز
        </Button>
      ) : (
        <Button
          size="sm"
          variant="primary"
          icon="devices"
          loading={register.busy}
          onClick={() => void register.run()}
        >
          تسجيل هذا الجهاز الآن
        </Button>
      )}
    </div>
  )
}

/** The service writes a device down when it renews the session. */
function useRegisterThisDevice() {
  // Ends in one of four ways: unreachable throws, refused warns and stops, and a renewed session
  // leads to a success or a warning, depending on whether the device can now be read.
  const auth = useAuth()
  const queries = useQueryClient()
  const { refetch } = useThisDevice()
  return useAction({
    async call() {
      const outcome = await auth.refresh()
      // Thrown so that the action counts as failed. A refused session below is reported by its own
      // toast and returns normally, which skips the reads that would need a valid session.
      if (outcome === 'unreachable') throw new Error('تعذّر تسجيل الجهاز — تحقق من الاتصال ثم أعد المحاولة')
      if (outcome === 'refused') {
        toast.warning('انتهت الجلسة — سجّل الدخول مجدداً من هذا الجهاز ليُسجَّل')
        return
      }
      // The store's list may now hold one device more, so it is marked stale. The wait covers the
      // re-reading of a list that is on screen, before this device itself is asked for.
      await queries.invalidateQueries({ queryKey: consoleDevicesKey })
      // By default refetch resolves even when the request failed. Without throwOnError a lost
      // connection would pass for a device that wasn't registered, or show old data as a success.
      const { data } = await refetch({ throwOnError: true })
      if (data) toast.success(`سُجِّل هذا الجهاز «${deviceDisplayName(data)}»`)
      else toast.warning('جُدِّدت الجلسة لكن لم يُسجَّل الجهاز — سجّل الخروج ثم ادخل مجدداً من هذا الجهاز')
    },
  })
}

function AutoLockCard() {
  // Each value is picked by its own selector, so this card is drawn again only when the one it
  // uses changes.
  const minutes = useDevicePrefs((prefs) => prefs.autoLockMinutes)
  const setMinutes = useDevicePrefs((prefs) => prefs.setAutoLockMinutes)
  // A select deals in strings, so the minutes are turned into text for both the value and the
  // options and back with Number on change: 10 goes out as "10" and returns as 10. The two texts
  // must be made alike or no option would match.
  return (
    <div className="flex flex-wrap items-center gap-3 rounded-lg bg-surface-variant/60 p-3">
      <Icon name="lock" className="shrink-0 text-accent-ink" />
      <div className="min-w-0 flex-1 basis-60">
        <p className="font-bold text-sm">قفل الشاشة تلقائياً على هذا الجهاز</p>
        <p className="text-secondary text-xs">
          بعد مدة خمول تُقفل الشاشة وتُفكّ بكلمة مرور الحساب (السلة والفواتير المعلّقة تبقى). القفل الفوري: زر
          القفل في الشريط أو{' '}
          <kbd dir="ltr" className="kbd">
            Ctrl+Shift+L
          </kbd>
          . بلا اتصال يُفكّ بالبصمة المحلية التي تُحفظ عند أول تحقق ناجح.
        </p>
      </div>
      <SelectField
        aria-label="مدة الخمول قبل القفل"
        className="w-40"
        value={`${minutes}`}
        options={autoLockChoices.map((choice) => ({ value: `${choice.minutes}`, label: choice.label }))}
        onChange={(event) => setMinutes(Number(event.target.value))}
      />
    </div>
  )
}

/** Every browser that was ever signed in on is a device: the old ones must not push the rest of the page away. */
const firstDevices = 15

function StoreDevices({ onRename }: { onRename: (device: Device) => void }) {
  const api = useApi()
  const queries = useQueryClient()
  // One clock for the whole list, so that the times since each device was last seen are all
  // measured from the same moment.
  const now = useNow(30_000)
  const query = useStoreDevices(true)
  const devices = query.data?.devices
  const [showsAll, setShowsAll] = useState(false)
  // Stays undefined until the list has arrived. With 40 devices the first 15 are drawn and the
  // button offers all 40; with 15 or fewer both lengths are equal and no button appears. Once
  // opened, the list stays open for as long as this section is mounted.
  const shown = showsAll ? devices : devices?.slice(0, firstDevices)
  // The answer shows at once; the list is read again all the same.
  const showAnswer = (list: DeviceList) => queries.setQueryData(consoleDevicesKey, list)

  // The device given to run reaches confirm, call and success alike, so the question, the request
  // and the message speak of the same one. The button is offered only for an active device that
  // isn't the current one, so nobody ends the device they sit at from this list.
  const revoke = useAction({
    call: (device: Device) => devicesApi.revoke(api, device.id),
    confirm: (device) => ({
      title: `إنهاء جهاز «${deviceDisplayName(device)}»؟`,
      body: `يخرج ${device.user_name ?? 'المستخدم'} من هذا الجهاز فوراً: يرفضه الخادم عند أول طلب منه.`,
      confirmLabel: 'إنهاء الجهاز',
      danger: true,
    }),
    // The answer comes first and the argument second. The answer is the whole list, so the name
    // has to come from the device that was passed in.
    success: (_list, device) => `أُنهي جهاز «${deviceDisplayName(device)}»`,
    refresh: deviceQueries,
    onDone: showAnswer,
  })
  // Offered for whatever isn't active, so an active device has to be ended first, while an idle
  // one can be removed directly. Both actions answer with a list, which is why they share the same
  // onDone.
  const forget = useAction({
    call: (device: Device) => devicesApi.forget(api, device.id),
    confirm: (device) => ({
      title: `حذف جهاز «${deviceDisplayName(device)}» من القائمة؟`,
      body: 'يبقى سجل نشاطه، ويُسجَّل مجدداً كجهاز جديد إن دخل منه أحد.',
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'حُذف الجهاز من القائمة',
    refresh: deviceQueries,
    onDone: showAnswer,
  })

  // The count in the heading is taken from all devices, not from the shortened list. An error is
  // shown above the rows rather than in place of them, so a failed refresh doesn't empty the list.
  // The busy flags belong to the actions, not to a row: while one device is being ended, that
  // button is disabled on every row.
  return (
    <section className="flex flex-col gap-1 border-border border-t pt-3">
      <header className="flex items-center justify-between gap-3">
        <h3 className="font-bold text-sm">
          أجهزة المتجر
          {devices && (
            <span className="ms-1 font-normal text-secondary">
              ({devices.filter(({ status }) => status === 'active').length} نشط من {devices.length})
            </span>
          )}
        </h3>
        <RefreshButton query={query} />
      </header>
      <QueryLoadState q={query} />
      {query.error && <Notice kind="danger">{query.error.message || 'تعذّر تحميل الأجهزة'}</Notice>}
      {devices?.length === 0 && (
        <p className="text-hint text-sm">
          لا أجهزة مسجَّلة بعد — تظهر الأجهزة هنا مع أول دخول من الكاشير الجديد.
        </p>
      )}
      <ul className="divide-y divide-border">
        {shown?.map((device) => (
          <li key={device.id} className="flex items-center gap-3 py-2.5">
            <DeviceTile device={device} isLit={device.status === 'active'} />
            <DeviceFacts device={device} now={now} />
            <span className="flex shrink-0 gap-1">
              <IconButton icon="edit" title="تسمية" onClick={() => onRename(device)} />
              {device.status === 'active' && !device.is_current && (
                <IconButton
                  icon="logout"
                  title="إنهاء الجهاز"
                  tone="danger"
                  disabled={revoke.busy}
                  onClick={() => void revoke.run(device)}
                />
              )}
              {device.status !== 'active' && (
                <IconButton
                  icon="trash"
                  title="حذف من القائمة"
                  tone="danger"
                  disabled={forget.busy}
                  onClick={() => void forget.run(device)}
                />
              )}
            </span>
          </li>
        ))}
      </ul>
      {devices && shown && shown.length < devices.length && (
        <Button size="sm" variant="ghost" className="self-center" onClick={() => setShowsAll(true)}>
          {`عرض كل الأجهزة (${devices.length})`}
        </Button>
      )}
    </section>
  )
}

function DeviceFacts({ device, now }: { device: Device; now: number }) {
  // The fallbacks below use || where an empty text should count as missing: an empty user name
  // gives way to the email, and an empty description to the label. A surface without a known label
  // is shown as it is, and pos gets no pill at all.
  const { surface, role, last_seen_at: seenAt, last_ip: address } = device
  // The last-seen time is parsed only when there is one; otherwise a dash stands in its place and
  // the exact moment in brackets is left out.
  return (
    <div className="min-w-0 flex-1 text-secondary text-xs">
      <p className="flex flex-wrap items-center gap-1 font-bold text-base text-primary-ink">
        <Name>{deviceDisplayName(device)}</Name>
        <DeviceStatusBadge device={device} />
        {device.is_current && <Pill>هذا الجهاز</Pill>}
        {surface && surface !== 'pos' && <Pill tone="muted">{deviceSurfaceLabels[surface] ?? surface}</Pill>}
      </p>
      <p>
        <Name>{device.user_name || device.email || '—'}</Name>
        {role && <> ({roleLabel(role)})</>}
        {' · '}
        {deviceDescription(device) || device.label || 'بلا وصف'}
      </p>
      <p>
        آخر ظهور {seenAt ? formatAgo(Date.parse(seenAt), now) : '—'}
        {seenAt && (
          <>
            {' '}
            (<Figure>{formatDateTime(seenAt)}</Figure>)
          </>
        )}
        {address && (
          <>
            {' · '}
            <Figure>{address}</Figure>
          </>
        )}
      </p>
    </div>
  )
}
