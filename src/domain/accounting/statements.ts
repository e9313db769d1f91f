/*
 * Asks the server for the financial statements and works out the totals shown with them. Each
 * reply goes through a zod schema that fills gaps and, for some statements, renames fields to
 * camel case; a reader ties that schema to the name of one server function. The two service
 * objects turn a query into `p_…` arguments and call the readers. The totals functions at the end
 * take parsed replies, ask the server nothing and keep no state.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { type NumberInput, toNumber } from '#src/core/numbers.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { rpcFigures, rpcObject } from '#src/core/rpc.ts'
import { isUuid } from '../is-uuid.ts'

/** Days as `YYYY-MM-DD`, both included; without them the period is open. */
export type ReportPeriod = { from?: string | null; to?: string | null }

/**
 * An open end is sent as an explicit null. `??` replaces only null and undefined, so an empty text
 * would be passed on as it is.
 */
const periodArgs = ({ from, to }: ReportPeriod) => ({ p_from: from ?? null, p_to: to ?? null })

/** Numbers come as numbers or as texts, and one that is missing is 0. */
const figure = z
  .unknown()
  .optional()
  .transform((value) => toNumber(value as NumberInput))

const breakdownRow = z.object({ code: textOr(''), label: textOr(''), amount: figure })
export type BreakdownRow = z.output<typeof breakdownRow>

/** Parts of a statement in their order: a list, since two accounts may have one name. */
const breakdown = z
  .array(breakdownRow)
  .nullish()
  .transform((rows) => rows ?? [])

/**
 * Rounded once, after adding, so that binary remainders do not show: 0.1 + 0.2 gives
 * 0.30000000000000004 before rounding. An empty list gives 0.
 */
export const sumBreakdown = (rows: readonly BreakdownRow[]): number =>
  round4(rows.reduce((sum, { amount }) => sum + amount, 0))

/**
 * `code`, `name` and `type` have no default: a row without one of them does not pass the schema.
 */
const trialBalanceRow = z.object({
  account_id: optionalText,
  code: z.string(),
  name: z.string(),
  type: z.string(),
  parent_code: optionalText,
  debit: numberOrZero,
  credit: numberOrZero,
  /** Above zero on the account's normal side. */
  balance: numberOrZero,
})
export type TrialBalanceRow = z.output<typeof trialBalanceRow>

const generalLedgerRow = z.object({
  line_id: z.coerce.string(),
  entry_date: z.string(),
  entry_id: optionalText,
  entry_number: textOr('—'),
  description: textOr(''),
  is_manual: z.boolean().default(false),
  notes: optionalText,
  debit: numberOrZero,
  credit: numberOrZero,
  running_balance: numberOrZero,
})
export type GeneralLedgerRow = z.output<typeof generalLedgerRow>

const accountLedger = z.object({
  /** Before the first day. */
  opening: numberOrZero,
  closing: numberOrZero,
  /** Sums and number of all movements of the period, not of the page alone. */
  debit: numberOrZero,
  credit: numberOrZero,
  total_count: numberOrZero,
  /** Newest first. */
  rows: z.array(generalLedgerRow).default([]),
})
export type AccountLedger = z.output<typeof accountLedger>

/**
 * Returns, discounts and costs stay amounts of their own here; `incomeStatementTotals` takes them
 * off. The two breakdowns only explain figures and enter no total there.
 */
const incomeStatement = z
  .object({
    sales_revenue: figure,
    other_revenue: figure,
    sales_returns: figure,
    sales_discounts: figure,
    cogs: figure,
    operating_expenses: figure,
    expense_breakdown: breakdown,
    revenue_breakdown: breakdown,
  })
  .transform((reply) => ({
    salesRevenue: reply.sales_revenue,
    otherRevenue: reply.other_revenue,
    salesReturns: reply.sales_returns,
    salesDiscounts: reply.sales_discounts,
    cogs: reply.cogs,
    operatingExpenses: reply.operating_expenses,
    expenseBreakdown: reply.expense_breakdown,
    revenueBreakdown: reply.revenue_breakdown,
  }))
