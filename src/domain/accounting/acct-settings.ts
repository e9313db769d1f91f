import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { changedFields, changedMeanwhile, isContested } from '#src/core/changed-fields.ts'
import { todayIso } from '#src/core/dates.ts'
import { toNumber } from '#src/core/numbers.ts'
import { defaultAccountCodes } from './account-codes.ts'

/** How the store keeps its books. */
export type AcctSettings = {
  /** Where money of a way to pay goes, by its key; one without an account goes to the cash box or the bank. */
  methodAccounts: Readonly<Record<string, string>>
  /** 1 to 12. */
  fiscalYearStartMonth: number
  /** Nothing is posted on this day or before it, closings excepted. */
  lockDate: string | null
  autoPostRecurring: boolean
  /** Debts age from the invoice's day or from the day on which they are due. */
  agingBasis: 'posting' | 'due'
  /** Takes received cheques and pays issued ones. */
  defaultBankAccount: string
  /** How many days after a sale on credit it is due. */
  defaultDueDays: number
}

export const defaultAcctSettings: AcctSettings = {
  methodAccounts: {},
  fiscalYearStartMonth: 1,
  lockDate: null,
  autoPostRecurring: true,
  agingBasis: 'posting',
  defaultBankAccount: defaultAccountCodes.bank,
  defaultDueDays: 30,
}

export const acctSettingKeys = {
  methodAccount: 'acct.method_account.',
  /** The copy that the postings read. */
  method: 'acct.method.',
  fiscalYearStartMonth: 'acct.fiscal_year_start_month',
  lockDate: 'acct.lock_date',
  autoPostRecurring: 'acct.auto_post_recurring',
  agingBasis: 'acct.aging_basis',
  defaultBankAccount: 'acct.default_bank_account',
  defaultDueDays: 'acct.default_due_days',
} as const
const keys = acctSettingKeys

export const acctPaymentMethods = [
  { key: 'cash', label: 'نقدي' },
  { key: 'card', label: 'شبكة / بطاقة' },
  { key: 'transfer', label: 'تحويل بنكي' },
  { key: 'wallet', label: 'محفظة إلكترونية' },
  { key: 'bank', label: 'بنك' },
] as const

/** Where money of a way to pay goes while nobody has chosen an account. */
export const defaultMethodAccountLabel = (method: string): string =>
  method === 'cash' ? 'الصندوق 1101' : 'البنك / الشبكة 1102'

type Written = Readonly<Record<string, string>>

/** What can't be read falls back to what holds without it. */
export function parseAcctSettings(written: Written): AcctSettings {
  const whole = (text: string | undefined, fallback: number, [least, most]: readonly [number, number]) => {
    const number = Number.parseInt(text ?? '', 10)
    return Math.min(most, Math.max(least, Number.isNaN(number) ? fallback : number))
  }
  const lockDate = (written[keys.lockDate] ?? '').trim()
  const methodAccounts = Object.entries(written).flatMap(([key, code]) =>
    key.startsWith(keys.methodAccount) && code ? [[key.slice(keys.methodAccount.length), code]] : [],
  )
  return {
    methodAccounts: Object.fromEntries(methodAccounts),
    fiscalYearStartMonth: whole(written[keys.fiscalYearStartMonth], 1, [1, 12]),
    lockDate: lockDate.length >= 10 ? lockDate.slice(0, 10) : null,
    autoPostRecurring: written[keys.autoPostRecurring] !== '0',
    agingBasis: written[keys.agingBasis] === 'due' ? 'due' : 'posting',
    defaultBankAccount: written[keys.defaultBankAccount] || defaultAcctSettings.defaultBankAccount,
    defaultDueDays: whole(written[keys.defaultDueDays], defaultAcctSettings.defaultDueDays, [0, 365]),
  }
}

