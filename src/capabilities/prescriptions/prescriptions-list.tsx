/*
 * Shows the prescriptions page by page, with search, date and status filters, and offers what can
 * be done with each of them. One dialog state serves the whole view: the new button, a click on a
 * row and the row menu set it, and closing puts it back to null. The row actions are built once by
 * useRowActions and drawn both in the table and on the cards. Dispensing finds a customer for the
 * patient, hands the prescription to the till and goes there, while cancelling, restoring and
 * deleting refresh the prescription queries.
 */
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { allDatesRange } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { useApi } from '#src/core/runtime.tsx'
import { withDoctorTitle } from '#src/domain/clinic/doctors.ts'
import { ensureCustomerForPatient, patientCalled } from '#src/domain/clinic/patients.ts'
import { usePosTaxSettings } from '#src/domain/settings/pos-settings.ts'
import { Button } from '#src/ui/button.tsx'
import { FilterBar } from '#src/ui/card.tsx'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { DotLine } from '#src/ui/dot-line.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { ActionsMenu, type MenuAction } from '#src/ui/popover-menu.tsx'
import { printDocumentHtml } from '#src/ui/report-print.ts'
import { RowCard } from '#src/ui/row-card.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { sendPrescriptionToTill } from './cart-prescription.ts'
import { PrescriptionDetailDialog } from './prescription-detail.tsx'
import { PrescriptionDialog } from './prescription-dialog.tsx'
import {
  isDispensable,
  type Prescription,
  type PrescriptionFilter,
  prescriptionInvoiceNumber,
  prescriptionStatuses,
  prescriptionsService,
} from './prescriptions.ts'
import { dosageLabelsFromPrescription, dosageLabelsHtml, rxPrintHtml } from './prints.ts'
import { prescriptionQueries, usePrescriptionsPage } from './use-prescriptions.ts'

/**
 * Null means that nothing is open. An edit without existing is a new prescription. Being one
 * value, it can't have the form and the details open together.
 */
type OpenDialog = { kind: 'edit'; existing?: Prescription } | { kind: 'detail'; rx: Prescription } | null

export function PrescriptionsListView() {
  const list = useListState<Pick<PrescriptionFilter, 'status' | 'date'>>({
    status: 'all',
    date: allDatesRange,
  })
  const { search, page, pageSize } = list
  const { status, date } = list.filters
  // The search is trimmed here, so a space typed at the end doesn't ask for a different page of
  // results.
  const query = usePrescriptionsPage({ status, date, search: search.trim(), page, pageSize })
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const print = usePrints()
  // The hooks behind the actions run once for the view; actionsOf itself is then called for each
  // row.
  const actionsOf = useRowActions(setDialog, print)
  return (
    <>
      <FilterBar>
        <SearchInput
          value={search}
          onChange={list.setSearch}
          placeholder="ابحث برقم الوصفة أو المريض أو الطبيب..."
          aria-label="بحث"
          className="min-w-44 flex-1 md:max-w-96"
        />
        <DateRangePicker dense value={date} onChange={(next) => list.setFilter('date', next)} />
        <FilterChips
          label="فلتر الحالة"
          options={prescriptionStatuses.filters()}
          value={status}
          onChange={(next) => list.setFilter('status', next)}
        />
        <Button
          size="sm"
          variant="primary"
          icon="add"
          className="ms-auto"
          onClick={() => setDialog({ kind: 'edit' })}
        >
          {withEnglish('وصفة جديدة', 'New prescription')}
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
            // Added here rather than in the shared columns below, because the cell needs actionsOf
            // from this render.
            cell: (rx) => <div className="flex items-center justify-end gap-1">{actionsOf(rx)}</div>,
          },
        ]}
        card={(rx) => (
          <RowCard
            title={<Name>{rx.patient_name || '—'}</Name>}
            notes={
              <>
                <span className="num">{rx.rx_number}</span>
                <Badge {...prescriptionStatuses.badge(rx.status)} />
                <span className="num">{prescriptionInvoiceNumber(rx)}</span>
                <span>{`${rx.items.length} دواء`}</span>
              </>
            }
            actions={actionsOf(rx)}
          />
        )}
        onRowClick={(rx) => setDialog({ kind: 'detail', rx })}
        pager={{ ...list, total: query.data?.total ?? null }}
        empty={{
          icon: 'medication',
          title: status === 'all' && !search.trim() ? 'لا توجد وصفات بعد' : 'لا وصفات مطابقة',
          hint: 'أصدر وصفة جديدة من الزر أعلاه ثم «صرف» لتحويلها إلى فاتورة',
        }}
      />
      {dialog?.kind === 'edit' && (
        <PrescriptionDialog existing={dialog.existing} onClose={() => setDialog(null)} />
      )}
      {dialog?.kind === 'detail' && (
        <PrescriptionDetailDialog
          rx={dialog.rx}
          onClose={() => setDialog(null)}
          onPrint={print.prescription}
          onLabels={print.labels}
        />
      )}
    </>
  )
}

