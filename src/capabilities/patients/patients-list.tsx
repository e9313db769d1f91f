/*
 * Shows a searchable, paged list of patients and opens the dialogs to add, edit and view one.
 * Search text, page and page size come from the shared list state and feed the query, whose rows
 * and total go to the list body and its pager. Which dialog is open depends on two sources: local
 * state and the `patient` parameter of the address, so that a link can lead straight to a
 * patient's file. `show` keeps the two in step, and the dialogs here open, switch and close
 * through it.
 */
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { useApi } from '#src/core/runtime.tsx'
import { Initial } from '#src/domain/clinic/initial.tsx'
import { PatientFacts } from '#src/domain/clinic/patient-facts.tsx'
import { Button, IconButton } from '#src/ui/button.tsx'
import { FilterBar } from '#src/ui/card.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { PatientDialog } from './patient-dialog.tsx'
import { PatientFileDialog } from './patient-file-dialog.tsx'
import { type Patient, patientsService } from './patients.ts'
import { patientQueries, usePatientsPage } from './use-patients.ts'

/**
 * `edit` without `existing` is the form for a new patient. `file` holds no more than the id, just
 * as the address does.
 */
type OpenDialog = { kind: 'edit'; existing?: Patient } | { kind: 'file'; id: string } | null

export function PatientsList() {
  const api = useApi()
  const [params, setParams] = useSearchParams()
  const list = useListState()
  const { search, page, pageSize } = list
  const query = usePatientsPage({ search, page, pageSize })
  const [dialog, setDialog] = useState<OpenDialog>(null)
  // Local state wins over the address. With `?patient=7` and no dialog open, the file of 7 shows;
  // once the edit dialog opens this is null, so the two dialogs never stand open together.
  const fileId = dialog?.kind === 'file' ? dialog.id : dialog ? null : params.get('patient')
  // Takes the whole patient: the call needs the id, the question needs the name.
  const remove = useAction({
    call: ({ id }: Patient) => patientsService.remove(api, id),
    confirm: ({ name }) => ({
      title: 'تأكيد الحذف',
      body: `هل تريد حذف المريض "${name}"؟\nسيتم حذف كل مواعيده أيضاً. لا يمكن التراجع عن هذا الإجراء.`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    refresh: patientQueries,
  })

  // Drops `patient` from the address as well. If it stayed, closing would set `dialog` to null,
  // `fileId` would fall back to the parameter and the file would be open again.
  function show(next: OpenDialog): void {
    setDialog(next)
    if (!params.has('patient')) return
    // A copy, so that the router's own object is not changed and other parameters survive.
    const rest = new URLSearchParams(params)
    rest.delete('patient')
    // Replaces the history entry, so that going back does not land on the address that opens the
    // file.
    setParams(rest, { replace: true })
  }

  return (
    <>
      <FilterBar>
        <SearchInput
          value={search}
          onChange={list.setSearch}
          placeholder="ابحث بالاسم أو الهاتف أو الكود..."
          aria-label="بحث عن مريض"
          className="min-w-44 flex-1 md:max-w-96"
        />
        <Button
          size="sm"
          variant="primary"
          icon="person_add"
          className="ms-auto"
          onClick={() => show({ kind: 'edit' })}
        >
          إضافة مريض
        </Button>
      </FilterBar>
      <ListBody
        query={query}
        rows={query.data?.rows}
        rowKey={({ id }) => id}
        cardsClassName="xl:grid-cols-2"
        card={(patient) => (
          <div className="flex items-center gap-3">
            <Initial name={patient.name} />
            <div className="min-w-0 flex-1">
              <div className="flex min-w-0">
                <Name className="font-bold text-sm">{patient.name}</Name>
              </div>
              <PatientFacts patient={patient}>
                {patient.blood_type && <span className="num">{patient.blood_type}</span>}
              </PatientFacts>
            </div>
            <IconButton icon="edit" title="تعديل" onClick={() => show({ kind: 'edit', existing: patient })} />
            <IconButton icon="trash" title="حذف" tone="danger" onClick={() => void remove.run(patient)} />
          </div>
        )}
        onRowClick={({ id }) => show({ kind: 'file', id })}
        pager={{ ...list, total: query.data?.total ?? null }}
        empty={
          search
            ? { icon: 'medical_information', title: 'لا نتائج مطابقة', hint: 'جرّب كلمة بحث أخرى' }
            : {
                icon: 'medical_information',
                title: 'لا يوجد مرضى بعد',
                hint: 'أضف أول مريض من الزر أعلاه',
              }
        }
      />
      {dialog?.kind === 'edit' && <PatientDialog existing={dialog.existing} onClose={() => show(null)} />}
      {fileId && (
        <PatientFileDialog
          key={fileId}
          patientId={fileId}
          onClose={() => show(null)}
          onEdit={(existing) => show({ kind: 'edit', existing })}
        />
      )}
    </>
  )
}
