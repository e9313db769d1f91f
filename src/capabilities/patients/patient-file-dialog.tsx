/*
 * Shows a patient's file in a modal: the personal details, the notes and below them the
 * appointments. The patient is fetched by id; the visits come from a paged query of their own,
 * which starts once the patient is found and `PatientFile` is drawn. Nothing is changed here, as
 * editing is left to the caller through `onEdit`.
 */
import { useQuery } from '@tanstack/react-query'
import { allDatesRange } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { withDoctorTitle } from '#src/domain/clinic/doctors.ts'
import { genderLabel, patientAge } from '#src/domain/clinic/patients.ts'
import { Button } from '#src/ui/button.tsx'
import { InfoRow, SectionHeading } from '#src/ui/card.tsx'
import { DotLine } from '#src/ui/dot-line.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { type Appointment, appointmentInvoiceNumber, appointmentStatuses } from './appointments.ts'
import { type Patient, patientsService } from './patients.ts'
import { useAppointmentsPage } from './use-patients.ts'

export interface PatientFileDialogProps {
  patientId: string
  onClose: () => void
  /**
   * Gets the patient as loaded here. The button that calls it isn't drawn before there is one.
   */
  onEdit: (patient: Patient) => void
}

export function PatientFileDialog({ patientId, onClose, onEdit }: PatientFileDialogProps) {
  const api = useApi()
  // Keyed by the id, so each patient's file has its own place in the cache.
  const query = useQuery({
    queryKey: queryKeys.one('patients', patientId),
    queryFn: () => patientsService.get(api, patientId),
  })
  // Empty while loading, after a failed first load and when nobody has that id. The title then
  // falls back to a general one, and `QueryBody` shows which case it is.
  const patient = query.data
  return (
    <Modal
      open
      size="lg"
      title={patient ? <Name>{patient.name}</Name> : 'ملف المريض'}
      onClose={onClose}
      footer={
        patient && (
          <Button variant="primary" icon="edit" onClick={() => onEdit(patient)}>
            تعديل
          </Button>
        )
      }
    >
      <QueryBody
        query={query}
        empty={(found) => !found && { icon: 'medical_information', title: 'لم يُعثر على المريض' }}
      >
        {(found) => found && <PatientFile patient={found} />}
      </QueryBody>
    </Modal>
  )
}

/**
 * A detail that is missing gets no row at all, rather than an empty one.
 */
function PatientFile({ patient }: { patient: Patient }) {
  // Compared with `null` below and not just tested for truth, because a baby's age of 0 must be
  // shown; `age && …` would drop the row and print a bare 0.
  const age = patientAge(patient.birth_date)
  return (
    <div className="flex flex-col gap-4">
      <div className="grid gap-x-8 sm:grid-cols-2">
        {patient.code && <InfoRow ltr label="الكود" value={patient.code} />}
        {patient.phone && <InfoRow ltr label="الهاتف" value={patient.phone} />}
        {patient.gender && <InfoRow label="الجنس" value={genderLabel(patient.gender)} />}
        {age !== null && <InfoRow label="العمر" value={`${age} سنة`} />}
        {patient.blood_type && <InfoRow ltr label="فصيلة الدم" value={patient.blood_type} />}
        {patient.allergies && (
          <InfoRow label="الحساسية" value={<Name>{patient.allergies}</Name>} tone="danger" />
        )}
      </div>
      {patient.notes && (
        <p translate="no" className="whitespace-pre-line text-secondary text-sm">
          {patient.notes}
        </p>
      )}
      <SectionHeading>سجل المواعيد</SectionHeading>
      <Visits patientId={patient.id} />
    </div>
  )
}

function Visits({ patientId }: { patientId: string }) {
  // The page number belongs to this list alone, with ten visits to a page.
  const list = useListState({}, { pageSize: 10 })
  const { page, pageSize } = list
  // The patient is the only filter here, so all dates are asked for, coming visits included.
  const query = useAppointmentsPage({ patientId, date: allDatesRange, page, pageSize })
  // Zero until the first page has arrived. The pager is passed on only when there is more than one
  // page: 10 visits go without, 11 get one.
  const total = query.data?.total ?? 0
  return (
    <ListBody
      query={query}
      rows={query.data?.rows}
      rowKey={({ id }) => id}
      card={(visit) => <Visit visit={visit} />}
      {...(total > pageSize && { pager: { page, pageSize, setPage: list.setPage, total } })}
      empty={{ icon: 'event', title: 'لا مواعيد سابقة لهذا المريض' }}
    />
  )
}

function Visit({ visit }: { visit: Appointment }) {
  // Trimmed first, so that a name of mere spaces counts as no doctor and isn't shown as a title
  // alone.
  const doctor = visit.doctor?.trim()
  const invoice = appointmentInvoiceNumber(visit)
  return (
    <div className="flex items-center gap-3">
      <div className="min-w-0 flex-1">
        <b className="num text-sm">{formatDateTime(visit.scheduled_at)}</b>
        <DotLine>
          {doctor && <Name key="doctor">{withDoctorTitle(doctor)}</Name>}
          {visit.service && <Name key="service">{visit.service}</Name>}
          {invoice && (
            <span key="invoice">
              الفاتورة: <span className="num">{invoice}</span>
            </span>
          )}
        </DotLine>
      </div>
      <Badge {...appointmentStatuses.badge(visit.status)} />
    </div>
  )
}
