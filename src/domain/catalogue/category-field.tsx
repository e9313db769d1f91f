import { useState } from 'react'
import { useRouteAccess } from '#src/access/use-access.ts'
import { Button } from '#src/ui/button.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { useCategories } from './categories.ts'
import { QuickCategoryDialog } from './quick-category-dialog.tsx'

export interface CategoryFieldProps {
  label: string
  /** The identifier; empty for none. */
  value: string
  onChange: (id: string) => void
  /** On the button that makes a new one. */
  newLabel?: string
}

/** Chooses a category, or makes a new one and chooses that. */
export function CategoryField({ label, value, onChange, newLabel = 'قسم جديد' }: CategoryFieldProps) {
  const { data: categories = [] } = useCategories()
  // Without its own one, a product would seem to have none, and could not be freed of it.
  const offered = categories.filter(({ id, is_active }) => is_active || id === value)
  const mayCreate = useRouteAccess()('/categories').allowed
  const [creating, setCreating] = useState(false)
  return (
    <div className="flex min-w-0 items-end gap-2">
      <SelectField
        className="flex-1"
        label={label}
        names
        value={value}
        onChange={(event) => onChange(event.target.value)}
        placeholder="بدون قسم"
        options={offered.map(({ id, name }) => ({ value: id, label: name }))}
      />
      {mayCreate && (
        <Button icon="plus" title="إنشاء قسم جديد" onClick={() => setCreating(true)}>
          {newLabel}
        </Button>
      )}
      <QuickCategoryDialog
        open={creating}
        onClose={() => setCreating(false)}
        onCreated={({ id }) => onChange(id)}
      />
    </div>
  )
}
