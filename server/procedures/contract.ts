import type { z } from 'zod'
import type * as accountingSettings from './accounting-settings.ts'
import type * as activity from './activity.ts'
import type * as attendance from './attendance.ts'
import type * as auditTrail from './audit-trail.ts'
import type * as catalogue from './catalogue.ts'
import type * as customers from './customers.ts'
import type * as einvoicing from './einvoicing.ts'
import type * as fiscalPeriods from './fiscal-periods.ts'
import type * as inventoryValue from './inventory-value.ts'
import type * as offline from './offline.ts'
import type * as products from './products.ts'
import type * as purchasing from './purchasing.ts'
import type * as recurring from './recurring.ts'
import type * as reports from './reports.ts'
import type * as restaurant from './restaurant.ts'
import type * as sales from './sales.ts'
import type * as salesLists from './sales-lists.ts'
import type * as security from './security.ts'
import type * as shifts from './shifts.ts'
import type * as staff from './staff.ts'
import type * as statements from './statements.ts'
import type * as stock from './stock.ts'
import type * as store from './store.ts'
import type * as treasury from './treasury.ts'
import type * as vatReturn from './vat-return.ts'

/** Every area file of this folder. Types alone: the web application reads them, and nothing of the server with them. */
type Areas = typeof accountingSettings &
  typeof activity &
  typeof attendance &
  typeof auditTrail &
  typeof catalogue &
  typeof customers &
  typeof einvoicing &
  typeof fiscalPeriods &
  typeof inventoryValue &
  typeof offline &
  typeof reports &
  typeof products &
  typeof purchasing &
  typeof recurring &
  typeof restaurant &
  typeof sales &
  typeof salesLists &
  typeof security &
  typeof shifts &
  typeof staff &
  typeof statements &
  typeof stock &
  typeof store &
  typeof treasury &
  typeof vatReturn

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
  staff_week_roster: { p_week_start: string | null }
}
