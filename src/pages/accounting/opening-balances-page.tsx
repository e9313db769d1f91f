/*
 * Collects one opening amount per account and posts them together as a single entry. The texts as
 * typed are the source of truth: amounts, count and totals are worked out from them on each
 * render, and an import merely fills in the same texts. Submitting first checks the marked fields,
 * then that there is an amount, then the date, and only then starts the action, which asks for
 * confirmation. Once the entry is posted the texts are cleared, which also ends the unsaved state.
 */
import { type KeyboardEvent, useRef, useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import { toldTogether } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type Account, type AccountType, accountTypeLabels } from '#src/domain/accounting/accounts.ts'
import { amountFault } from '#src/domain/accounting/entry-lines.ts'
import { opensOnDebit } from '#src/domain/accounting/opening-accounts.ts'
import {
  type OpeningAmounts,
  openingBalancesService,
  openingEligibleAccounts,
  openingTotals,
} from '#src/domain/accounting/opening-balances.ts'
import { useAccounts } from '#src/domain/accounting/use-accounts.ts'
import { bookingDateFault, journalQueries, useIsDateLocked } from '#src/domain/accounting/use-journal.ts'
import { Button } from '#src/ui/button.tsx'
import { Card, Page, PageHeader } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { DateField } from '#src/ui/date-field.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { Name, shippedName } from '#src/ui/name.tsx'
import { NoticeBox, ToneBadge } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useUnsaved } from '#src/ui/unsaved.ts'
import { useAction } from '#src/ui/use-action.ts'
import { OpeningCsvImportDialog } from './opening-import-dialog.tsx'
import { type PageLink, PageLinks } from './page-links.tsx'

/** What a balance sheet holds stands side by side with the rest. */
const columns: readonly (readonly AccountType[])[] = [
  ['asset', 'liability'],
  ['equity', 'revenue', 'expense'],
]

