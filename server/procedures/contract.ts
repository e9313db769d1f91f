import type { z } from 'zod'
import type * as activity from './activity.ts'
import type * as attendance from './attendance.ts'
import type * as cashBank from './cash-bank.ts'
import type * as catalogue from './catalogue.ts'
import type * as customers from './customers.ts'
import type * as einvoicing from './einvoicing.ts'
import type * as journal from './journal.ts'
import type * as ledgers from './ledgers.ts'
import type * as offline from './offline.ts'
import type * as products from './products.ts'
import type * as purchasing from './purchasing.ts'
import type * as reports from './reports.ts'
import type * as restaurant from './restaurant.ts'
import type * as sales from './sales.ts'
import type * as salesLists from './sales-lists.ts'
import type * as security from './security.ts'
import type * as shifts from './shifts.ts'
import type * as staff from './staff.ts'
import type * as stock from './stock.ts'
import type * as store from './store.ts'
import type * as treasury from './treasury.ts'

/** Every area file of this folder. Types alone: the web application reads them, and nothing of the server with them. */
type Areas = typeof activity &
  typeof attendance &
  typeof catalogue &
  typeof cashBank &
  typeof customers &
  typeof einvoicing &
  typeof journal &
  typeof ledgers &
  typeof offline &
  typeof reports &
  typeof products &
  typeof purchasing &
  typeof restaurant &
  typeof sales &
  typeof salesLists &
  typeof security &
  typeof shifts &
  typeof staff &
  typeof stock &
  typeof store &
  typeof treasury

/** What each procedure takes, by its name. A call of any other name or argument does not compile. */
export type ProcedureArgs = ToCome & {
  [Name in keyof Areas as Areas[Name] extends { may: unknown; args: z.ZodType }
    ? Name
    : never]: Areas[Name] extends {
    args: infer Args extends z.ZodType
  }
    ? z.input<Args>
    : never
}

/** Called already by pages that do without the answer until there is one. */
interface ToCome {
  trial_balance: { p_as_of: string | null; p_from: string | null; p_roll_up: boolean }
  income_statement: { p_from: string | null; p_to: string | null }
  balance_sheet: { p_as_of: string | null }
  cash_flow_statement: { p_from: string | null; p_to: string | null }
  party_statement: {
    p_account_code: '1103' | '2101'
    p_party_id: string
    p_from: string | null
    p_to: string | null
  }
  report_vat_detail: {
    p_from: string | null
    p_to: string | null
    p_list?: 'sales' | 'adjustments' | 'purchases'
    p_limit: number
    p_offset: number
  }
  staff_week_roster: { p_week_start: string | null }
}