export type IncomeStatement = z.output<typeof incomeStatement>

/**
 * The profit of the period comes beside the equity list, not inside it, and `balanceSheetTotals`
 * adds it to equity.
 */
const balanceSheet = z
  .object({ assets: breakdown, liabilities: breakdown, equity: breakdown, period_profit: figure })
  .transform(({ period_profit: periodProfit, ...parts }) => ({ ...parts, periodProfit }))
export type BalanceSheet = z.output<typeof balanceSheet>

/**
 * The columns that `agingTotals` adds up. `total` is summed like the others, from each row's own
 * total, and not worked out from the buckets.
 */
const agingBuckets = ['current_due', 'd1_30', 'd31_60', 'd61_90', 'd90_plus', 'total'] as const
type AgingFigures = Record<(typeof agingBuckets)[number], number>

const agingRow = z.object({
  party_id: optionalText,
  party_name: textOr('غير محدد'),
  current_due: numberOrZero,
  d1_30: numberOrZero,
  d31_60: numberOrZero,
  d61_90: numberOrZero,
  d90_plus: numberOrZero,
  total: numberOrZero,
})
export type AgingRow = z.output<typeof agingRow>

/**
 * Each line's `balance` is taken as sent, not computed from debit and credit. Missing `lines`
 * become an empty list, but null is refused, since a zod default replaces only undefined.
 */
const partyStatement = z.object({
  opening: figure,
  lines: z
    .array(
      z.object({
        date: textOr(''),
        entry_id: optionalText,
        entry_number: textOr(''),
        description: textOr(''),
        is_manual: z.boolean().default(false),
        debit: figure,
        credit: figure,
        balance: figure,
      }),
    )
    .default([]),
})
export type PartyStatement = z.output<typeof partyStatement>
export type PartyStatementLine = PartyStatement['lines'][number]

/**
 * `netDue` is the server's figure; it is not recalculated from the output and input tax.
 */
const vatReport = z
  .object({
    rows: z.array(z.object({ label: textOr(''), base: figure, tax: figure })).default([]),
    output_vat: figure,
    output_adjustments: figure,
    input_vat: figure,
    net_due: figure,
  })
  .transform((reply) => ({
    rows: reply.rows,
    outputVat: reply.output_vat,
    outputAdjustments: reply.output_adjustments,
    inputVat: reply.input_vat,
    netDue: reply.net_due,
  }))
export type VatReport = z.output<typeof vatReport>

const vatDetailLines = z
  .array(
    z.object({
      line_id: textOr(''),
      date: textOr(''),
      doc_type: textOr('قيد محاسبي'),
      doc_number: textOr('—'),
      party: textOr('—'),
      /** Null where the document knows no taxed amount. */
      taxable: z.number().nullable().default(null),
      vat: figure,
      /** Percent. */
      tax_rate: z.number().nullable().default(null),
      entry_id: textOr(''),
      source_id: optionalText,
    }),
  )
  .default([])
/**
 * The default of `counts` steps in only when the whole object is missing.
 */
const vatDetail = z.object({
  sales: vatDetailLines,
  adjustments: vatDetailLines,
  purchases: vatDetailLines,
  /** How many documents each list has in all. */
  counts: z
    .object({ sales: numberOrZero, adjustments: numberOrZero, purchases: numberOrZero })
    .default({ sales: 0, adjustments: 0, purchases: 0 }),
})
export type VatDetail = z.output<typeof vatDetail>
export type VatDetailLine = VatDetail['sales'][number]
export type VatDetailQuery = ReportPeriod & {
  /** One list alone; without it the beginning of each. */
  list?: 'sales' | 'adjustments' | 'purchases'
  /**
   * 100 when left out.
   */
  limit?: number
  /**
   * How many documents to skip, 0 when left out: with a limit of 100, an offset of 200 asks for
   * the third hundred.
   */
  offset?: number
}

