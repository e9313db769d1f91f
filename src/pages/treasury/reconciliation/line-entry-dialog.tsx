/*
 * Posts a journal entry for a statement line that the books lack, and pairs the two. The user
 * picks only the counter account and the description; the call names the line by its id, and the
 * amount and date are shown here but not sent. The sign of the amount decides which counter
 * account is preset and which side the notice puts the bank on. Success refreshes the bank queries
 * and closes the dialog.
 */
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import { defaultAccountCodes } from '#src/domain/accounting/account-codes.ts'
import { postableAccounts } from '#src/domain/accounting/accounts.ts'
import { type CashBankAccount, isCashAccount } from '#src/domain/accounting/cash-bank.ts'
import { useAccounts } from '#src/domain/accounting/use-accounts.ts'
import { useIsDateLocked } from '#src/domain/accounting/use-journal.ts'
import { AccountPicker } from '#src/ui/account-picker.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { OpenDrawerNotice } from '../open-drawer-notice.tsx'
import { type BankStatementLine, bankReconciliationService } from './bank-statements.ts'
import { bankQueries } from './use-bank-statements.ts'

interface LineEntryDialogProps {
  line: BankStatementLine
  /**
   * The account of the statement itself, kept out of the counter accounts so that an entry can't
   * have the bank on both sides.
   */
  bankCode: string
  /** The store's cash boxes and banks: what was brought to this one lay in another. */
  accounts: readonly CashBankAccount[]
  onClose: () => void
}

/** Books what only the bank knew of: fees, interest, takings that were carried there. */
export function LineEntryDialog({ line, bankCode, accounts: places, onClose }: LineEntryDialogProps) {
  const api = useApi()
  const money = useMoney()
  const accounts = useAccounts(true)
  // A locked day only brings up a warning that the entry moves to the next open day; the form can
  // still be submitted.
  const isLocked = useIsDateLocked(line.line_date)
  // Below zero the money left the bank: -25.50 starts with operating expenses as the counter
  // account, to be debited, while 100 starts with other revenue, to be credited.
  const isOut = line.amount < 0
  const form = useForm<{ counter: string | null; description: string }>({
    counter: isOut ? defaultAccountCodes.operatingExpenses : defaultAccountCodes.otherRevenue,
    description: line.description ?? '',
  })
  const { counter, description } = form.values
  // Follows the picked account on each render: the drawer notice appears while the counter is a
  // cash account among `places`, and goes when another is picked.
  const isCashBox = places.some((place) => place.code === counter && isCashAccount(place))
  const post = useAction({
    call: (wanted: { counter: string; description: string }, key) =>
      bankReconciliationService.postEntryForLine(api, line.id, wanted.counter, wanted.description, key),
    success: (entry) => `أُنشئ القيد ${entry.entry_number} وطوبق بالسطر`,
    failure: 'تعذّر إنشاء القيد',
    refresh: bankQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title="إنشاء قيد لسطر الكشف"
      form={form}
      busy={post.busy}
      disabled={!counter}
      submitLabel="ترحيل ومطابقة"
      onClose={onClose}
      onSubmit={() => counter && post.run({ counter, description })}
    >
      <p className="text-sm">
        <b className="num">{money.format(line.amount)}</b> —{' '}
        {line.description ? <Name>{line.description}</Name> : 'بلا بيان'}{' '}
        <span className="num text-secondary">({formatDate(line.line_date)})</span>
      </p>
      <NoticeBox>
        {isOut
          ? 'سحب: يُجعل الحساب المقابل مديناً والبنك دائناً.'
          : 'إيداع: يُجعل البنك مديناً والحساب المقابل دائناً.'}
      </NoticeBox>
      {isLocked && (
        <NoticeBox tone="warning">يوم هذا السطر مقفل — يُرحَّل القيد في أول يوم مفتوح بعده</NoticeBox>
      )}
      <QueryBody query={accounts}>
        {(all) => {
          // Postable expense and revenue accounts are offered as they are; accounts of other types
          // only when they are among the store's own cash boxes and banks, as when cash from a
          // drawer was paid in.
          const offered = postableAccounts(all).filter(
            ({ code, type }) =>
              code !== bankCode &&
              (type === 'expense' || type === 'revenue' || places.some((place) => place.code === code)),
          )
          return offered.length > 0 ? (
            <AccountPicker
              label="الحساب المقابل *"
              accounts={offered}
              value={counter}
              onChange={(code) => form.set({ counter: code })}
            />
          ) : (
            <p className="text-danger text-sm">لا توجد حسابات مصروفات/إيرادات</p>
          )
        }}
      </QueryBody>
      {isCashBox && <OpenDrawerNotice />}
      <TextField autoFocus label="البيان" {...form.field('description')} />
    </FormDialog>
  )
}
