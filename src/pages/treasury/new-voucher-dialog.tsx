/*
 * Shows a form that creates one receipt or payment voucher and, if ticked, hands the saved voucher
 * to the caller for printing. The given type decides the wording and which counter accounts are
 * offered. What is typed lives in one form object, whose check covers the amount, the date and the
 * account, the last one together with the party. On submit the texts are turned into a voucher
 * input and sent through an action, which words the success message from how much the server
 * settled against open items.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { todayIso } from '#src/core/dates.ts'
import { newId } from '#src/core/new-id.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { searched } from '#src/core/search-filter.ts'
import { partyTypeOf } from '#src/domain/accounting/accounts.ts'
import { useAccounts, useCustomerNames, useSupplierNames } from '#src/domain/accounting/use-accounts.ts'
import { bookingDateFault, useIsDateLocked } from '#src/domain/accounting/use-journal.ts'
import {
  isPartyAccount,
  type Voucher,
  type VoucherInput,
  type VoucherType,
  voucherCounterAccounts,
  vouchersApi,
} from '#src/domain/accounting/vouchers.ts'
import { AccountPicker } from '#src/ui/account-picker.tsx'
import { Combobox } from '#src/ui/combobox.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField, TextAreaField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { CheckRow } from '#src/ui/tick-rows.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { CostCenterField } from './cost-center-field.tsx'
import { documentQueries } from './use-documents.ts'

/**
 * `onPrint` gets the saved voucher and runs before `onClose`; it is skipped when the print tick is
 * off.
 */
interface NewVoucherDialogProps {
  type: VoucherType
  onPrint: (voucher: Voucher) => void
  onClose: () => void
}

/**
 * The party as picked, with its name copied along. On submit it is split into the three voucher
 * fields for type, id and name, which are all null when nobody was picked.
 */
interface Party {
  type: 'customer' | 'supplier'
  id: string
  name: string
}

/**
 * The form holds the method as plain text, so the submit narrows it again: 'bank' stays 'bank' and
 * anything else is sent as 'cash'.
 */
const methods = [
  { value: 'cash', label: 'نقد (الصندوق)' },
  { value: 'bank', label: 'بنك / شبكة' },
]

export function NewVoucherDialog({ type, onPrint, onClose }: NewVoucherDialogProps) {
  const api = useApi()
  const money = useMoney()
  // Two cases only: whatever is not 'receipt' gets the wording and the accounts of a payment.
  const isReceipt = type === 'receipt'
  // One voucher, however often it is sent.
  const [id] = useState(newId)
  // Kept outside the form because it is no part of the voucher; it is read once the save has
  // succeeded.
  const [prints, setPrints] = useState(true)
  const accountsQuery = useAccounts(true)
  // While the accounts are loading an empty list goes in. As long as no account comes out, the
  // submit button stays disabled.
  const accounts = voucherCounterAccounts(accountsQuery.data ?? [], isReceipt)
  // The amount is rounded before it is compared, so with two decimals an entry of 0.004 becomes 0
  // and is refused. Text that gives no number counts as 0 and is refused too. The account must be
  // chosen first; after that it is checked against the party.
  const form = useForm(
    {
      amount: '',
      method: 'cash',
      date: todayIso(),
      party: null as Party | null,
      account: '',
      costCenter: '',
      notes: '',
    },
    ({ amount, account, party, date }) => ({
      amount: !(money.round(parseNumber(amount) ?? 0) > 0) && 'أدخل مبلغاً موجباً',
      date: bookingDateFault(date, isLocked),
      account: account ? partyFault(account, party) : 'اختر الحساب',
    }),
  )
  const { values, errors } = form
  // Needs the date held by the form, so it has to come after `useForm`, although the check above
  // already refers to it. That works as long as the check is called after this line has run, not
  // while `useForm` itself is running.
  const isLocked = useIsDateLocked(values.date)

  // The message has three forms. A settled sum above 0.005 is named; if nothing was settled, that
  // is said only for a booked voucher with a party on a party account; otherwise the voucher
  // number stands alone.
  const create = useAction({
    call: (input: VoucherInput) => vouchersApi.create(api, input, id),
    success({ voucher, allocated }, { accountCode, partyId }) {
      const made = `${isReceipt ? 'تم إنشاء سند القبض' : 'تم إنشاء سند الصرف'} ${voucher.voucher_number}`
      if (allocated > 0.005) return `${made} — سُوّي ${money.format(allocated)} من البنود المفتوحة`
      // Of one that waits on this device nobody knows yet what it will pay.
      const isMeasured = voucher.entry_id && partyId && isPartyAccount(accountCode)
      return isMeasured ? `${made} — لا توجد بنود مفتوحة للتسوية` : made
    },
    failure: 'تعذّر حفظ السند',
    refresh: documentQueries,
    // Print comes first, while the dialog is still there, and closing ends it in either case.
    onDone({ voucher }) {
      if (prints) onPrint(voucher)
      onClose()
    },
  })

  return (
    <FormDialog
      title={isReceipt ? 'سند قبض جديد' : 'سند صرف جديد'}
      form={form}
      busy={create.busy}
      disabled={accounts.length === 0}
      onSubmit={() =>
        create.run({
          type,
          amount: money.round(parseNumber(values.amount) ?? 0),
          accountCode: values.account,
          method: values.method === 'bank' ? 'bank' : 'cash',
          partyType: values.party?.type ?? null,
          partyId: values.party?.id ?? null,
          partyName: values.party?.name ?? null,
          costCenterId: values.costCenter || null,
          notes: values.notes || null,
          date: values.date,
        })
      }
      onClose={onClose}
    >
      <QueryBody query={accountsQuery}>
        {() =>
          accounts.length === 0 ? (
            <p className="text-danger">لا توجد حسابات صالحة لهذا السند</p>
          ) : (
            <>
              <div className="grid gap-4 sm:grid-cols-3">
                <AmountField label="المبلغ *" autoFocus {...form.field('amount')} />
                <SelectField label="طريقة الدفع" options={methods} {...form.field('method')} />
                <DateField
                  label="تاريخ السند"
                  max={todayIso()}
                  value={values.date}
                  onChange={(date) => form.set({ date })}
                  error={errors.date}
                />
              </div>
              <VoucherPartyField
                value={values.party}
                onChange={(party) => form.set({ party, account: values.account })}
              />
              <AccountPicker
                label={isReceipt ? 'الحساب الدائن (القبض مقابل)' : 'الحساب المدين (الصرف مقابل)'}
                accounts={accounts}
                value={values.account || null}
                onChange={(account) => form.set({ account: account ?? '' })}
                error={errors.account || undefined}
              />
              <CostCenterField label="مركز التكلفة (اختياري)" {...form.field('costCenter')} />
              <TextAreaField label="ملاحظات" rows={2} {...form.field('notes')} />
              <CheckRow label="طباعة السند بعد الحفظ" checked={prints} onChange={setPrints} />
            </>
          )
        }
      </QueryBody>
    </FormDialog>
  )
}