/**
 * The reply brings no closing cash; `cashFlowTotals` derives it from the opening and the three
 * parts.
 */
const cashFlowStatement = z.object({
  /** The cash at the start. */
  opening: figure,
  operating: breakdown,
  investing: breakdown,
  financing: breakdown,
})
export type CashFlowStatement = z.output<typeof cashFlowStatement>

/**
 * Built once when the module loads. `rpcFigures` readers give a list of rows, `rpcObject` readers
 * a single object.
 */
const readTrialBalance = rpcFigures('trial_balance', trialBalanceRow)
const readAccountLedger = rpcObject('general_ledger_by_code', accountLedger)
const readIncomeStatement = rpcObject('income_statement', incomeStatement)
const readBalanceSheet = rpcObject('balance_sheet', balanceSheet)
const readAging = rpcFigures('report_aging_buckets', agingRow)
const readPartyStatement = rpcObject('party_statement', partyStatement)
const readVatReport = rpcObject('report_tax', vatReport)
const readVatDetail = rpcObject('report_vat_detail', vatDetail)
const readCashFlow = rpcObject('cash_flow_statement', cashFlowStatement)

/** Customers owe on the first account, suppliers are owed on the second. */
type PartyAccount = '1103' | '2101'
export type AgingQuery = { asOf: string; accountCode: PartyAccount; basis: 'posting' | 'due' }
export type PartyStatementQuery = ReportPeriod & { accountCode: PartyAccount; partyId: string }

/**
 * The trial balance sends the last day as `p_as_of` instead of `p_to`, which is why it does not
 * use `periodArgs`.
 */
export const accountingReportsApi = {
  /** Rolled up, each account carries what stands under it too. */
  trialBalance: (
    api: ApiClient,
    { from, to, rollUp = false }: ReportPeriod & { rollUp?: boolean } = {},
  ): Promise<TrialBalanceRow[]> =>
    readTrialBalance(api, { p_as_of: to ?? null, p_from: from ?? null, p_roll_up: rollUp }),

  ledger: (
    api: ApiClient,
    code: string,
    { limit = 100, offset = 0, ...period }: ReportPeriod & { limit?: number; offset?: number } = {},
  ): Promise<AccountLedger> =>
    readAccountLedger(api, {
      p_account_code: code,
      ...periodArgs(period),
      p_limit: limit,
      p_offset: offset,
    }),

  incomeStatement: (api: ApiClient, period: ReportPeriod): Promise<IncomeStatement> =>
    readIncomeStatement(api, periodArgs(period)),

  balanceSheet: (api: ApiClient, asOf: string | null): Promise<BalanceSheet> =>
    readBalanceSheet(api, { p_as_of: asOf }),
}

export const ledgerReportsService = {
  // `||` turns an empty day into null too, where `??` would send the empty text.
  agedBalance: (api: ApiClient, { asOf, accountCode, basis }: AgingQuery): Promise<AgingRow[]> =>
    readAging(api, { p_as_of: asOf || null, p_account_code: accountCode, p_basis: basis }),

  async partyStatement(
    api: ApiClient,
    { accountCode, partyId, ...period }: PartyStatementQuery,
  ): Promise<PartyStatement> {
    // Answered without a request: while no valid party is given, the caller gets an empty
    // statement and not an error.
    if (!isUuid(partyId)) return { opening: 0, lines: [] }
    return readPartyStatement(api, {
      p_account_code: accountCode,
      p_party_id: partyId,
      ...periodArgs(period),
    })
  },

  vatReport: (api: ApiClient, period: ReportPeriod): Promise<VatReport> =>
    readVatReport(api, periodArgs(period)),

  /** The documents behind the return, newest first. */
  vatDetail: (
    api: ApiClient,
    { list, limit = 100, offset = 0, ...period }: VatDetailQuery,
  ): Promise<VatDetail> =>
    readVatDetail(api, { ...periodArgs(period), p_list: list, p_limit: limit, p_offset: offset }),

  cashFlow: (api: ApiClient, period: ReportPeriod): Promise<CashFlowStatement> =>
    readCashFlow(api, periodArgs(period)),
}

