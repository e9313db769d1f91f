/*
 * Lists the appointments of a date range page by page, as table rows or cards, and offers what can
 * be done with each. `AppointmentsList` holds the filter, the page and the open dialog, while
 * `useRowActions` holds the server actions and returns a function that draws the buttons of one
 * row for both layouts. Status changes and deletions refresh the appointment queries that feed the
 * list. Billing instead leaves the visit for the till and goes there.
 */
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { allDatesRange, type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDate, formatTime } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import { withDoctorTitle } from '#src/domain/clinic/doctors.ts'
import { ensureCustomerForPatient, patientCalled } from '#src/domain/clinic/patients.ts'
import { useSoldHere } from '#src/domain/orders/paid-here.ts'
import { Button } from '#src/ui/button.tsx'
import { FilterBar } from '#src/ui/card.tsx'
import { confirmDialog } from '#src/ui/confirm.tsx'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { ActionsMenu } from '#src/ui/popover-menu.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { AppointmentDialog } from './appointment-dialog.tsx'
import {
  type Appointment,
  appointmentInvoiceNumber,
  appointmentStatuses,
  appointmentsService,
  isBillableAppointment,
} from './appointments.ts'
import { billAppointment } from './billing.ts'
import { appointmentQueries, useAppointmentsPage } from './use-patients.ts'

/**
 * `null` is closed, an object without `existing` adds an appointment, and one with it edits that
 * row.
 */
type OpenDialog = { existing?: Appointment } | null

export function AppointmentsList() {
  const list = useListState<{ date: DateRange }>({ date: allDatesRange })
  const { page, pageSize } = list
  const { date } = list.filters
  // A `patientId` of `null` leaves the patient out of the filter, so everyone's visits are listed.
  const query = useAppointmentsPage({ date, patientId: null, page, pageSize })
  const [dialog, setDialog] = useState<OpenDialog>(null)
  // Called once for the whole list, not per row, because it uses hooks and the number of rows
  // changes. Its busy flags are therefore shared by all rows.
  const actionsOf = useRowActions((existing) => setDialog({ existing }))
  return (
    <>
      <FilterBar>
        <DateRangePicker dense value={date} onChange={(next) => list.setFilter('date', next)} />
        <Button size="sm" variant="primary" icon="add" className="ms-auto" onClick={() => setDialog({})}>
          إضافة موعد
        </Button>
      </FilterBar>
      <ListBody
        query={query}
        rows={query.data?.rows}
        rowKey={({ id }) => id}
        columns={[
          ...columns,
          {
            key: 'actions',
            align: 'end',
            cell: (row) => <div className="flex items-center justify-end gap-1">{actionsOf(row)}</div>,
          },
        ]}
        card={(row) => (
          <RowCard
            title={<Name>{row.patient_name || '—'}</Name>}
            notes={
              <>
                <span className="num">{`${formatDate(row.scheduled_at)} ${formatTime(row.scheduled_at)}`}</span>
                <Badge {...appointmentStatuses.badge(row.status)} />
                <InvoiceOf row={row} />
              </>
            }
            actions={actionsOf(row)}
          />
        )}
        pager={{ ...list, total: query.data?.total ?? null }}
        empty={{
          icon: 'event',
          title: date.preset === 'all' ? 'لا توجد مواعيد' : `لا مواعيد ضمن ${dateRangeLabel(date)}`,
          hint: 'أضف موعداً جديداً من الزر أعلاه',
        }}
      />
      {dialog && <AppointmentDialog existing={dialog.existing} onClose={() => setDialog(null)} />}
    </>
  )
}

/**
 * Draws nothing while the visit has no invoice number. Shared by the card and the patient column.
 */
function InvoiceOf({ row }: { row: Appointment }) {
  const invoice = appointmentInvoiceNumber(row)
  return (
    invoice && (
      <span className="text-secondary text-xs">
        الفاتورة: <span className="num">{invoice}</span>
      </span>
    )
  )
}

/**
 * These depend on the row alone and so can stand outside the component. The actions column needs
 * its hooks and is added during render.
 */
const columns: DataTableColumn<Appointment>[] = [
  { key: 'time', header: 'الوقت', ltr: true, cell: (row) => <b>{formatTime(row.scheduled_at)}</b> },
  { key: 'date', header: 'التاريخ', ltr: true, cell: (row) => formatDate(row.scheduled_at) },
  {
    key: 'patient',
    header: 'المريض',
    // With `||` an empty name gives the dash as well, not just a missing one.
    cell: (row) => (
      <span className="flex min-w-0 flex-col">
        <span className="flex min-w-0">
          <Name className="font-semibold">{row.patient_name || '—'}</Name>
        </span>
        <InvoiceOf row={row} />
      </span>
    ),
  },
  {
    key: 'doctor',
    header: 'الطبيب',
    hideOnMobile: true,
    // Trimmed before the check, so a name of mere spaces gives the dash and not a title with
    // nobody behind it.
    cell: ({ doctor }) => (doctor?.trim() ? <Name>{withDoctorTitle(doctor.trim())}</Name> : '—'),
  },
  {
    key: 'service',
    header: 'الخدمة',
    hideOnMobile: true,
    cell: ({ service }) => (service ? <Name>{service}</Name> : '—'),
  },
  { key: 'status', header: 'الحالة', cell: (row) => <Badge {...appointmentStatuses.badge(row.status)} /> },
]

