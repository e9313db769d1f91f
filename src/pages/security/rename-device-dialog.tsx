/*
 * Asks for a new name for one device and saves it. The field starts empty with the present name as
 * its placeholder, so a name has to be typed before it can be saved. A successful save refreshes
 * the device queries and closes the dialog.
 */
import { useApi } from '#src/core/runtime.tsx'
import { deviceQueries, devicesApi } from '#src/domain/devices/store-devices.ts'
import { type Device, deviceDisplayName } from '#src/domain/devices/this-device.ts'
import { TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { deviceDescription } from './device-look.tsx'

const longestName = 60

export function RenameDeviceDialog({ device, onClose }: { device: Device; onClose: () => void }) {
  const api = useApi()
  // Judged without outer spaces, so blanks alone count as empty. The form keeps the text as typed,
  // which is why it is trimmed again on submit.
  const form = useForm({ name: '' }, (values) => {
    const name = values.name.trim()
    return { name: (!name && 'أدخل اسماً للجهاز') || (name.length > longestName && 'الاسم حتى 60 حرفاً') }
  })
  const rename = useAction({
    // Everybody may name the device they sit at.
    call: (name: string) =>
      device.is_current ? devicesApi.renameMine(api, name) : devicesApi.rename(api, device.id, name),
    // Names the text that was sent, not the one in the answer.
    success: (_device, name) => `سُمّي الجهاز «${name}»`,
    refresh: deviceQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      title="تسمية الجهاز"
      size="sm"
      form={form}
      busy={rename.busy}
      onSubmit={() => rename.run(form.values.name.trim())}
      onClose={onClose}
    >
      <p className="text-secondary text-sm">{deviceDescription(device) || device.label}</p>
      <TextField
        {...form.field('name')}
        label="اسم الجهاز"
        placeholder={deviceDisplayName(device)}
        maxLength={longestName}
        autoFocus
      />
    </FormDialog>
  )
}