/**
 * The invoice number comes from the joined sale, so it is missing until the prescription is linked
 * to one, and then only the badge is shown.
 */
function Status({ rx }: { rx: Prescription }) {
  const invoice = prescriptionInvoiceNumber(rx)
  return (
    <span className="inline-flex flex-col items-start">
      <Badge {...prescriptionStatuses.badge(rx.status)} />
      {invoice && <span className="num text-2xs text-secondary">{invoice}</span>}
    </span>
  )
}

const columns: readonly DataTableColumn<Prescription>[] = [
  { key: 'number', header: 'الرقم', ltr: true, cell: ({ rx_number }) => <b>{rx_number ?? '—'}</b> },
  { key: 'date', header: 'التاريخ', ltr: true, cell: ({ created_at }) => formatDate(created_at) },
  {
    key: 'patient',
    header: 'المريض',
    // A doctor's name that is blank after trimming is left out, and the count of medicines then
    // stands alone.
    cell: ({ patient_name, doctor_name, items }) => (
      <span className="flex min-w-0 flex-col items-start">
        <Name className="font-semibold">{patient_name || '—'}</Name>
        <DotLine>
          {doctor_name?.trim() && <Name>{withDoctorTitle(doctor_name.trim())}</Name>}
          <span>{`${items.length} دواء`}</span>
        </DotLine>
      </span>
    ),
  },
  {
    key: 'diagnosis',
    header: 'التشخيص',
    cell: ({ diagnosis }) => (diagnosis ? <Name joined>{diagnosis}</Name> : '—'),
  },
  { key: 'status', header: 'الحالة', cell: (rx) => <Status rx={rx} /> },
]

/**
 * Both the row menu and the detail dialog print through these two functions, so the paper is the
 * same from either place.
 */
function usePrints() {
  const { businessName } = usePosTaxSettings()
  return {
    prescription: (rx: Prescription) => void printDocumentHtml(rxPrintHtml(rx, { businessName })),
    // Works in two steps: the items become label data, which is then laid out as HTML with the
    // business name.
    labels: (rx: Prescription) =>
      void printDocumentHtml(dosageLabelsHtml(dosageLabelsFromPrescription(rx), { businessName })),
  }
}

/**
 * The menu depends on the status. A draft can be edited, cancelled or deleted, a cancelled one
 * restored to draft or deleted, and a dispensed one only viewed and printed. Labels are disabled
 * without medicines, as there would be nothing to print. The keys 'cancelled' and 'draft' are also
 * the statuses that choose passes on, so renaming them changes what is written.
 */
const actionsFor = ({ status, items }: Prescription): MenuAction[] => [
  { key: 'detail', label: 'التفاصيل' },
  { key: 'print', label: 'طباعة الوصفة' },
  { key: 'labels', label: 'ملصقات الجرعة', disabled: items.length === 0 },
  ...(status === 'draft'
    ? [
        { key: 'edit', label: 'تعديل', divider: true },
        { key: 'cancelled', label: 'إلغاء الوصفة', danger: true },
      ]
    : []),
  ...(status === 'cancelled' ? [{ key: 'draft', label: 'إعادة إلى مسودة', divider: true }] : []),
  ...(status === 'dispensed' ? [] : [{ key: 'delete', label: 'حذف', danger: true, divider: true }]),
]

