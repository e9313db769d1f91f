import { journalQueries } from '#src/domain/accounting/use-journal.ts'

/** What `useAction` refreshes after periods have changed: other days can be posted to, and all reports are read again. */
export const fiscalPeriodQueries = [['fiscal_periods'], ...journalQueries]
