/*
 * Lists the store's doctors page by page as cards, with search, a filter by state, and ways to
 * add, edit and delete. The list state holds search, page and filter and feeds the query, whose
 * rows and total go back into the list and its pager. The cards change nothing by themselves: they
 * report edits and deletions to the tab, which owns the dialog and the delete action.
 */
import { useState } from 'react'
import { useApi } from '#src/core/runtime.tsx'
import { Button, IconButton } from '#src/ui/button.tsx'
import { FilterBar } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { DotLine } from '#src/ui/dot-line.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { addDoctorText, DoctorDialog } from './doctor-dialog.tsx'
import { type Doctor, doctorsService } from './doctors.ts'
import { commissionBaseLabel } from './settings.ts'
import { doctorQueries, useDoctorsPage } from './use-doctors.ts'

/**
 * Null is closed, an empty object adds a doctor, and one with existing edits that doctor. The
 * dialog is mounted only while this isn't null, so each opening begins with a fresh form.
 */
type OpenDialog = { existing?: Doctor } | null

export function DoctorsListTab() {
  const api = useApi()
  // Inactive doctors are left out until the user asks for all.
  const list = useListState<{ shown: 'active' | 'all' }>({ shown: 'active' })
  const { search, page, pageSize, filters } = list
  // A false isActive doesn't ask for the inactive ones: it drops the condition, so 'all' lists
  // both kinds, the active first.
  const query = useDoctorsPage({ search, page, pageSize, isActive: filters.shown === 'active' })
  const [dialog, setDialog] = useState<OpenDialog>(null)
  // Appointments and prescriptions are refreshed too, because a deletion detaches them from the
  // doctor, as the confirmation warns; lists of them loaded earlier could otherwise still show the
  // link.
  const remove = useAction({
    call: ({ id }: Doctor) => doctorsService.remove(api, id),
    confirm: ({ name }) => ({
      title: 'تأكيد الحذف',
      body: `هل تريد حذف الطبيب "${name}"؟\nتبقى فواتيره باسمه، وتُفكّ مواعيده ووصفاته عنه، وتخرج عمولته التي لم تُصرف من التقرير. لا يمكن التراجع.`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    refresh: [...doctorQueries, ['appointments'], ['prescriptions']],
  })
  return (
    <>
      <FilterBar>
        <SearchInput
          value={search}
          onChange={list.setSearch}
          placeholder="ابحث بالاسم أو التخصص أو الهاتف..."
          className="min-w-44 flex-1 md:max-w-96"
        />
        <FilterChips
          label="الأطباء"
          options={[
            { value: 'active' as const, label: 'النشطون' },
            { value: 'all' as const, label: 'الكل' },
          ]}
          value={filters.shown}
          onChange={(shown) => list.setFilter('shown', shown)}
        />
        <Button size="sm" variant="primary" icon="plus" className="ms-auto" onClick={() => setDialog({})}>
          {addDoctorText()}
        </Button>
      </FilterBar>
      <ListBody
        query={query}
        rows={query.data?.rows}
        rowKey={({ id }) => id}
        cardsClassName="xl:grid-cols-2"
        card={(doctor) => (
          <DoctorCard
            doctor={doctor}
            onEdit={() => setDialog({ existing: doctor })}
            onDelete={() => void remove.run(doctor)}
          />
        )}
        pager={{ ...list, total: query.data?.total ?? null }}
        empty={
          search
            ? { icon: 'medical_services', title: 'لا نتائج مطابقة', hint: 'جرّب كلمة بحث أخرى' }
            : {
                icon: 'medical_services',
                title: 'لا يوجد أطباء بعد',
                hint: 'أضف أول طبيب من الزر أعلاه — تُربط به المواعيد والفواتير وتُحسب عمولته',
              }
        }
      />
      {dialog && <DoctorDialog existing={dialog.existing} onClose={() => setDialog(null)} />}
    </>
  )
}

/**
 * The callbacks take no argument, as the tab has already bound them to this doctor.
 */
interface DoctorCardProps {
  doctor: Doctor
  onEdit: () => void
  onDelete: () => void
}

/**
 * An inactive doctor gets a muted circle and a badge, and specialty and phone are left out when
 * null. The percentage and its base are shown even at 0%, and a note follows them when the
 * commission is limited to services.
 */
function DoctorCard({ doctor, onEdit, onDelete }: DoctorCardProps) {
  const { name, specialty, phone, commission_pct, commission_base, commission_scope } = doctor
  return (
    <div className="flex items-center gap-3">
      <span
        className={classNames(
          'flex size-10 shrink-0 items-center justify-center rounded-full',
          doctor.is_active ? 'bg-accent-light text-accent-ink' : 'bg-surface-variant text-secondary',
        )}
      >
        <Icon name="medical_services" size={20} />
      </span>
      <div className="min-w-0 flex-1">
        <div className="flex min-w-0 items-center gap-2">
          <Name className="font-bold text-sm">{name}</Name>
          {!doctor.is_active && <Badge>غير نشط</Badge>}
        </div>
        <DotLine wraps>
          {specialty && <Name>{specialty}</Name>}
          {phone && <span className="num">{phone}</span>}
          <span>{`عمولة ${commission_pct}% — ${commissionBaseLabel(commission_base)}`}</span>
          {commission_scope === 'services' && <span>الخدمات فقط</span>}
        </DotLine>
      </div>
      <IconButton icon="edit" title="تعديل" onClick={onEdit} />
      <IconButton icon="trash" title="حذف" tone="danger" onClick={onDelete} />
    </div>
  )
}