/** The server says the same, which a voucher that waits on this device would learn too late. */
function partyFault(account: string, party: Party | null): string | null {
  // Gives the kind of party the account is reserved for, or nothing for an ordinary account.
  const holds = partyTypeOf(account)
  // A party account without a party passes here, and so does a party on an ordinary account. Only
  // a mismatch is a fault: a supplier on an account that holds customers gets the first message
  // below.
  if (!party || !holds || holds === party.type) return null
  return holds === 'customer'
    ? 'حساب العملاء (1103) لا يقبل إلا عميلاً'
    : 'حساب الموردين (2101) لا يقبل إلا مورداً'
}

interface VoucherPartyFieldProps {
  value: Party | null
  onChange: (party: Party | null) => void
}

/**
 * The cut is made after filtering and customers come first: if 80 customers match, the first 60
 * are listed and suppliers appear once the text is narrower.
 */
const shownAtOnce = 60

/** Customers first, then suppliers; those who are stopped too, for their debts remain. */
function VoucherPartyField({ value, onChange }: VoucherPartyFieldProps) {
  const customers = useCustomerNames()
  const suppliers = useSupplierNames()
  // The default covers names that have not loaded yet, so one list can be searched while the other
  // is still on its way.
  const as = (type: Party['type'], rows: readonly { id: string; name: string }[] = []) =>
    rows.map(({ id, name }): Party => ({ type, id, name }))
  const parties = [...as('customer', customers.data), ...as('supplier', suppliers.data)]
  return (
    <Combobox
      label="الطرف (عميل أو مورد — اختياري)"
      placeholder="— بدون طرف —"
      hint={value ? partyKind[value.type] : undefined}
      error={customers.error || suppliers.error ? 'تعذّر تحميل الأسماء' : undefined}
      listAll
      search={(text) => {
        // The matcher is built once per search text and then applied to every name.
        const isFound = searched(text)
        return parties.filter(({ name }) => isFound(name)).slice(0, shownAtOnce)
      }}
      value={value}
      onPick={onChange}
      onClear={() => onChange(null)}
      itemKey={({ id }) => id}
      itemText={({ name }) => name}
    >
      {({ type, name }) => (
        <>
          <span className="w-10 shrink-0 text-secondary text-xs">{partyKind[type]}</span>
          <Name>{name}</Name>
        </>
      )}
    </Combobox>
  )
}

const partyKind = { customer: 'عميل', supplier: 'مورد' }