/** What can be done with a prescription, as buttons for its row. */
function useRowActions(open: (dialog: OpenDialog) => void, print: ReturnType<typeof usePrints>) {
  const api = useApi()
  const navigate = useNavigate()
  // All rows share one dispense action and therefore one busy flag. The id tells which row's
  // button has to show the loading state.
  const [dispensing, setDispensing] = useState<string | null>(null)
  const dispense = useAction({
    async call(rx: Prescription) {
      setDispensing(rx.id)
      // Without a customer of their own the patient gets their medicines all the same.
      const { patient_id: id, patient_name: name, patients: linked } = rx
      // Passes on what the row already knows: the patient's name and the customer linked to them.
      // Without an id or a name it is null, and ensureCustomerForPatient gets the id alone.
      const named = id && name ? patientCalled(id, name, linked?.customer_id) : null
      // A prescription with only a typed name has no patient_id, so no customer is looked for. If
      // the lookup fails, the failure is shown and null goes on to the till, so the failure
      // doesn't stop the dispensing.
      const customerId =
        id &&
        (await ensureCustomerForPatient(api, id, named).catch((failure) => {
          toast.error(failure)
          return null
        }))
      return sendPrescriptionToTill(api, rx, customerId)
    },
    onDone({ missing }) {
      // Medicines that the till doesn't have are named in a warning, but the way to the till goes
      // on with the rest.
      if (missing.length > 0) toast.warning(`أصناف غير متاحة في الكاشير: ${missing.join('، ')}`)
      void navigate('/pos')
    },
  })
  // The whole row is passed because setStatus writes only while the stored status is still the one
  // in rx. If another device has dispensed it meanwhile, the write matches no row and fails
  // instead of overwriting.
  const move = useAction({
    call: ({ rx, status }: { rx: Prescription; status: 'draft' | 'cancelled' }) =>
      prescriptionsService.setStatus(api, rx, status),
    refresh: prescriptionQueries,
  })
  const remove = useAction({
    call: (rx: Prescription) => prescriptionsService.remove(api, rx),
    // The prescription number stands in the question, so that whoever confirms can see which one
    // is meant; without a number the sentence simply goes without it.
    confirm: ({ rx_number }) => ({
      title: 'تأكيد الحذف',
      body: `هل تريد حذف الوصفة ${rx_number ?? ''}؟ لا يمكن التراجع.`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    refresh: prescriptionQueries,
  })

  // Maps the key of a menu entry to its action. A new entry in actionsFor needs a branch here,
  // since an unknown key does nothing.
  function choose(key: string, rx: Prescription): void {
    if (key === 'detail') open({ kind: 'detail', rx })
    else if (key === 'print') print.prescription(rx)
    else if (key === 'labels') print.labels(rx)
    else if (key === 'edit') open({ kind: 'edit', existing: rx })
    else if (key === 'delete') void remove.run(rx)
    else if (key === 'draft' || key === 'cancelled') void move.run({ rx, status: key })
  }

  // A plain function called once per row, not a component, so no hook may be used inside it. The
  // dispense button appears for a draft with at least one medicine.
  return (rx: Prescription) => (
    <>
      {isDispensable(rx) && (
        <Button
          size="sm"
          icon="point_of_sale"
          loading={dispense.busy && dispensing === rx.id}
          onClick={(event) => {
            // Keeps the click from reaching the row, whose own click opens the details.
            event.stopPropagation()
            void dispense.run(rx)
          }}
        >
          {withEnglish('صرف', 'Dispense')}
        </Button>
      )}
      <ActionsMenu title="خيارات الوصفة" actions={actionsFor(rx)} onSelect={(key) => choose(key, rx)} />
    </>
  )
}