/** What the store had when its books began: one amount an account, and the capital takes the difference. */
export default function OpeningBalancesPage() {
  const api = useApi()
  const money = useMoney()
  const mayWrite = useHasPermission('opening_balances')
  const query = useAccounts()
  // The cards, the totals, the import and the export all work from this one list, so an account
  // left out here is absent from each of them.
  const accounts = openingEligibleAccounts(query.data ?? [])
  /** The texts as typed, by the code of their account. */
  const [typed, setTyped] = useState<Readonly<Record<string, string>>>({})
  // Starts on the first of January of the current year: the first four characters of a day such as
  // 2026-05-09 give 2026-01-01. The function form means it is worked out once, when the page
  // opens, and not on later renders.
  const [date, setDate] = useState(() => `${todayIso().slice(0, 4)}-01-01`)
  const [isImporting, setIsImporting] = useState(false)
  const isLocked = useIsDateLocked(date)
  // An emptied date is no fault. It is posted as null, and the confirmation then shows today.
  const dateFault = date ? bookingDateFault(date, isLocked) : null
  // Wraps the date and all amount fields, so that submit can find the first marked one in the
  // order of the page and move the focus to it.
  const fieldsRef = useRef<HTMLDivElement>(null)

  // Holds only what would be posted, so its size is the number of accounts in the confirmation,
  // and a count of zero means there is nothing to export or post.
  const amounts = amountsOf(typed, money)
  const count = Object.keys(amounts).length
  // The totals round with the decimals of the current currency, as amountsOf does. A difference of
  // zero means a balanced entry; otherwise the confirmation shows its size without the sign.
  const { debit, credit, diff } = openingTotals(amounts, accounts, (amount) => money.round(amount))

  const post = useAction({
    // The amounts and date arrive as an argument, fixed at the moment of submitting, so the call
    // doesn't read them from the state again.
    call: (input: { amounts: OpeningAmounts; date: string | null }, key) =>
      openingBalancesService.post(api, input.amounts, input.date, key),
    // Runs after the checks in submit and before the call. The question about an earlier entry
    // goes to the server at this point; if it fails, it counts as no and the dialog opens without
    // the warning, so a failed check doesn't hold up the posting.
    confirm: async () => ({
      title: 'تأكيد القيد الافتتاحي',
      body: [
        `عدد الحسابات: ${count}`,
        `تاريخ الترحيل: ${formatDate(date || todayIso())}`,
        `إجمالي مدين: ${money.format(debit)}`,
        `إجمالي دائن: ${money.format(credit)}`,
        diff === 0
          ? 'القيد متوازن تماماً'
          : `سيوازَن الفرق (${money.format(Math.abs(diff))}) على حساب رأس المال تلقائياً`,
        // Asked now: somebody may have posted one since this page was opened.
        ...((await openingBalancesService.hasOpeningEntry(api).catch(() => false))
          ? ['تنبيه: يوجد قيد افتتاحي سابق — هذا سيضيف قيداً إضافياً (تسوية)']
          : []),
      ].join('\n'),
      confirmLabel: 'تسجيل القيد',
    }),
    success: ({ entry_number }) => `تم تسجيل القيد الافتتاحي ${entry_number}`,
    failure: 'تعذّر تسجيل القيد الافتتاحي',
    refresh: journalQueries,
    // Emptying the texts brings the count back to zero, so a second click on the button finds
    // nothing to post. The date stays as chosen.
    onDone: () => setTyped({}),
  })
  // Any text other than blanks counts as a change, even a zero or a faulty amount that would not
  // be posted, because leaving the page would lose it all the same.
  useUnsaved({ changed: Object.values(typed).some((text) => text.trim()), busy: post.busy })

  function submit(): void {
    // Looks at the rendered fields because a field can be marked for a reason that the typed texts
    // don't show, the date being one of them. The first match in the order of the page gets the
    // focus. The texts are checked as well, since a faulty one may otherwise be dropped silently
    // by amountsOf and the rest posted without it.
    const marked = fieldsRef.current?.querySelector<HTMLElement>('[aria-invalid="true"], [data-unchosen]')
    if (Object.values(typed).some(amountFault) || marked) {
      toast.error('صحّح الحقول المعلّمة أولاً')
      marked?.focus()
    } else if (count === 0) toast.error('أدخل رصيداً واحداً على الأقل')
    else if (dateFault) toast.error(dateFault)
    else void post.run({ amounts, date: date || null })
  }

  return (
    <Page>
      <PageHeader
        title="الأرصدة الافتتاحية"
        actions={
          <>
            <ExportButton disabled={count === 0} payload={() => openingExport(accounts, amounts, money)} />
            {mayWrite && (
              <Button size="sm" icon="grid" disabled={!query.data} onClick={() => setIsImporting(true)}>
                استيراد CSV
              </Button>
            )}
          </>
        }
      />
      <QueryBody query={query}>
        {() => (
          <>
            <NoticeBox>
              <p>
                أدخل رصيد أول المدة لكل حساب (بطبيعته: الأصول والمصروفات مدينة، والخصوم والإيرادات دائنة). أي
                فرق يوازَن تلقائياً على رأس المال.
              </p>
              <p className="mt-1 text-secondary text-xs">
                ديون العملاء والموردين تُدخل باسم كل واحد بقيد يدوي مقابل 3101، والمخزون بكميات المنتجات
                وتكلفتها.
              </p>
              <div className="mt-2">
                <PageLinks links={parties} />
              </div>
            </NoticeBox>
            <div ref={fieldsRef} data-balances className="flex flex-col gap-2.5">
              <Card className="p-3">
                <DateField
                  label="تاريخ ترحيل القيد الافتتاحي"
                  hint="أول المدة — كي لا يدخل الرصيد في نتيجة الفترة"
                  className="max-w-md"
                  max={todayIso()}
                  value={date}
                  disabled={!mayWrite}
                  onChange={setDate}
                  error={dateFault ?? undefined}
                />
              </Card>
              <div className="grid items-start gap-2.5 lg:grid-cols-2">
                {columns.map((types) => (
                  <div key={types[0]} className="flex flex-col gap-2.5">
                    {types.map((type) => (
                      <TypeCard
                        key={type}
                        type={type}
                        accounts={accounts.filter((account) => account.type === type)}
                        typed={typed}
                        disabled={!mayWrite || post.busy}
                        onType={(code, text) => setTyped((all) => ({ ...all, [code]: text }))}
                      />
                    ))}
                  </div>
                ))}
              </div>
            </div>
            <footer className="card sticky bottom-0 z-2 flex flex-wrap items-center gap-x-6 gap-y-2 p-3">
              <span className="text-sm">
                مدين: <b className="num">{money.format(debit)}</b>
              </span>
              <span className="me-auto text-sm">
                دائن: <b className="num">{money.format(credit)}</b>
              </span>
              {mayWrite && (
                <Button
                  variant="primary"
                  icon="check"
                  loading={post.busy}
                  className="max-sm:w-full"
                  onClick={submit}
                >
                  تسجيل القيد الافتتاحي
                </Button>
              )}
            </footer>
          </>
        )}
      </QueryBody>
      {isImporting && (
        <OpeningCsvImportDialog
          accounts={accounts}
          onClose={() => setIsImporting(false)}
          onApply={(loaded, skipped) => {
            // Amounts from the file become texts with the decimals of the currency, as if they had
            // been typed: 1250.5 with two decimals turns into 1250.50. From there they pass
            // through the same checks as typed ones.
            const texts = Object.entries(loaded).map(([code, amount]) => [
              code,
              amount.toFixed(money.decimals),
            ])
            // Replaces all texts instead of merging them, so an amount typed earlier for an
            // account that the file doesn't name is gone afterwards.
            setTyped(Object.fromEntries(texts))
            const told = `تم تحميل ${texts.length} رصيداً من الملف`
            // The part about skipped rows is passed only when there were some; otherwise false
            // takes its place.
            toast.success(toldTogether(told, skipped > 0 && `تُخطّي ${skipped} صفاً`))
          }}
        />
      )}
    </Page>
  )
}

