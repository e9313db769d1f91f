/*
 * Shows the form that takes a device in for repair or changes an existing ticket, and saves it.
 * RepairTicketDialog is TicketForm wrapped by openedAnew, which is given the name of the prop that
 * holds the ticket and the service's way to fetch one. The form's values start from the existing
 * ticket, else from the prefill, else blank. On submit they are turned back from text into a
 * draft, which save either creates or writes over the existing ticket before it calls onSaved.
 */
import { useState } from 'react'
import { addDays } from '#src/core/date-presets.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { presentTime } from '#src/core/server-clock.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { CustomerOrNameFields } from '#src/domain/customers/customer-or-name.tsx'
import { DateTimeField } from '#src/ui/date-time-field.tsx'
import { SelectField, TextAreaField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { dateTimeText } from '#src/ui/read-time.ts'
import { useAction } from '#src/ui/use-action.ts'
import { checkImeiLuhn } from './statuses.ts'
import { type RepairDraft, type RepairTicket, repairsService } from './tickets.ts'
import { repairQueries, useRepairSettings, useTechnicians } from './use-repairs.ts'

export interface RepairTicketDialogProps {
  /**
   * Its presence makes this an edit, which decides the title, the diagnosis field and whether
   * saving creates or updates.
   */
  existing?: RepairTicket | undefined
  /** What is known of a new ticket already, as from the sale of the device. */
  prefill?: Partial<RepairDraft> | undefined
  /** After the ticket was written; a new one comes along. */
  onSaved: (created?: RepairTicket) => void
  onClose: () => void
}

/** Takes a device in, or changes what was written down of it. */
export const RepairTicketDialog = openedAnew('existing', repairsService.get, TicketForm)

function TicketForm({ existing, prefill, onSaved, onClose }: RepairTicketDialogProps) {
  const api = useApi()
  const { beforeTax } = useTaxWords()
  const { promiseDays } = useRepairSettings()
  const technicians = useTechnicians()
  // Lets the ticket and the prefill be read alike; when both are given, the ticket wins.
  const known: Partial<RepairTicket> = existing ?? prefill ?? {}
  // Kept in state so that it stays the same through later renders: submit compares against it to
  // see whether the promise was changed. A new ticket is promised for 18:00 after the set number
  // of days, so one taken in on the 10th with 3 days says the 13th at 18:00. The slice keeps the
  // date and drops the time of day.
  const [promisedAtFirst] = useState(() =>
    existing
      ? dateTimeText(existing.promised_at)
      : `${dateTimeText(addDays(presentTime(), promiseDays)).slice(0, 10)}T18:00`,
  )
  // A name is required only when no registered customer is chosen. The estimate may stay blank,
  // and 0 passes; text that gives no number becomes -1 and is refused like a negative one. An
  // estimate of 0 is shown as blank, and submit turns blank into 0 again.
  const form = useForm(
    {
      customerId: known.customer_id ?? null,
      name: known.customer_name ?? '',
      phone: known.customer_phone ?? '',
      device: known.device ?? '',
      serial: known.serial ?? '',
      problem: known.problem ?? '',
      accessories: known.accessories ?? '',
      technician: known.technician_user_id ?? '',
      estimate: known.estimate ? String(known.estimate) : '',
      promisedAt: promisedAtFirst,
      diagnosis: known.diagnosis ?? '',
      isWarranty: known.is_warranty ?? false,
      sourceInvoice: known.source_invoice ?? '',
      notes: known.notes ?? '',
    },
    ({ customerId, name, device, estimate }) => ({
      device: !device.trim() && 'هذا الحقل مطلوب',
      name: !customerId && !name.trim() && 'أدخل اسم العميل أو اختر عميلاً مسجَّلاً',
      estimate: estimate.trim() !== '' && !((parseNumber(estimate) ?? -1) >= 0) && 'أدخل قيمة صحيحة',
    }),
  )
  const save = useAction({
    // Only creating hands a ticket on to onSaved. An update returns undefined, which tells the
    // caller that nothing new came along.
    async call(draft: RepairDraft, id) {
      if (!existing) return repairsService.create(api, draft, id)
      await repairsService.update(api, existing, draft)
      return undefined
    },
    failure: 'تعذّر حفظ التذكرة',
    refresh: repairQueries,
    onDone: onSaved,
  })
  const { values } = form
  const { technician } = values

  // An untouched promise is sent back just as it was stored, not rebuilt from the field's text. A
  // changed one is read as local time and sent in UTC: 18:00 at UTC+3 becomes 15:00Z. A cleared
  // field skips the conversion, because toISOString throws on an invalid date. The source sale
  // comes from the known record, as the form has no field for it.
  function submit(): void {
    void save.run({
      customer_id: values.customerId,
      customer_name: values.name,
      customer_phone: values.phone,
      device: values.device,
      serial: values.serial,
      problem: values.problem,
      accessories: values.accessories,
      diagnosis: values.diagnosis,
      technician_user_id: technician || null,
      estimate: parseNumber(values.estimate) ?? 0,
      promised_at:
        existing && values.promisedAt === promisedAtFirst
          ? existing.promised_at
          : values.promisedAt && new Date(values.promisedAt).toISOString(),
      is_warranty: values.isWarranty,
      source_sale_id: known.source_sale_id ?? null,
      source_invoice: values.sourceInvoice.trim() || null,
      notes: values.notes,
    })
  }

  const people = technicians.data ?? []
  // The select needs an option for the stored technician even when the list doesn't have that
  // person, or the field would have a value that matches no option.
  const isGone = technician !== '' && !people.some(({ user_id }) => user_id === technician)
  // Follows the warranty switch while the form is being filled in, but is used for new tickets
  // only.
  const title = values.isWarranty ? 'مطالبة ضمان جديدة' : 'تذكرة صيانة جديدة'
  // Focus starts on the customer, or on the device when a name is known already. The customer is
  // fixed once an existing ticket has both a registered customer and a deposit above 0. A serial
  // that fails the IMEI check gets a hint but isn't among the form's errors, so it doesn't stop
  // saving. The purchase invoice number is read-only when it came with a source sale.
  return (
    <FormDialog
      size="lg"
      title={existing ? `تعديل التذكرة ${existing.ticket_number}` : title}
      form={form}
      busy={save.busy}
      submitLabel={existing ? 'حفظ' : 'استلام الجهاز'}
      onClose={onClose}
      onSubmit={submit}
    >
      <CustomerOrNameFields
        autoFocus={!known.customer_name}
        customerId={values.customerId}
        name={values.name}
        phone={values.phone}
        error={form.errors.name || undefined}
        fixed={existing?.customer_id && existing.deposit > 0 ? 'عليه عربون لهذه التذكرة' : undefined}
        onChange={(patch) => form.set(patch)}
      />
      <div className="field-row gap-4 sm:grid-cols-2">
        <TextField
          label="الجهاز / المركبة *"
          autoFocus={Boolean(known.customer_name)}
          {...form.field('device')}
        />
        <TextField
          ltr
          label="السيريال / IMEI"
          hint={checkImeiLuhn(values.serial) ?? undefined}
          {...form.field('serial')}
        />
      </div>
      <TextAreaField rows={2} label="العطل المُبلَغ عنه" {...form.field('problem')} />
      <div className="field-row gap-4 sm:grid-cols-2">
        <TextField label="الملحقات المستلَمة (شاحن، غطاء…)" {...form.field('accessories')} />
        <SelectField
          names
          label="الفني"
          placeholder="بلا فني بعد"
          options={[
            ...people.map(({ user_id, display_name }) => ({
              value: user_id,
              label: display_name || user_id,
            })),
            // Who has left keeps the tickets that were theirs.
            ...(isGone
              ? [{ value: technician, label: withEnglish('لم يعد في الفريق', 'No longer on the team') }]
              : []),
          ]}
          {...form.field('technician')}
        />
        <AmountField label="التقدير المبدئي" hint={beforeTax} {...form.field('estimate')} />
        <DateTimeField
          label="موعد الوعد بالتسليم"
          value={values.promisedAt}
          onChange={(promisedAt) => form.set({ promisedAt })}
        />
      </div>
      {existing && <TextAreaField rows={2} label="التشخيص" {...form.field('diagnosis')} />}
      <div className="rounded-lg border border-border px-3.5 py-1.5">
        <ToggleSwitch
          icon="verified_user"
          label="مطالبة ضمان"
          hint="إصلاح ضمن الضمان — يُحصى في تقرير الضمانات؛ اربطها بفاتورة الشراء إن وُجدت"
          {...form.toggle('isWarranty')}
        />
        {values.isWarranty && (
          <TextField
            ltr
            className="py-2"
            label="رقم فاتورة الشراء الأصلية"
            readOnly={Boolean(known.source_sale_id)}
            {...form.field('sourceInvoice')}
          />
        )}
      </div>
      <TextAreaField rows={2} label="ملاحظات" {...form.field('notes')} />
    </FormDialog>
  )
}
