import { journalQueries } from '#src/domain/accounting/use-journal.ts'

/** What `useAction` refreshes after a template was changed or posted. */
export const recurringQueries = [['recurring_entries'], ...journalQueries]
