/*
 * Reads the accounting settings, lets an administrator change them in one form and saves them
 * together. formOf turns the stored settings into form fields and settingsOf turns them back, so
 * the two must change together. SettingsForm keeps two versions apart: `loaded`, the latest one
 * read, and `read`, the one the form is based on, which goes along with the save. Faults in the
 * due days and the lock date are worked out on each render and stop the save. Other users see the
 * same page with its fields disabled.
 */
import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { useIsAdmin } from '#src/access/use-access.ts'
import { addDays } from '#src/core/date-presets.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import { monthNames } from '#src/core/month-names.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { postableAccounts } from '#src/domain/accounting/accounts.ts'
import {
  type AcctSettings,
  acctPaymentMethods,
  acctSettingsService,
  defaultMethodAccountLabel,
  fiscalYearOf,
  systemAccountRows,
} from '#src/domain/accounting/acct-settings.ts'
import { type CashBankAccount, isCashAccount, useCashBankAccounts } from '#src/domain/accounting/cash-bank.ts'
import { useAccounts } from '#src/domain/accounting/use-accounts.ts'
import { storeSettings } from '#src/domain/settings/store-settings.ts'
import { Button } from '#src/ui/button.tsx'
import { Card, Page, PageHeader } from '#src/ui/card.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { useForm } from '#src/ui/form-dialog.tsx'
import { Name, shippedName } from '#src/ui/name.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { CompactTable, SectionTitle } from '#src/ui/summary.tsx'
import { CheckRow } from '#src/ui/tick-rows.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useUnsaved } from '#src/ui/unsaved.ts'
import { useAction } from '#src/ui/use-action.ts'

const settingsQuery = queryKeys.rpc('acct_settings_load', {})

/** How the store keeps its books; every posting follows what is chosen here. */
export default function AccountingSettingsPage() {
  const api = useApi()
  const query = useQuery({ queryKey: settingsQuery, queryFn: () => acctSettingsService.load(api) })
  // Data is looked at before the state of the query, so a later read that fails leaves the form,
  // and what was typed into it, in place. QueryBody below serves just the time before there is
  // data, hence its empty child.
  if (query.data) return <SettingsForm loaded={query.data} />
  return (
    <Page>
      <PageHeader title={pageTitle} />
      <QueryBody query={query}>{() => null}</QueryBody>
    </Page>
  )
}

const pageTitle = 'إعدادات المحاسبة'

const agingBases = [
  { value: 'posting', label: 'تاريخ الفاتورة' },
  { value: 'due', label: 'تاريخ الاستحقاق' },
] as const

/**
 * Taken from the list of payment methods. formOf, settingsOf and the fields on the page all walk
 * that same list, so a method added there gets its field and is saved without a change here.
 */
type Method = (typeof acctPaymentMethods)[number]['key']

/** The settings as the page writes them: a field for each way to pay, and days as they are typed. */
const formOf = ({
  methodAccounts,
  defaultDueDays,
  lockDate,
  fiscalYearStartMonth,
  ...rest
}: AcctSettings) => ({
  ...rest,
  startMonth: String(fiscalYearStartMonth),
  lockDate: lockDate ?? '',
  dueDays: String(defaultDueDays),
  ...(Object.fromEntries(acctPaymentMethods.map(({ key }) => [key, methodAccounts[key] ?? ''])) as Record<
    Method,
    string
  >),
})
type Written = ReturnType<typeof formOf>

/**
 * Undoes formOf: '7' becomes month 7, and an empty lock date becomes null. Due days that can't be
 * read would turn into 0 here, but submit stops such text beforehand.
 */
const settingsOf = (written: Written): AcctSettings => ({
  methodAccounts: Object.fromEntries(
    acctPaymentMethods.flatMap(({ key }) => {
      const code = written[key]
      // A method left at its default holds '' and is dropped, not saved as an empty code. With one
      // method set to '1101' and the others blank, methodAccounts holds that single pair.
      return code ? [[key, code]] : []
    }),
  ),
  fiscalYearStartMonth: Number(written.startMonth),
  lockDate: written.lockDate || null,
  autoPostRecurring: written.autoPostRecurring,
  agingBasis: written.agingBasis,
  defaultBankAccount: written.defaultBankAccount,
  defaultDueDays: parseNumber(written.dueDays) ?? 0,
})

/**
 * Text that gives no number, or a fraction such as 2.5, gets the first message, and 366 gets the
 * second. Both ends, 0 and 365, are accepted.
 */
function dueDaysFault(text: string): string | null {
  const days = parseNumber(text)
  if (days === null || !Number.isInteger(days)) return 'أدخل عدداً صحيحاً'
  return days < 0 || days > 365 ? 'القيمة بين 0 و365 يوماً' : null
}

const accountLabel = ({ code, name }: Pick<CashBankAccount, 'code' | 'name'>) =>
  `${code} ${shippedName(name)}`

