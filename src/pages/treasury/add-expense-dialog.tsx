/*
 * Form dialog that records one expense. The fields are held as text in useForm, checked by the
 * inline rules together with amountFault, and turned into an ExpenseInput on submit, which
 * useAction passes to expensesApi.create. Categories, text cost centers and staff are loaded
 * separately to fill the optional choices. The action is given documentQueries to refresh and
 * onClose to run when it is done.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { todayIso } from '#src/core/dates.ts'
import { newId } from '#src/core/new-id.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { staffNamesApi } from '#src/domain/accounting/accounts.ts'
import {
  type ExpenseInput,
  type ExpenseMethod,
  expensePaymentMethods,
  expensesApi,
} from '#src/domain/accounting/expenses.ts'
import { bookingDateFault, useIsDateLocked } from '#src/domain/accounting/use-journal.ts'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField, TextAreaField, TextField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { shippedName } from '#src/ui/name.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { CostCenterField } from './cost-center-field.tsx'
import { documentQueries } from './use-documents.ts'
import { useExpenseCategories, useTextCostCenters } from './use-expense-choices.ts'

export function AddExpenseDialog({ onClose }: { onClose: () => void }) {
  const api = useApi()
  const money = useMoney()
  // One expense, however often it is sent.
  const [id] = useState(newId)
  const categories = useExpenseCategories()
  const centers = useTextCostCenters()
  // Staff is an optional choice, so a failed load is not retried, and the default empty list keeps
  // the form usable while loading or after a failure.
  const { data: staff = [] } = useQuery({
    queryKey: queryKeys.list('staff', 'options'),
    queryFn: () => staffNamesApi.options(api),
    retry: false,
  })
  // The check closes over isLocked, which is declared further down because it needs the date held
  // in this form. That works as long as the check runs after the declaration has been reached;
  // calling it while useForm is still running would throw a ReferenceError.
  const form = useForm(
    {
      title: '',
      amount: '',
      category: '',
      method: 'cash' as ExpenseMethod,
      date: todayIso(),
      costCenterId: '',
      costCenter: '',
      employee: '',
      notes: '',
    },
    ({ title, amount, date }) => ({
      title: !title.trim() && 'هذا الحقل مطلوب',
      amount: amountFault(amount),
      date: bookingDateFault(date, isLocked),
    }),
  )
  const { values } = form
  // Follows the date typed now, so picking another date makes the lock be looked up again for that
  // date.
  const isLocked = useIsDateLocked(values.date)

  const create = useAction({
    // Takes id from the state above and not from the action, so a second attempt from the same
    // open dialog carries the same id.
    call: (input: ExpenseInput) => expensesApi.create(api, input, id),
    success: 'تم إضافة المصروف بنجاح',
    failure: 'حدث خطأ أثناء إضافة المصروف',
    refresh: documentQueries,
    onDone: onClose,
  })

  // Unpicked choices are empty strings in the form and are sent as null, while notes go as typed.
  // The cost center id and the text cost center are independent fields, and the text one is shown
  // only when there are names to offer. The amount is parsed and rounded here, at submit, not
  // while typing.
  return (
    <FormDialog
      title="إضافة مصروف جديد"
      form={form}
      busy={create.busy}
      submitLabel="إضافة"
      onSubmit={() =>
        create.run({
          title: values.title,
          amount: money.round(parseNumber(values.amount) ?? 0),
          category: values.category || null,
          cost_center: values.costCenter || null,
          cost_center_id: values.costCenterId || null,
          payment_method: values.method,
          expense_date: values.date,
          employee_id: values.employee || null,
          notes: values.notes,
        })
      }
      onClose={onClose}
    >
      <TextField label="البيان" autoFocus {...form.field('title')} />
      <div className="grid gap-4 sm:grid-cols-2">
        <AmountField label="المبلغ" {...form.field('amount')} />
        <SelectField
          label="الفئة"
          placeholder="بدون"
          names
          options={categories.map((name) => ({ value: name, label: shippedName(name) }))}
          {...form.field('category')}
        />
        <SelectField label="طريقة الدفع" options={expensePaymentMethods} {...form.field('method')} />
        <DateField
          label="تاريخ المصروف"
          max={todayIso()}
          value={values.date}
          onChange={(date) => form.set({ date })}
          error={form.errors.date}
        />
        <CostCenterField label="مركز التكلفة المحاسبي (اختياري)" {...form.field('costCenterId')} />
        {centers.length > 0 && (
          <SelectField
            label="مركز التكلفة (اختياري)"
            placeholder="بدون"
            names
            options={centers.map((name) => ({ value: name, label: name }))}
            {...form.field('costCenter')}
          />
        )}
        <SelectField
          label="الموظف المستفيد (اختياري)"
          placeholder="بدون"
          names
          options={staff.map((person) => ({ value: person.id, label: person.name }))}
          {...form.field('employee')}
        />
      </div>
      <TextAreaField label="ملاحظات" placeholder="اختياري" rows={2} {...form.field('notes')} />
    </FormDialog>
  )
}

/**
 * Returns the message to show, or null when the amount will do. Blank text gets its own message;
 * after that, text that gives no number falls back to -1 and so fails the same test as a negative.
 * For example '-5' is refused, while '0' passes because 0 is not below 0.
 */
function amountFault(typed: string): string | null {
  if (!typed.trim()) return 'السعر مطلوب'
  return (parseNumber(typed) ?? -1) < 0 ? 'أدخل سعر صحيح' : null
}