/**
 * Expects what is taken off as positive amounts. Sales of 1000 and other revenue of 50, less
 * returns of 100 and discounts of 50, give a net revenue of 900; costs of 500 leave a gross profit
 * of 400, and expenses of 250 a net profit of 150.
 */
export function incomeStatementTotals(statement: IncomeStatement) {
  const { salesRevenue, otherRevenue, salesReturns, salesDiscounts, cogs, operatingExpenses } = statement
  const netRevenue = round4(salesRevenue + otherRevenue - salesReturns - salesDiscounts)
  const grossProfit = round4(netRevenue - cogs)
  return { netRevenue, grossProfit, netProfit: round4(grossProfit - operatingExpenses) }
}

/** A cent more or less is the rounding of what is shown, and no fault. */
const isEqual = (one: number, other: number): boolean => Math.abs(round4(one - other)) < 0.01

/**
 * Assets of 1000 against liabilities of 600, an equity list of 300 and a profit of 100: equity
 * becomes 400, both sides come to 1000 and the sheet is balanced. Without the profit the sides
 * would lie 100 apart. A gap of 0.005 still counts as balanced.
 */
export function balanceSheetTotals(sheet: BalanceSheet) {
  const assets = sumBreakdown(sheet.assets)
  const liabilities = sumBreakdown(sheet.liabilities)
  const equity = round4(sumBreakdown(sheet.equity) + sheet.periodProfit)
  const liabilitiesAndEquity = round4(liabilities + equity)
  return {
    assets,
    liabilities,
    equity,
    liabilitiesAndEquity,
    balanced: isEqual(assets, liabilitiesAndEquity),
  }
}

/** For a trial balance that is not rolled up, where each amount stands once. */
export function trialBalanceCheck(rows: readonly Pick<TrialBalanceRow, 'debit' | 'credit'>[]) {
  // In rolled-up rows, 100 booked on an account would stand in its parent's row as well and be
  // counted twice.
  const debit = round4(rows.reduce((sum, row) => sum + row.debit, 0))
  const credit = round4(rows.reduce((sum, row) => sum + row.credit, 0))
  return { debit, credit, balanced: isEqual(debit, credit) }
}

/**
 * Without rows each bucket is 0. The cast is needed because `Object.fromEntries` forgets which
 * keys it was given.
 */
export const agingTotals = (rows: readonly AgingFigures[]): AgingFigures =>
  Object.fromEntries(
    agingBuckets.map((bucket) => [bucket, round4(rows.reduce((sum, row) => sum + row[bucket], 0))]),
  ) as AgingFigures

/**
 * Operating rows of 500 and −200, an investing row of −300 and a financing row of 100 give an
 * inflow of 600, an outflow of 500 and a net of 100; from an opening of 50 the cash closes at 150.
 */
export function cashFlowTotals(statement: CashFlowStatement) {
  const { opening, operating, investing, financing } = statement
  // Inflow and outflow go by the sign of each row and not by its part, so one part can add to
  // both.
  const all = [...operating, ...investing, ...financing]
  const inflow = sumBreakdown(all.filter(({ amount }) => amount > 0))
  // Outflow is kept as a positive sum: −200 becomes 200, while a row of 500 becomes 0 and adds
  // nothing.
  const outflow = sumBreakdown(all.map((row) => ({ ...row, amount: Math.max(0, -row.amount) })))
  const net = round4(inflow - outflow)
  return {
    operating: sumBreakdown(operating),
    investing: sumBreakdown(investing),
    financing: sumBreakdown(financing),
    inflow,
    outflow,
    net,
    closing: round4(opening + net),
  }
}
