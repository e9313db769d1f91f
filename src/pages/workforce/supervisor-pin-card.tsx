/*
 * Lets an admin switch the PIN requirement on or off and manage the PIN of each listed person. The
 * switch writes a store setting, while the PINs come from a query of their own, so either can
 * change without the other. Pressing a row's button puts that row into state, which opens the
 * dialog; a successful save there refreshes the list and clears the state again.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { roleLabel } from '#src/access/roles.ts'
import { useIsAdmin } from '#src/access/use-access.ts'
import { digitsOnly, type SupervisorPinRow, supervisorPinService } from '#src/auth/supervisor-pin.tsx'
import { useAppStore } from '#src/core/app-store.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { storeSettings } from '#src/domain/settings/store-settings.ts'
import { Button } from '#src/ui/button.tsx'
import { Card } from '#src/ui/card.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { useAction } from '#src/ui/use-action.ts'

/**
 * Used by the query that loads the list and by the `refresh` of a save. Both must name the same
 * key, or the badges would still show the old state after a PIN was set or cleared.
 */
const pinsKey = ['rpc', 'list_supervisor_pins']

/** Whether discounts and refunds need a supervisor's word, and the PIN by which each of them gives it. */
export function SupervisorPinCard() {
  // The check sits outside `PinCard` so that for anyone else its hooks never run and the list of
  // PINs is not even requested.
  const isAdmin = useIsAdmin()
  return isAdmin && <PinCard />
}

function PinCard() {
  const api = useApi()
  // Read from the app store and not copied into local state, so the badge, the button's text and
  // the value it sends next all follow the one stored setting.
  const isRequired = useAppStore(({ settings }) => storeSetting('require_supervisor_pin', settings))
  // Undefined while loading or if the first load fails. The list is then left out, but the header
  // with its switch still works.
  const pins = useQuery({ queryKey: pinsKey, queryFn: () => supervisorPinService.listPins(api) }).data
  // The row whose dialog is open, or null for none. The dialog is mounted only while a row is set,
  // so after closing, the next one starts with an empty field.
  const [chosen, setChosen] = useState<SupervisorPinRow | null>(null)
  // `on` is the state wanted, not the present one: the button passes `!isRequired`. The setting is
  // stored as text, '1' or '0', and the success message goes by the same argument.
  const toggle = useAction({
    call: (on: boolean) => storeSettings.set(api, 'require_supervisor_pin', on ? '1' : '0'),
    success: (_done, on) =>
      on ? 'تم تفعيل اشتراط رمز المشرف للخصومات والمرتجعات' : 'تم إيقاف اشتراط رمز المشرف',
    failure: 'تعذّر تحديث الإعداد',
  })

  return (
    <Card className="overflow-hidden">
      <header className="flex flex-wrap items-center gap-x-3 gap-y-2 px-4 py-2.5">
        <h2 className="flex min-w-0 items-center gap-3 font-bold text-sm">
          <Icon name="shield" className="text-primary" />
          <span>رموز موافقة المشرفين (PIN الكاشير للخصومات والمرتجعات)</span>
        </h2>
        <Badge tone={isRequired ? 'success' : 'neutral'}>
          {isRequired ? 'الرقابة مفعّلة' : 'الرقابة غير مفعّلة'}
        </Badge>
        <Button
          size="sm"
          className="ms-auto"
          variant={isRequired ? 'outline' : 'primary'}
          loading={toggle.busy}
          onClick={() => void toggle.run(!isRequired)}
        >
          {isRequired ? 'إيقاف اشتراط الرمز' : 'تفعيل اشتراط الرمز'}
        </Button>
      </header>
      {pins && pins.length > 0 && (
        <ul className="grid max-h-44 overflow-y-auto border-border border-t lg:grid-cols-2">
          {pins.map((row) => (
            <li
              key={row.user_id}
              className="-mt-px flex min-h-11 items-center gap-2 border-border border-t px-4 py-1 text-sm"
            >
              <Name className="font-semibold">{row.display_name}</Name>
              <span className="shrink-0 text-secondary text-xs">({roleLabel(row.role ?? '')})</span>
              <Badge tone={row.has_pin ? 'success' : 'warning'}>{row.has_pin ? 'مضبوط' : 'بلا رمز'}</Badge>
              {row.updated_at && (
                <span className="num text-secondary text-xs max-xl:hidden">
                  {formatDateTime(row.updated_at)}
                </span>
              )}
              <Button size="sm" variant="ghost" className="ms-auto shrink-0" onClick={() => setChosen(row)}>
                {row.has_pin ? 'تغيير' : 'تعيين PIN'}
              </Button>
            </li>
          ))}
        </ul>
      )}
      {chosen && <PinDialog entry={chosen} onClose={() => setChosen(null)} />}
    </Card>
  )
}

/**
 * Sets, changes or clears one person's PIN. All of it runs through the same `save`, where an empty
 * string means clearing.
 */
function PinDialog({ entry, onClose }: { entry: SupervisorPinRow; onClose: () => void }) {
  const api = useApi()
  const name = entry.display_name ?? ''
  // False means no error. '123' is refused and '1234' accepted, while an empty field shows no
  // message, so the dialog does not open with a complaint. The upper limit is kept by the field
  // itself, which strips anything but digits and cuts at 8: typing '12a34' leaves '1234'.
  const form = useForm({ pin: '' }, ({ pin }) => ({
    pin: pin !== '' && pin.length < 4 && 'رمز المشرف يجب أن يتكون من 4 إلى 8 أرقام',
  }))
  // The PIN is passed as an argument instead of being read from the form, because the clear button
  // sends '' whatever has been typed. The same argument picks the message for set or cleared.
  const save = useAction({
    call: (pin: string) => supervisorPinService.setPin(api, entry.user_id, pin),
    success: (_done, pin) => (pin ? `تم تعيين رمز المشرف لـ ${name}` : `تم مسح رمز المشرف لـ ${name}`),
    failure: 'تعذّر حفظ رمز المشرف',
    refresh: [pinsKey],
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title={<RecordTitle what="رمز موافقة المشرف —" name={name} />}
      form={form}
      busy={save.busy}
      submitLabel="حفظ الرمز"
      // To take one away there is a button of its own.
      disabled={entry.has_pin && form.values.pin === ''}
      onSubmit={() => save.run(form.values.pin)}
      onClose={onClose}
      actions={
        entry.has_pin && (
          <Button variant="danger" disabled={save.busy} onClick={() => void save.run('')}>
            مسح الرمز
          </Button>
        )
      }
    >
      <TextField
        autoFocus
        ltr
        type="password"
        inputMode="numeric"
        autoComplete="off"
        placeholder="••••"
        label="رمز المشرف السري (4 إلى 8 أرقام)"
        {...form.field('pin')}
        onChange={(event) => form.set({ pin: digitsOnly(event.target.value).slice(0, 8) })}
      />
      <p className="text-secondary text-xs">
        يُخزَّن الرمز مجزّأً (scrypt) داخل القاعدة ولا يظهر لأي مستخدم بعد حفظه.
      </p>
    </FormDialog>
  )
}
