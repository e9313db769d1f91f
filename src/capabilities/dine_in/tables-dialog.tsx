/*
 * Lists the dining tables and lets the user add, edit and delete them. One piece of state decides
 * what is on screen: the list, or the form for a new or an existing table, which takes the list's
 * place and gives it back on closing. Saving and deleting both run through useAction and name the
 * same queries for refresh, so the form has nothing to hand back to the list.
 */
import { useState } from 'react'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { DiningTable } from '#src/domain/orders/records.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { diningService, orderQueries, useDiningTables } from './dining-service.ts'

export function TablesManagerDialog({ onClose }: { onClose: () => void }) {
  const api = useApi()
  const tables = useDiningTables()
  // Null shows the list, 'new' an empty form, and a table the form filled with its values.
  const [target, setTarget] = useState<DiningTable | 'new' | null>(null)
  // A single action serves all rows, so while one deletion runs its busy flag turns off the delete
  // button of every row and is passed to the modal too. The confirmation gets the same table as
  // the call, which is how it can show the name.
  const remove = useAction({
    call: (table: DiningTable) => diningService.deleteTable(api, table.id),
    confirm: (table) => ({
      title: 'حذف الطاولة',
      body: `هل تريد حذف طاولة "${table.name}"؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    refresh: orderQueries,
  })
  // Must stay below the hooks: React needs the same hooks in the same order on each render,
  // whether the list or the form is shown.
  if (target) {
    const existing = target === 'new' ? undefined : target
    return <TableFormDialog existing={existing} onClose={() => setTarget(null)} />
  }
  return (
    <Modal
      open
      onClose={onClose}
      busy={remove.busy}
      title="إدارة الطاولات"
      footer={
        <>
          <Button onClick={onClose}>إغلاق</Button>
          <Button variant="primary" icon="add" onClick={() => setTarget('new')}>
            إضافة طاولة
          </Button>
        </>
      }
    >
      <QueryBody query={tables} empty={(list) => list.length === 0 && { title: 'لا توجد طاولات بعد' }}>
        {(list) => (
          <ul className="flex flex-col divide-y divide-border">
            {list.map((table) => (
              <li key={table.id} className="flex min-h-14 items-center gap-3 py-1.5">
                <Icon name="table_restaurant" size={20} className="shrink-0 text-secondary" />
                <span className="flex min-w-0 flex-1 flex-col">
                  <Name className="font-bold">{table.name}</Name>
                  <span className="flex gap-1 text-secondary text-xs">
                    {table.zone ? <Name>{table.zone}</Name> : <span>بلا منطقة</span>}
                    <span>{`· ${table.seats} مقاعد`}</span>
                  </span>
                </span>
                <IconButton icon="edit" title="تعديل" onClick={() => setTarget(table)} />
                <IconButton
                  icon="trash"
                  title="حذف"
                  tone="danger"
                  disabled={remove.busy}
                  onClick={() => void remove.run(table)}
                />
              </li>
            ))}
          </ul>
        )}
      </QueryBody>
    </Modal>
  )
}

/**
 * Built while the module loads, which works because TableForm is a function declaration and so is
 * hoisted; a const further down would not be initialised yet.
 */
const TableFormDialog = openedAnew('existing', diningService.table, TableForm)

function TableForm({
  existing: known,
  onClose,
}: {
  existing?: DiningTable | null | undefined
  onClose: () => void
}) {
  const api = useApi()
  // The fields hold text, so the seats become a string here and a number again on saving. The
  // second function gives a message for a blank name and false otherwise.
  const form = useForm(
    { name: known?.name ?? '', zone: known?.zone ?? '', seats: String(known?.seats ?? 4) },
    ({ name }) => ({ name: !name.trim() && 'أدخل اسم الطاولة' }),
  )
  const save = useAction({
    call: async ({ name, zone, seats }: typeof form.values, id) => {
      // Seats end up whole and at least 1: 2.6 becomes 3, 0 becomes 1, and 4 is used when
      // parseNumber gives null. A blank zone is sent as null, which the list shows as having no
      // area.
      const table = {
        name: name.trim(),
        zone: zone.trim() || null,
        seats: Math.max(1, Math.round(parseNumber(seats) ?? 4)),
      }
      // The id that the action hands in is for a new table; an existing one is saved against the
      // record the form was opened with.
      if (known) await diningService.saveTable(api, known, table)
      else await diningService.addTable(api, table, id)
    },
    refresh: orderQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title={known ? 'تعديل الطاولة' : 'إضافة طاولة'}
      form={form}
      busy={save.busy}
      onClose={onClose}
      onSubmit={() => save.run(form.values)}
    >
      <TextField autoFocus label="اسم/رقم الطاولة" {...form.field('name')} />
      <TextField
        label="المنطقة (اختياري)"
        hint="الصالة، الخارجية، العائلات… — تُجمَّع الطاولات بها في الخريطة"
        {...form.field('zone')}
      />
      <QuantityField label="عدد المقاعد" inputMode="numeric" {...form.field('seats')} />
    </FormDialog>
  )
}