/** What can be done with an appointment, as buttons for its row. */
function useRowActions(edit: (appointment: Appointment) => void) {
  const api = useApi()
  const sold = useSoldHere()
  const navigate = useNavigate()
  // The appointment last sent to billing. `bill.busy` is one flag for the whole list, and this
  // tells whose button shows the spinner. It isn't cleared afterwards, since it counts only while
  // `bill.busy` is true.
  const [billing, setBilling] = useState<string | null>(null)
  // Unlike the two actions below, this one refreshes no appointments: `billAppointment` only
  // leaves a handoff and doesn't write to the appointment.
  const bill = useAction({
    async call(appointment: Appointment) {
      // Set before the first `await`, so the spinner is on the right row while the customer is
      // still being looked up.
      setBilling(appointment.id)
      // Without a customer of their own the patient is billed all the same.
      const { patient_id: id, patient_name: name, patients: linked } = appointment
      const named = name ? patientCalled(id, name, linked?.customer_id) : null
      // A failure is shown and then turned into `null`, which lets the billing go on without a
      // customer.
      const customerId = await ensureCustomerForPatient(api, id, named).catch((failure) => {
        toast.error(failure)
        return null
      })
      // Has to come after the customer is settled, because the id is written into the handoff.
      return billAppointment(api, appointment, customerId)
    },
    // The handoff is already written when this runs, so the till can find it on opening.
    // `matchedService` is false both when the appointment names no service and when no product
    // fits it; `service` chooses between the two texts.
    onDone({ matchedService }, { service }) {
      void navigate('/pos')
      if (matchedService) return
      void confirmDialog({
        title: 'أضف خدمة الموعد إلى السلة',
        body: service
          ? `لا يوجد صنف باسم «${service}» ليُضاف تلقائياً — اختر ما يقابله من الكاشير.`
          : 'لم تُحدَّد خدمة لهذا الموعد — اخترها من الكاشير.',
        confirmLabel: 'حسناً',
        notice: true,
      })
    },
  })
  const move = useAction({
    // Takes the whole row, because `setStatus` saves against the appointment as it was shown.
    call: ({ appointment, status }: { appointment: Appointment; status: string }) =>
      appointmentsService.setStatus(api, appointment, status),
    refresh: appointmentQueries,
  })
  const remove = useAction({
    call: ({ id }: Appointment) => appointmentsService.remove(api, id),
    confirm: () => ({
      title: 'تأكيد الحذف',
      body: 'هل تريد حذف هذا الموعد؟',
      confirmLabel: 'حذف',
      danger: true,
    }),
    refresh: appointmentQueries,
  })

  // A visit paid on this device can still look billable in its row, with `sale_id` at `null`,
  // until the sale is synced. That is why `sold` is checked too: the badge then takes the place of
  // the billing button, and the visit isn't billed a second time.
  return (appointment: Appointment) => (
    <>
      {sold.includes(appointment.id) && <Badge tone="primary">دُفع — بانتظار المزامنة</Badge>}
      {isBillableAppointment(appointment) && !sold.includes(appointment.id) && (
        <Button
          size="sm"
          icon="receipt"
          loading={bill.busy && billing === appointment.id}
          onClick={() => void bill.run(appointment)}
        >
          فوترة
        </Button>
      )}
      <ActionsMenu
        title="تغيير الحالة"
        actions={[
          { key: 'edit', label: 'تعديل الموعد' },
          ...appointmentStatuses.rows.map(({ key, label }, place) => ({
            key: `status:${key}`,
            label: `الحالة: ${label}`,
            disabled: key === appointment.status,
            divider: place === 0,
          })),
          { key: 'delete', label: 'حذف', danger: true, divider: true },
        ]}
        onSelect={(key) => {
          // The prefix keeps status keys apart from `edit` and `delete`: `status:arrived` is saved
          // as `arrived`. The last branch takes every other key, so a new kind of entry needs its
          // own branch before it, or its key would be saved as a status.
          if (key === 'edit') edit(appointment)
          else if (key === 'delete') void remove.run(appointment)
          else void move.run({ appointment, status: key.replace('status:', '') })
        }}
      />
    </>
  )
}