/** Who owes the store and whom it owes come before their debts, and the menu of an accounting office has neither. */
const parties: readonly PageLink[] = [
  { to: '/customers', label: 'العملاء', icon: 'people' },
  { to: '/suppliers', label: 'الموردون', icon: 'local_shipping' },
]

/** What was typed and can be posted: whole coins above zero. */
function amountsOf(typed: Readonly<Record<string, string>>, money: MoneyFormatter): OpeningAmounts {
  // A text that can't be read as a number counts as 0. Rounding comes before the filter so that an
  // amount which rounds to nothing is dropped too: with two decimals, the texts 250, blank and
  // 0.004 become 250, 0 and 0, and only the first is kept. Negative amounts fall away likewise, as
  // the side comes from the account and not from a sign.
  const amounts = Object.entries(typed).map(
    ([code, text]) => [code, money.round(parseNumber(text) ?? 0)] as const,
  )
  return Object.fromEntries(amounts.filter(([, amount]) => amount > 0))
}

/** Balances are copied from a list, one after the other. */
function goOnWithEnter(event: KeyboardEvent<HTMLInputElement>): void {
  if (event.key !== 'Enter') return
  // Searches the whole block of balances and not just the card, so Enter moves on from the last
  // account of one type to the first of the next. The order is that of the document: the first
  // column from top to bottom, then the second.
  const all = event.currentTarget
    .closest('[data-balances]')
    ?.querySelectorAll<HTMLElement>('[data-figure="amount"]')
  const fields = [...(all ?? [])]
  // After the last field there is no next one, and the focus stays where it is.
  fields[fields.indexOf(event.currentTarget) + 1]?.focus()
}

interface TypeCardProps {
  type: AccountType
  accounts: readonly Account[]
  /**
   * The texts of the whole page, not only of this card; each row picks its own by account code.
   */
  typed: Readonly<Record<string, string>>
  disabled: boolean
  onType: (code: string, text: string) => void
}

function TypeCard({ type, accounts, typed, disabled, onType }: TypeCardProps) {
  // A type without eligible accounts gets no card, so no heading stands above an empty list.
  if (accounts.length === 0) return null
  return (
    <Card className="px-3 py-2">
      <SectionTitle>{accountTypeLabels[type]}</SectionTitle>
      {accounts.map((account) => {
        const { code, name } = account
        // The side follows from the account and is only shown, never chosen, which is why the
        // amounts are typed without a sign.
        const isDebit = opensOnDebit(account)
        // An account not yet typed in has no key, and the empty text keeps the field controlled
        // from the start.
        const text = typed[code] ?? ''
        return (
          <div key={code} className="flex items-center gap-3 border-border border-t py-1.5">
            <span className="flex min-w-0 flex-1 gap-x-3 max-sm:flex-col sm:items-center">
              <span className="num shrink-0 self-start font-mono text-secondary text-xs sm:w-10 sm:self-center">
                {code}
              </span>
              <Name shipped className="whitespace-normal text-sm">
                {name}
              </Name>
            </span>
            <AmountField
              aria-label={`رصيد ${shippedName(name)}`}
              placeholder="0"
              className="w-34 shrink-0 sm:w-44"
              disabled={disabled}
              value={text}
              error={amountFault(text) ?? undefined}
              onKeyDown={goOnWithEnter}
              onChange={(event) => onType(code, event.target.value)}
            />
            <span className="w-11 shrink-0 text-center">
              <ToneBadge tone={isDebit ? 'muted' : 'danger'}>{isDebit ? 'مدين' : 'دائن'}</ToneBadge>
            </span>
          </div>
        )
      })}
    </Card>
  )
}

function openingExport(
  accounts: readonly Account[],
  amounts: OpeningAmounts,
  money: MoneyFormatter,
): ExportTable {
  // Worked out by the same function and rounding as the totals at the foot of the page, so the
  // exported totals agree with those on screen.
  const { debit, credit } = openingTotals(amounts, accounts, (amount) => money.round(amount))
  return {
    title: 'الأرصدة الافتتاحية',
    fileBaseName: 'opening_balances',
    columns: ['الحساب', 'مدين', 'دائن'],
    rows: accounts.flatMap((account) => {
      const amount = amounts[account.code]
      // Accounts without an amount give an empty list, which flatMap removes, so the table holds
      // only the accounts that were filled in.
      if (!amount) return []
      // Written for the debit side and turned round for the credit side: 500 becomes 500 and
      // blank, or blank and 500. Reversing changes the array in place, which does no harm because
      // each account builds its own.
      const sides = [money.format(amount), '']
      return [[`${account.code} ${account.name}`, ...(opensOnDebit(account) ? sides : sides.reverse())]]
    }),
    footerTotals: ['الإجمالي', money.format(debit), money.format(credit)],
  }
}
