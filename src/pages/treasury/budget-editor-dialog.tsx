/*
 * Dialog for editing the monthly budget of one account in one year and cost center. The months are
 * kept as text, parsed on every render for the sum, and those same parsed amounts are saved
 * through budgetsService.upsert. The yearly total is only a helper for filling the months and is
 * not saved itself.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { Account } from '#src/domain/accounting/accounts.ts'
import {
  type Budget,
  type BudgetInput,
  budgetMonthNames,
  budgetQueries,
  budgetsService,
  normalizeBudgetMonths,
  spreadEvenly,
} from '#src/domain/accounting/budgets.ts'
import { Button } from '#src/ui/button.tsx'
import { TextAreaField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { shippedName } from '#src/ui/name.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'

interface BudgetEditorDialogProps {
  account: Account
  budget: Budget | undefined
  year: number
  costCenterId: string
  onClose: () => void
}

/**
 * Zero becomes an empty field, and an empty field is read back as 0. So 0 shows blank, while 250
 * shows as '250'.
 */
const textOf = (amount: number) => (amount === 0 ? '' : String(amount))

export function BudgetEditorDialog({
  account,
  budget,
  year,
  costCenterId,
  onClose,
}: BudgetEditorDialogProps) {
  const api = useApi()
  const money = useMoney()
  // As it was shown first: what others write meanwhile is read again behind this dialog.
  const [opened] = useState(budget ?? { amounts_json: normalizeBudgetMonths(null), notes: null })
  // Built from the opened snapshot and not from the budget prop, so a refetch does not overwrite
  // what the user is typing.
  const form = useForm(() => ({
    months: opened.amounts_json.map(textOf),
    total: '',
    notes: opened.notes ?? '',
  }))
  const { values } = form
  // Text that gives no number counts as 0, both in the displayed sum and in what is saved. The
  // position in the array is the month, counted from 0 for the first.
  const amounts = values.months.map((text) => parseNumber(text) ?? 0)
  const save = useAction({
    // The snapshot goes along with the input, so the service gets the state the user started from
    // as well as the new amounts.
    call: (input: BudgetInput, id) => budgetsService.upsert(api, input, id, opened),
    success: 'تم حفظ الموازنة',
    failure: 'تعذّر حفظ الموازنة',
    refresh: budgetQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      title={
        <RecordTitle what="موازنة الحساب" name={`${account.code} ${shippedName(account.name)} — ${year}`} />
      }
      form={form}
      busy={save.busy}
      onSubmit={() =>
        save.run({ fiscalYear: year, accountCode: account.code, costCenterId, amounts, notes: values.notes })
      }
      onClose={onClose}
    >
      <div className="flex items-end gap-2">
        <AmountField autoFocus className="flex-1" label="إجمالي سنوي" {...form.field('total')} />
        <Button
          onClick={() => {
            // Replaces whatever the months held, and an empty total fills them from 0. The
            // rounding of the money settings is passed in, so the shares follow the same precision
            // as other amounts. Typing in a single month afterwards changes that entry alone and
            // leaves the total field as it was.
            const months = spreadEvenly(parseNumber(values.total) ?? 0, (amount) => money.round(amount))
            form.set({ months: months.map(textOf) })
          }}
        >
          توزيع بالتساوي
        </Button>
      </div>
      <div className="grid grid-cols-2 gap-3 sm:grid-cols-3">
        {budgetMonthNames.map((name, month) => (
          <AmountField
            key={name}
            label={name}
            value={values.months[month] ?? ''}
            onChange={({ target }) =>
              form.set({
                months: values.months.map((text, place) => (place === month ? target.value : text)),
              })
            }
          />
        ))}
      </div>
      <SummaryRow
        bold
        label="مجموع الأشهر:"
        value={money.format(amounts.reduce((sum, amount) => sum + amount, 0))}
      />
      <TextAreaField label="ملاحظات" rows={2} {...form.field('notes')} />
    </FormDialog>
  )
}
