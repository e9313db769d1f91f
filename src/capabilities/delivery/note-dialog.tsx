/*
 * The form for writing a new delivery note or editing one. Text fields live in useForm and item
 * lines in useLines, both filled once from the existing note or from the sale's draft. On submit
 * the two are joined into one draft, cleaned of unusable lines, and handed to the save action,
 * which updates or creates depending on `existing`. Closing and refreshing the lists are left to
 * that action.
 */
import { useId, useState } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { Button } from '#src/ui/button.tsx'
import { TextAreaField, TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { type LineColumn, LineTable } from '#src/ui/line-table.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { useLines } from '#src/ui/use-lines.ts'
import {
  type DeliveryNote,
  type DeliveryNoteDraft,
  type DeliveryNoteItem,
  deliveryNotesService,
  type NewDeliveryNote,
} from './delivery-notes.ts'
import { deliveryQueries, useDrivers } from './use-delivery-notes.ts'

/** The sale that a new note begins with. */
export type DeliveryStart = { draft: DeliveryNoteDraft } & Pick<NewDeliveryNote, 'saleId' | 'customerId'>

/**
 * The quantity is kept as text while it is edited, so half-typed input survives; submit turns it
 * into a number.
 */
type EditedItem = Pick<DeliveryNoteItem, 'note'> & { name: string; qty: string; unit: string }

const newItem: EditedItem = { name: '', qty: '1', unit: '' }

interface DeliveryNoteDialogProps {
  /**
   * Given when a note is edited. It wins over `start`; with neither, the form opens blank.
   */
  existing?: DeliveryNote | undefined
  start?: DeliveryStart | undefined
  onClose: () => void
}

export const DeliveryNoteDialog = openedAnew('existing', deliveryNotesService.get, NoteForm)

function NoteForm({ existing, start, onClose }: DeliveryNoteDialogProps) {
  const api = useApi()
  const drivers = useDrivers()
  const driverList = useId()
  const known = existing ?? start?.draft
  const form = useForm({
    customer: known?.customer_name ?? '',
    address: known?.address ?? '',
    driver: known?.driver_name ?? '',
    vehicle: known?.vehicle_no ?? '',
    notes: known?.notes ?? '',
  })
  // useState holds on to the first list, so that later changes are measured against what the form
  // opened with.
  const [before] = useState(() =>
    (known?.items_json ?? []).map(
      ({ name, quantity, unit, note }): EditedItem => ({ name, qty: String(quantity), unit, note }),
    ),
  )
  const { lines, add, change, remove } = useLines<EditedItem>(before)
  // useForm knows nothing of the lines, so they are compared here. The `key` of each line is taken
  // off first, as the opening list has none; a value typed back to what it was counts as
  // unchanged.
  const hasNewItems = JSON.stringify(lines.map(({ key: _, ...line }) => line)) !== JSON.stringify(before)
  const save = useAction({
    async call(draft: DeliveryNoteDraft, id) {
      // Null tells the success handler that there is no new number to announce, so an edit shows
      // no creation message.
      if (existing) {
        await deliveryNotesService.update(api, existing, draft)
        return null
      }
      // Read at the moment of saving, without subscribing the form to the session.
      const userId = useAppStore.getState().session?.user.id ?? null
      // `start` brings the sale and customer ids along. `draft` has to come after it, or the
      // prefilled draft would replace what was typed.
      return deliveryNotesService.create(api, { ...start, id, draft, userId })
    },
    success: (created) => created && `تم إنشاء سند التوصيل ${created.note_number}`,
    failure: 'تعذّر حفظ السند',
    refresh: deliveryQueries,
    onDone: onClose,
  })

  function submit(): void {
    const items_json = lines.flatMap(({ name, qty, unit, note }) => {
      // Text that is no number counts as 0. A line without a name, or with a quantity of 0 or
      // less, is left out without a message: of "box" × 2 and "bag" × 0, just the box is saved.
      const quantity = parseNumber(qty) ?? 0
      if (!name.trim() || quantity <= 0) return []
      return { name: name.trim(), quantity, unit: unit.trim(), ...(note && { note }) }
    })
    // Nothing has been sent yet, so the form stays open with its lines.
    if (items_json.length === 0) return void toast.warning('أضف بنداً واحداً على الأقل')
    const { customer, address, driver, vehicle, notes } = form.values
    // Blank notes go back as null, not as an empty text, so that notes which were null and left
    // alone do not count as a change.
    void save.run({
      customer_name: customer.trim(),
      address: address.trim(),
      driver_name: driver.trim(),
      vehicle_no: vehicle.trim(),
      items_json,
      notes: notes.trim() || null,
    })
  }

  // The driver list merely suggests names: a datalist accepts any other text as well.
  return (
    <FormDialog
      size="lg"
      title={existing ? 'تعديل السند' : 'سند توصيل جديد'}
      form={{ ...form, changed: form.changed || hasNewItems }}
      busy={save.busy}
      onClose={onClose}
      onSubmit={submit}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField autoFocus={!known} label="اسم العميل / الموقع" {...form.field('customer')} />
        <TextField label="العنوان" {...form.field('address')} />
        <TextField
          autoFocus={Boolean(start)}
          label="اسم السائق"
          list={drivers.length > 0 ? driverList : undefined}
          {...form.field('driver')}
        />
        <TextField ltr label="رقم المركبة" {...form.field('vehicle')} />
      </div>
      <datalist id={driverList}>
        {drivers.map((name) => (
          <option key={name} value={name} />
        ))}
      </datalist>
      <section className="flex flex-col gap-2">
        <SectionTitle
          action={
            <Button size="sm" icon="add" onClick={() => add(newItem)}>
              إضافة بند
            </Button>
          }
        >
          البنود
        </SectionTitle>
        <LineTable
          label="البنود"
          lines={lines}
          columns={columns}
          onChange={change}
          onRemove={remove}
          removeLabel="حذف البند"
          onAdd={() => add(newItem)}
        />
      </section>
      <TextAreaField rows={2} label="ملاحظات" {...form.field('notes')} />
    </FormDialog>
  )
}

/**
 * An item's own note has no column here. It is carried through the line and saved again, so
 * editing the others does not lose it.
 */
const columns: readonly LineColumn<EditedItem>[] = [
  { key: 'name', head: 'الصنف', width: 180, grow: 3, field: 'name' },
  { key: 'qty', head: 'الكمية', width: 90, field: 'qty', kind: 'quantity' },
  { key: 'unit', head: 'الوحدة', width: 90, field: 'unit' },
]
