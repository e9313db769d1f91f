/*
 * Shows the form that adds an account to the chart or edits an existing one, the presence of
 * `account` choosing between the two. Typed values live in one form object, whose check covers the
 * code, the name and the proposed parent; the save then goes to create or update, and the dialog
 * closes when it is done. On edit, the code, type and parent are locked, and only the name, notes
 * and active flag take part in the update. A new account is also refused a parent that journal
 * lines already name, which is looked up as the parent is picked.
 */
import { useQuery } from '@tanstack/react-query'
import { changedFields } from '#src/core/changed-fields.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type Account, type AccountType, isDebitNature } from '#src/domain/accounting/accounts.ts'
import { chartAccountsService, chartTypeLabels } from '#src/domain/accounting/chart.ts'
import { AccountPicker } from '#src/ui/account-picker.tsx'
import { SelectField, TextAreaField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { useAction } from '#src/ui/use-action.ts'

/** What is read again after a change of the chart. */
export const chartQueries = [['accounts'], ['rpc', 'trial_balance']]

const types = Object.entries(chartTypeLabels).map(([value, label]) => ({ value, label }))

export interface AccountDialogProps {
  accounts: readonly Account[]
  /** The one to change; without it a new one is made. */
  account?: Account
  /** What a new one stands under at first. */
  parent?: Account
  onClose: () => void
}

export function AccountDialog({ accounts, account, parent, onClose }: AccountDialogProps) {
  const api = useApi()
  // An existing account's own values win, then the type and code of the given parent, then
  // 'expense' at the root. The check passed in here reads movedParent, which is declared after
  // this call, so it must not run until the render has got past that line.
  const form = useForm(
    {
      code: account?.code ?? '',
      name: account?.name ?? '',
      type: account?.type ?? parent?.type ?? 'expense',
      parentCode: account?.parent_code ?? parent?.code ?? '',
      notes: account?.notes ?? '',
      is_active: account?.is_active ?? true,
    },
    ({ code, name }) => ({
      code: !account && codeFault(normalizeDigits(code.trim())),
      name: !name.trim() && 'الاسم مطلوب',
      parentCode: movedParent,
    }),
  )
  const { type, parentCode } = form.values
  // An empty code switches the lookup off: on edit the parent can't be changed, so there is
  // nothing to refuse.
  const movedParent = useMovedParent(accounts, account ? '' : parentCode)

  const save = useAction({
    // `place` gathers what is left of the values, type and parentCode. It goes to create alone, as
    // does `key`.
    call: async ({ code, name, notes, is_active, ...place }: typeof form.values, key) => {
      // Notes made of nothing but spaces are saved as null, not as an empty string.
      const texts = { name: name.trim(), notes: notes.trim() || null }
      if (account) {
        const fields = { ...texts, is_active }
        await chartAccountsService.update(api, account.id, changedFields(fields, account))
      } else {
        await chartAccountsService.create(api, { code, ...place, ...texts }, key)
      }
    },
    failure: 'تعذّر حفظ الحساب',
    refresh: chartQueries,
    onDone: onClose,
  })

  return (
    <FormDialog
      size="sm"
      title={account ? 'تعديل حساب' : 'حساب جديد'}
      submitLabel={account ? 'حفظ' : 'إضافة'}
      form={form}
      busy={save.busy}
      onSubmit={() => save.run(form.values)}
      onClose={onClose}
    >
      <TextField
        ltr
        inputMode="numeric"
        label="كود الحساب *"
        placeholder="مثال: 5205"
        autoFocus={!account}
        disabled={Boolean(account)}
        {...form.field('code')}
      />
      <TextField label="اسم الحساب *" autoFocus={Boolean(account)} {...form.field('name')} />
      <SelectField
        label="نوع الحساب *"
        disabled={Boolean(account)}
        options={types}
        value={type}
        // An account stands under one of its own type.
        onChange={(event) => form.set({ type: event.target.value as AccountType, parentCode: '' })}
      />
      <AccountPicker
        label="الحساب الأب"
        placeholder="— جذر (مستوى أول) —"
        allowEmpty
        disabled={Boolean(account)}
        accounts={accounts.filter((one) => one.type === type && one.code !== account?.code)}
        value={parentCode || null}
        onChange={(code) => form.set({ parentCode: code ?? '' })}
      />
      {movedParent && <Notice kind="danger">{movedParent}</Notice>}
      <TextAreaField label="ملاحظات" rows={2} {...form.field('notes')} />
      {account ? (
        <ToggleSwitch label="حساب نشط" {...form.toggle('is_active')} />
      ) : (
        <p className="text-secondary text-xs">
          طبيعة الحساب: <b>{isDebitNature(type) ? 'مدينة' : 'دائنة'}</b>
        </p>
      )}
    </FormDialog>
  )
}

/**
 * Expects trimmed text whose digits are already normalized, as \d matches only 0-9. '5205' passes,
 * '5' is too short and nine digits are too many.
 */
function codeFault(code: string): string | null {
  if (!code) return 'الكود مطلوب'
  return /^\d{2,8}$/.test(code) ? null : 'الكود أرقام فقط (2-8 خانات)'
}

/**
 * What an account with accounts under it holds is their sum: one that entries name already can't become such a one. Those
 * that have accounts under them are none of the question.
 */
function useMovedParent(accounts: readonly Account[], code: string): string | null {
  const api = useApi()
  // One account pointing at this code is enough to make it a parent already, and then the lines
  // are not counted at all.
  const isParent = accounts.some((one) => one.parent_code === code)
  const { data: count } = useQuery({
    queryKey: ['journal_entry_lines', 'count', code],
    queryFn: () => chartAccountsService.movementCount(api, code),
    enabled: code !== '' && !isParent,
  })
  // A count that is not yet read and a count of zero both give no message. With 3 lines, the text
  // names the code and the 3, and serves as the form's fault for the parent and as the notice
  // under the picker.
  if (!code || isParent || !count) return null
  return `الحساب ${code} له حركات (${count} سطر قيد) — لا يمكن تحويله إلى حساب أب. اختر حساباً أعلى منه أو أنشئ حساباً شقيقاً.`
}
