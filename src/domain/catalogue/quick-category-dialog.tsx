/*
 * Shows a small form that creates a category and hands it to the form behind it. The name is
 * trimmed and checked against the existing ones first; a name in use keeps the dialog open with an
 * error on the field, while a created category goes to onCreated before onClose is called.
 */
import { useState } from 'react'
import { useApi } from '#src/core/runtime.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { categoriesApi } from './categories.ts'
import type { CategoryRecord } from './records.ts'

export type QuickCategoryDialogProps = {
  open: boolean
  onClose: () => void
  onCreated: (category: CategoryRecord) => void
}

/** Makes a category without leaving the form at hand. */
export function QuickCategoryDialog({ open, ...rest }: QuickCategoryDialogProps) {
  // Mounted only while open, so each opening starts with an empty name and no old error.
  return open ? <OpenDialog {...rest} /> : null
}

function OpenDialog({ onClose, onCreated }: Omit<QuickCategoryDialogProps, 'open'>) {
  const api = useApi()
  const [taken, setTaken] = useState(false)
  // A name of nothing but spaces counts as empty; false means no error.
  const form = useForm({ name: '' }, ({ name }) => ({ name: name.trim() === '' && 'أدخل اسم القسم' }))
  const save = useAction({
    async call(name: string, key) {
      // Null stands for a name already in use. It is not a failure: success then gives no message,
      // and onDone marks the field.
      if (await categoriesApi.nameExists(api, name, key)) return null
      return categoriesApi.create(api, name, key)
    },
    success: (category) => category && `تمت إضافة القسم «${category.name}»`,
    refresh: [['categories'], ['pos-categories']],
    onDone(category) {
      // Returns before onClose, so the typed name stays there to be corrected.
      if (!category) return setTaken(true)
      onCreated(category)
      onClose()
    },
  })
  const name = form.field('name')
  return (
    <FormDialog
      size="sm"
      title={
        <span className="flex items-center gap-2">
          <Icon name="category" /> إضافة قسم جديد
        </span>
      }
      form={form}
      busy={save.busy}
      onSubmit={() => save.run(form.values.name.trim())}
      onClose={() => !save.busy && onClose()}
      submitLabel="حفظ القسم"
    >
      <TextField
        autoFocus
        label="اسم القسم"
        placeholder="مثال: مشروبات، معلبات، عطور..."
        {...name}
        error={name.error ?? (taken ? 'يوجد قسم بنفس الاسم مسبقاً' : undefined)}
        onChange={(event) => {
          // The error was about the previous text, so it goes with the first change.
          setTaken(false)
          name.onChange(event)
        }}
      />
    </FormDialog>
  )
}
