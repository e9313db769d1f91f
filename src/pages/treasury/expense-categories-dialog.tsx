/*
 * Lists the expense categories and lets the user add or remove one. A change is handed over as a
 * function from the old names to the new, so it works on the names it is given when it runs, not
 * on those on the screen. Both actions share the failure message and the refresh of the settings.
 */
import { useState } from 'react'
import { useApi } from '#src/core/runtime.tsx'
import { expensesApi } from '#src/domain/accounting/expenses.ts'
import { Button } from '#src/ui/button.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name, shippedName } from '#src/ui/name.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { useExpenseCategories } from './use-expense-choices.ts'

/** What expenses are sorted by. One category always stays. */
export function ExpenseCategoriesDialog({ onClose }: { onClose: () => void }) {
  const api = useApi()
  const categories = useExpenseCategories()
  const [typed, setTyped] = useState('')
  const name = typed.trim()
  const save = (change: (names: readonly string[]) => readonly string[]) =>
    expensesApi.changeCategories(api, change)
  const shared = { failure: 'تعذّر حفظ الفئات', refresh: [['settings']] }
  const add = useAction({
    ...shared,
    // Looks again for the name, which may have been added elsewhere since the list was drawn; the
    // names then stay as they are.
    call: (added: string) => save((names) => (names.includes(added) ? names : [...names, added])),
    // The field is emptied only when the add is done, so the typed name stays there until then.
    onDone: () => setTyped(''),
  })
  const remove = useAction({
    ...shared,
    // Keeps the last name even if the button's own check is out of date: from two names, removing
    // one and then the other leaves the second in place.
    call: (removed: string) =>
      save((names) => (names.length > 1 ? names.filter((other) => other !== removed) : names)),
  })

  return (
    <Modal
      open
      size="sm"
      title="إدارة فئات المصروفات"
      onClose={onClose}
      footer={<Button onClick={onClose}>إغلاق</Button>}
    >
      <form
        className="flex gap-2"
        onSubmit={(event) => {
          // Keeps the browser from submitting the form itself, which would reload the page.
          event.preventDefault()
          // A blank or listed name sends nothing. The comparison is exact, so a different case
          // counts as a new name.
          if (name && !categories.includes(name)) void add.run(name)
        }}
      >
        <TextField
          autoFocus
          aria-label="فئة جديدة"
          placeholder="فئة جديدة"
          className="flex-1"
          value={typed}
          onChange={(event) => setTyped(event.target.value)}
        />
        <Button type="submit" variant="primary" loading={add.busy}>
          إضافة
        </Button>
      </form>
      <ul className="mt-3 divide-y divide-border">
        {categories.map((category) => (
          <li key={category} className="flex min-h-10 items-center justify-between gap-3">
            <Name shipped>{category}</Name>
            <Button
              size="sm"
              variant="ghost"
              className="text-danger"
              aria-label={`حذف ${shippedName(category)}`}
              disabled={categories.length === 1 || remove.busy}
              onClick={() => void remove.run(category)}
            >
              حذف
            </Button>
          </li>
        ))}
      </ul>
    </Modal>
  )
}
