/*
 * Creates a bank statement for one account from a period, two balances and optional texts. The
 * start date drives a query for the book balance before the period, which is shown as a suggestion
 * for the opening balance and is used when that field yields no number. Once created, the
 * statement is handed to the parent through `onCreated`.
 */
import { useMoney } from '#src/core/app-store.ts'
import { todayIso } from '#src/core/dates.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { CashBankAccount } from '#src/domain/accounting/cash-bank.ts'
import { DateField } from '#src/ui/date-field.tsx'
import { TextAreaField, TextField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  type BankStatement,
  bankReconciliationService,
  type NewStatement,
  statementTitle,
} from './bank-statements.ts'
import { bankQueries, useBookBalanceBefore } from './use-bank-statements.ts'

interface NewStatementDialogProps {
  account: CashBankAccount
  onClose: () => void
  onCreated: (statement: BankStatement) => void
}

export function NewStatementDialog({ account, onClose, onCreated }: NewStatementDialogProps) {
  const api = useApi()
  const money = useMoney()
  // The period starts as the current month so far: on 2026-04-17 it runs from 2026-04-01 to
  // 2026-04-17. The end is compared with the start as ISO text, and the same day for both is
  // allowed. The closing balance must read as a number, while the opening one has no check because
  // a blank has a fallback.
  const form = useForm(
    () => ({
      name: '',
      from: `${todayIso().slice(0, 7)}-01`,
      to: todayIso(),
      opening: '',
      closing: '',
      notes: '',
    }),
    ({ from, to, closing }) => ({
      from: !from && 'اختر التاريخ',
      to: (!to && 'اختر التاريخ') || (to < from && 'تاريخ النهاية قبل البداية'),
      closing: parseNumber(closing) === null && 'أدخل رقماً',
    }),
  )
  const { name, from, to, opening, closing, notes } = form.values
  // Depends on `from`, and is undefined until an answer is there. On submit a typed opening
  // balance wins, even 0, since `??` passes over only null and undefined; then comes this figure,
  // then 0.
  const suggested = useBookBalanceBefore(account.code, from).data
  const create = useAction({
    call: (statement: NewStatement, id) =>
      bankReconciliationService.createStatement(api, statement, {
        id,
        round: (amount) => money.round(amount),
      }),
    success: (statement) => `أُنشئ كشف ${statementTitle(statement)}`,
    failure: 'تعذّر إنشاء الكشف',
    refresh: bankQueries,
    // The dialog is closed before the new statement is handed over, so whatever the parent opens
    // in `onCreated` isn't undone by a later `onClose`.
    onDone: (statement) => {
      onClose()
      onCreated(statement)
    },
  })
  const hint = 'المقترح = رصيد الدفاتر قبل بداية الفترة'
  return (
    <FormDialog
      title="كشف بنكي جديد"
      form={form}
      busy={create.busy}
      submitLabel="إنشاء"
      onClose={onClose}
      onSubmit={() =>
        create.run({
          accountCode: account.code,
          name: name || null,
          from,
          to,
          opening: parseNumber(opening) ?? suggested ?? 0,
          closing: parseNumber(closing) ?? 0,
          notes: notes || null,
        })
      }
    >
      <p className="font-semibold text-sm">
        الحساب: <Name shipped>{account.name}</Name>
      </p>
      <TextField autoFocus label="اسم الكشف (اختياري)" {...form.field('name')} />
      <div className="grid gap-4 sm:grid-cols-2">
        <DateField
          label="من تاريخ"
          value={from}
          onChange={(day) => form.set({ from: day })}
          error={form.errors.from}
        />
        <DateField
          label="إلى تاريخ"
          value={to}
          onChange={(day) => form.set({ to: day })}
          error={form.errors.to}
        />
      </div>
      <div>
        <AmountField
          label="الرصيد الافتتاحي"
          placeholder={suggested === undefined ? undefined : money.number(suggested)}
          {...form.field('opening')}
        />
        <p className="mt-1 text-hint text-xs">
          {suggested === undefined
            ? hint
            : `المقترح = رصيد الدفاتر قبل بداية الفترة: ${money.format(suggested)}`}
        </p>
      </div>
      <AmountField label="الرصيد الختامي (كما في الكشف) *" {...form.field('closing')} />
      <TextAreaField label="ملاحظات" {...form.field('notes')} />
    </FormDialog>
  )
}