export function serializeAcctSettings(settings: AcctSettings): Record<string, string> {
  const accounts = acctPaymentMethods.flatMap(({ key }) => {
    const code = settings.methodAccounts[key] ?? ''
    return [
      [keys.methodAccount + key, code],
      [keys.method + key, code],
    ]
  })
  return {
    [keys.fiscalYearStartMonth]: String(settings.fiscalYearStartMonth),
    [keys.lockDate]: settings.lockDate ?? '',
    [keys.autoPostRecurring]: settings.autoPostRecurring ? '1' : '0',
    [keys.agingBasis]: settings.agingBasis,
    [keys.defaultBankAccount]: settings.defaultBankAccount,
    [keys.defaultDueDays]: String(settings.defaultDueDays),
    ...Object.fromEntries(accounts),
  }
}

export const acctSettingsService = {
  async load(api: ApiClient): Promise<AcctSettings> {
    const reply = await api.rpc('acct_settings_load', {})
    const written = Object.entries((Array.isArray(reply) ? reply[0] : reply) ?? {})
    return parseAcctSettings(Object.fromEntries(written.map(([key, value]) => [key, String(value ?? '')])))
  },

  /**
   * With what they were `before`, only those are written that were changed, and none where somebody else has changed one of
   * them since.
   */
  async save(api: ApiClient, settings: AcctSettings, before?: AcctSettings): Promise<number> {
    const written = serializeAcctSettings(settings)
    const seen = before && serializeAcctSettings(before)
    const p_settings = seen ? (changedFields(written, seen) as Record<string, string>) : written
    if (seen && isContested(p_settings, seen, serializeAcctSettings(await this.load(api)))) {
      throw new ApiError(changedMeanwhile, 409, 'changed')
    }
    return toNumber((await api.rpc('acct_settings_save', { p_settings })) as number | string | null)
  },
}

/** The fiscal year in which a day lies, by the month that it begins with. */
export function fiscalYearOf(
  startMonth: number,
  today: string = todayIso(),
): { start: string; end: string; label: string } {
  const [year = 0, month = 1] = today.split('-').map(Number)
  const first = month >= startMonth ? year : year - 1
  const isoDay = (date: Date) => date.toISOString().slice(0, 10)
  return {
    start: isoDay(new Date(Date.UTC(first, startMonth - 1, 1))),
    end: isoDay(new Date(Date.UTC(first + 1, startMonth - 1, 0))),
    label: startMonth === 1 ? String(first) : `${first}/${first + 1}`,
  }
}

/** The accounts that postings name by their codes. */
export const systemAccountRows: readonly { label: string; code: string }[] = [
  { label: 'الصندوق', code: defaultAccountCodes.cash },
  { label: 'البنك / الشبكة', code: defaultAccountCodes.bank },
  { label: 'ذمم العملاء', code: defaultAccountCodes.receivables },
  { label: 'المخزون', code: defaultAccountCodes.inventory },
  { label: 'ضريبة القيمة المضافة — مدخلات', code: defaultAccountCodes.vatInput },
  { label: 'أوراق القبض', code: defaultAccountCodes.notesReceivable },
  { label: 'ذمم الموردين', code: defaultAccountCodes.payables },
  { label: 'أمانات العملاء', code: defaultAccountCodes.customerDeposits },
  { label: 'ضريبة القيمة المضافة المستحقة', code: defaultAccountCodes.vatPayable },
  { label: 'أوراق الدفع', code: defaultAccountCodes.notesPayable },
  { label: 'رأس المال', code: defaultAccountCodes.capital },
  { label: 'الأرباح المرحّلة', code: defaultAccountCodes.retainedEarnings },
  { label: 'إيرادات المبيعات', code: defaultAccountCodes.salesRevenue },
  { label: 'خصومات مسموح بها', code: defaultAccountCodes.salesDiscounts },
  { label: 'رسوم التوصيل والخدمة', code: defaultAccountCodes.serviceFees },
  { label: 'تكلفة البضاعة المباعة', code: defaultAccountCodes.cogs },
  { label: 'مرتجعات المبيعات', code: defaultAccountCodes.salesReturns },
  { label: 'مصروفات عامة', code: defaultAccountCodes.operatingExpenses },
  { label: 'الرواتب والأجور', code: defaultAccountCodes.salaries },
  { label: 'مصروف الإهلاك', code: defaultAccountCodes.depreciationExpense },
  { label: 'هالك ومفقودات المخزون', code: defaultAccountCodes.stockLosses },
]
