/*
 * Asks for a template's new name, starting from the present one, and hands it to onRename without
 * outer spaces.
 */
import { TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'

interface RenameDialogProps {
  name: string
  onClose: () => void
  onRename: (name: string) => void
}

export function RenameDialog({ name, onClose, onRename }: RenameDialogProps) {
  const form = useForm({ name })
  // A name of nothing but spaces becomes '', and submitting then calls nothing.
  const wanted = form.values.name.trim()
  return (
    <FormDialog
      title="اسم القالب"
      size="sm"
      form={form}
      onClose={onClose}
      onSubmit={() => wanted && onRename(wanted)}
    >
      <TextField label="الاسم" autoFocus {...form.field('name')} />
    </FormDialog>
  )
}
