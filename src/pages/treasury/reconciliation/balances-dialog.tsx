/*
 * Lets the user correct the opening and closing balance of a bank statement. The form holds both
 * as text, each render parses them again, and that one reading decides the error shown, whether
 * saving is possible and what is sent. Saving goes through `updateStatement`, after which the
 * statement queries are refreshed and the dialog closes.
 */
import { useMoney } from '#src/core/app-store.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { type BankStatement, bankReconciliationService, type StatementPatch } from './bank-statements.ts'
import { bankQueries } from './use-bank-statements.ts'

interface BalancesDialogProps {
  statement: BankStatement
  onClose: () => void
}

export function BalancesDialog({ statement, onClose }: BalancesDialogProps) {
  const api = useApi()
  const money = useMoney()
  // Read from the statement as the form's starting values.
  const form = useForm({
    opening: String(statement.opening_balance),
    closing: String(statement.closing_balance),
  })
  // Null means that the text is no number; zero is a valid balance, hence the comparisons with
  // null below.
  const [opening, closing] = [parseNumber(form.values.opening), parseNumber(form.values.closing)]
  // Amounts are rounded to the store's currency instead of the service's default rounding.
  const save = useAction({
    call: (patch: StatementPatch) =>
      bankReconciliationService.updateStatement(api, statement, patch, (amount) => money.round(amount)),
    success: 'حُدِّثت أرصدة الكشف',
    failure: 'تعذّر حفظ الأرصدة',
    refresh: bankQueries,
    onDone: onClose,
  })
  // Submitting tests for null again, which also narrows both values to numbers for the patch.
  return (
    <FormDialog
      size="sm"
      title="تعديل أرصدة الكشف"
      form={form}
      busy={save.busy}
      disabled={opening === null || closing === null}
      onClose={onClose}
      onSubmit={() => opening !== null && closing !== null && save.run({ opening, closing })}
    >
      <AmountField
        autoFocus
        label="الرصيد الافتتاحي"
        {...form.field('opening')}
        error={opening === null && 'رقم غير صالح'}
      />
      <AmountField
        label="الرصيد الختامي (كما في الكشف) *"
        {...form.field('closing')}
        error={closing === null && 'رقم غير صالح'}
      />
    </FormDialog>
  )
}
