/*
 * Asks for a category's name, then either renames the given category or creates a new one. The
 * form makes that choice by whether it was handed a record, and its titles and button follow the
 * same test.
 */
import { useApi } from '#src/core/runtime.tsx'
import { categoriesApi } from '#src/domain/catalogue/categories.ts'
import type { CategoryRecord } from '#src/domain/catalogue/records.ts'
import { TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { useAction } from '#src/ui/use-action.ts'

export interface CategoryNameDialogProps {
  /** Null for a new one. */
  category: CategoryRecord | null
  onClose: () => void
}

/**
 * The first argument has to match the name of the prop that carries the record. CategoryForm can
 * be used above its declaration because function declarations are hoisted; as a const arrow it
 * would fail while the module loads.
 */
export const CategoryNameDialog = openedAnew('category', categoriesApi.get, CategoryForm)

function CategoryForm({ category, onClose }: CategoryNameDialogProps) {
  const api = useApi()
  // A name of spaces alone counts as missing; any other name yields false, which stands for no
  // error.
  const form = useForm({ name: category?.name ?? '' }, ({ name }) => ({
    name: name.trim() === '' && 'هذا الحقل مطلوب',
  }))
  const save = useAction({
    async call(name: string, key) {
      if (category) return categoriesApi.save(api, category, { name })
      // Checked before creating, since throwing here keeps the create call from being made.
      if (await categoriesApi.nameExists(api, name, key)) throw new Error('يوجد قسم بنفس الاسم')
      return categoriesApi.create(api, name, key)
    },
    // Products and the till's tabs show the name as well.
    refresh: [['categories'], ['pos-categories'], ['products']],
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title={category ? 'تعديل القسم' : 'إضافة قسم'}
      form={form}
      busy={save.busy}
      onSubmit={() => save.run(form.values.name.trim())}
      onClose={onClose}
      submitLabel={category ? 'حفظ' : 'إضافة'}
    >
      <TextField autoFocus label="اسم القسم *" {...form.field('name')} />
    </FormDialog>
  )
}