function SettingsForm({ loaded }: { loaded: AcctSettings }) {
  const api = useApi()
  // Decides whether the save button is there and whether the fieldset is enabled. The date field
  // and the button that removes the lock ask it as well.
  const mayEdit = useIsAdmin()
  // Empty until the cash and bank accounts have been read. Both kinds of list built from it below
  // still offer the code that is already chosen in that time.
  const money = postableAccounts(useCashBankAccounts().data ?? [])
  const chart = useAccounts().data
  const form = useForm(() => formOf(loaded))
  /** What the form was opened on; what others save meanwhile is taken while nothing has been typed. */
  const [read, setRead] = useState(loaded)
  // Setting state during a render makes React render again at once, before the old values reach
  // the screen. setRead makes the first condition false on the next pass, which ends the loop.
  // Once something has been typed, neither the form nor `read` follows `loaded`, so the typing is
  // kept.
  if (read !== loaded && !form.changed) {
    setRead(loaded)
    form.restart(formOf(loaded))
  }
  const { values, set } = form
  const daysFault = dueDaysFault(values.dueDays)
  // The latest day that can be locked, used as the picker's upper limit and in the check below.
  const yesterday = todayIso(addDays(todayIso(), -1))
  // ISO dates compare as text in calendar order, so no parsing is needed. No lock is '', which
  // sorts before every date and therefore gives no fault.
  const lockFault = values.lockDate > yesterday ? 'تاريخ القفل يجب أن يسبق تاريخ اليوم' : null

  const save = useAction({
    // The settings are saved first and the store's own copy is reloaded after that. A failed
    // reload is swallowed: the save has gone through by then and must not be reported as failed.
    call: async (written: Written) => {
      // Passes `read`, not `loaded`: while there is unsaved typing, `loaded` may already hold what
      // someone else saved, and this form was not based on that.
      await acctSettingsService.save(api, settingsOf(written), read)
      // Other pages go by what the application knows of the store: the lock date, the terms of credit.
      await storeSettings.reload(api).catch(() => undefined)
    },
    success: 'تم حفظ إعدادات المحاسبة',
    failure: 'تعذّر حفظ إعدادات المحاسبة',
    refresh: [['rpc', 'acct_settings_load'], ['settings']],
    onDone: (_, written) => {
      setRead(settingsOf(written))
      form.restart(written)
    },
  })
  useUnsaved({ changed: form.changed, busy: save.busy })

  // Only the first fault is announced, due days before lock date, though each also stands at its
  // own field. settingsOf relies on this check to get days it can read.
  function submit(): void {
    const fault = daysFault ?? lockFault
    if (fault) toast.error(fault)
    else void save.run(values)
  }

  const banks = money.filter((account) => !isCashAccount(account))
  // Undefined both before the chart is read and when the chart lacks the code. Where the
  // difference matters, `chart` itself has to be looked at too.
  const nameOf = (code: string) => chart?.find((account) => account.code === code)?.name
  // With no bank account to offer, the current default stands alone in the list, so the select
  // still has an option for its value. That entry starts with a blank name, which is filled from
  // the chart, or stays blank if the chart doesn't have one.
  const bankOptions = (banks.length > 0 ? banks : [{ code: values.defaultBankAccount, name: '' }]).map(
    ({ code, name }) => ({ value: code, label: accountLabel({ code, name: name || (nameOf(code) ?? '') }) }),
  )
  // Follows the month in the form, not the saved one, so the year shown below changes as soon as
  // another month is picked.
  const year = fiscalYearOf(Number(values.startMonth))

  // The fieldset is disabled during a save too. Otherwise something typed in the meantime would be
  // wiped out when the form restarts on the values that were sent.
  return (
    <Page>
      {/* The page is long: the one save stays in reach. */}
      <div className="sticky top-0 z-10 -mx-3 bg-background px-3 py-1.5 lg:-mx-5 lg:px-5">
        <PageHeader
          title={pageTitle}
          actions={
            mayEdit && (
              <Button size="sm" variant="primary" icon="check" loading={save.busy} onClick={submit}>
                حفظ الإعدادات
              </Button>
            )
          }
        />
      </div>
      {!mayEdit && (
        <NoticeBox tone="warning" icon="lock">
          العرض فقط — التعديل للمالك/المدير العام
        </NoticeBox>
      )}
      <fieldset disabled={!mayEdit || save.busy} className="min-w-0">
        <div className="grid items-start gap-2.5 lg:grid-cols-2">
          <div className="flex min-w-0 flex-col gap-2.5">
            <Section title="ربط طرق الدفع بحسابات النقدية">
              <div className="grid gap-2.5 sm:max-lg:grid-cols-2 2xl:grid-cols-2">
                {acctPaymentMethods.map(({ key, label }) => (
                  <SelectField
                    key={key}
                    label={label}
                    placeholder={`الافتراضي (${defaultMethodAccountLabel(key)})`}
                    options={withChosen(money, values[key], nameOf)}
                    names
                    {...form.field(key)}
                  />
                ))}
              </div>
              <Note>
                كل تحصيل أو دفع بهذه الطريقة يُرحَّل إلى الحساب المختار (يسري على العمليات الجديدة فقط)
              </Note>
            </Section>
            <Section title="قفل الترحيل">
              <div className="flex flex-wrap items-end gap-2">
                <DateField
                  label="تاريخ قفل الترحيل"
                  className="min-w-48 flex-1"
                  max={yesterday}
                  disabled={!mayEdit}
                  value={values.lockDate}
                  onChange={(lockDate) => set({ lockDate })}
                  error={lockFault ?? undefined}
                />
                {values.lockDate && mayEdit && (
                  <Button icon="lock_open" onClick={() => set({ lockDate: '' })}>
                    إزالة القفل
                  </Button>
                )}
              </div>
              <p className="font-semibold text-sm">
                {values.lockDate
                  ? `القفل مفعّل حتى ${formatDate(values.lockDate)}`
                  : 'لا يوجد قفل حالياً — اختر تاريخاً لتفعيله'}
              </p>
              <Note>لا يمكن ترحيل أي قيد بتاريخٍ في هذا اليوم أو قبله (عدا قيود الإقفال)</Note>
            </Section>
          </div>
          <div className="flex min-w-0 flex-col gap-2.5">
            <Section title="السنة المالية">
              <SelectField
                label="أول شهر في السنة المالية"
                options={monthNames.map((label, index) => ({ value: String(index + 1), label }))}
                {...form.field('startMonth')}
              />
              <p className="text-secondary text-sm">
                السنة المالية الحالية: <b className="num">{year.label}</b> — من{' '}
                <span className="num">{formatDate(year.start)}</span> إلى{' '}
                <span className="num">{formatDate(year.end)}</span>
              </p>
            </Section>
            <Section title="الذمم">
              <SegmentedControl
                label="أساس احتساب شرائح أعمار الذمم"
                options={agingBases}
                value={values.agingBasis}
                onChange={(agingBasis) => set({ agingBasis })}
              />
              <Note>أساس احتساب شرائح أعمار الذمم في تقرير الأعمار</Note>
              <TextField
                ltr
                inputMode="numeric"
                data-figure="amount"
                label="أيام الاستحقاق الافتراضية للبيع الآجل"
                {...form.field('dueDays')}
                error={daysFault ?? undefined}
              />
            </Section>
            <Section title="القيود المتكررة">
              <CheckRow
                label="ترحيل القيود المتكررة المستحقة تلقائياً عند تشغيل التطبيق"
                checked={values.autoPostRecurring}
                onChange={(autoPostRecurring) => set({ autoPostRecurring })}
              />
            </Section>
            <Section title="البنك الافتراضي">
              <SelectField
                label="حساب البنك الافتراضي"
                names
                options={bankOptions}
                {...form.field('defaultBankAccount')}
              />
              <Note>يُستخدم لإيداع الشيكات المقبوضة وصرف الشيكات الصادرة</Note>
            </Section>
          </div>
        </div>
      </fieldset>
      <Section title="حسابات النظام (ثابتة في المحرّك)">
        <CompactTable
          dense
          head={['البند', 'الرمز', 'اسم الحساب في الشجرة']}
          rows={systemAccountRows.map(({ label, code }) => {
            // A code without a name is reported as absent only once the chart has been read. Until
            // then the cell stays empty, so a slow read doesn't look like a chart with accounts
            // gone.
            const name = nameOf(code)
            return [
              label,
              <span key="code" className="num font-mono">
                {code}
              </span>,
              name || !chart ? (
                <Name key="name" shipped>
                  {name ?? ''}
                </Name>
              ) : (
                <span key="name" className="font-semibold text-danger">
                  — غير موجود
                </span>
              ),
            ]
          })}
        />
        <Note>تُعدَّل أسماؤها من شجرة الحسابات؛ أرقامها ثابتة لسلامة الترحيل</Note>
      </Section>
    </Page>
  )
}

/** An account that was chosen and is no longer active goes on taking the money, and must be seen. */
function withChosen(
  accounts: readonly CashBankAccount[],
  chosen: string,
  nameOf: (code: string) => string | undefined,
) {
  // A blank choice needs no option of its own, since the placeholder stands for it. With 1101 and
  // 1102 offered and 1105 chosen, 1105 is added at the end under its name from the chart;
  // otherwise the select would have no option for its value.
  const isOffered = !chosen || accounts.some(({ code }) => code === chosen)
  const all = isOffered ? accounts : [...accounts, { code: chosen, name: nameOf(chosen) ?? '' }]
  return all.map((account) => ({ value: account.code, label: accountLabel(account) }))
}

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <Card className="flex flex-col gap-2.5 px-4 pt-2 pb-4">
    <SectionTitle>{title}</SectionTitle>
    {children}
  </Card>
)

const Note = ({ children }: { children: string }) => <p className="text-hint text-xs">{children}</p>
