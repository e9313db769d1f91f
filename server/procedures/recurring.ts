import { z } from 'zod'
import { isPassing } from '../database/outage.ts'
import { dueTemplates, runNextDue, runRecurring } from '../posting/books/recurring.ts'
import { procedure } from '../procedure.ts'
import { whyUnposted } from '../recurring-runner.ts'

export const run_recurring_entry = procedure({
  may: 'recurring_entries',
  args: z.object({ p_template_id: z.guid(), p_run_date: z.iso.date() }),
  run: (db, { p_template_id, p_run_date }) => runRecurring(db, p_template_id, p_run_date),
})

/** One entry for every due day that was missed or has come. A template that can't be posted holds up none of the others. */
export const post_due_recurring_entries = procedure({
  may: 'recurring_entries',
  args: z.object({ p_as_of: z.iso.date().nullish(), p_auto_post_only: z.boolean().default(false) }),
  steps: async (transaction, { p_as_of: until = null, p_auto_post_only: onlyAutomatic }) => {
    const errors: string[] = []
    let posted = 0
    let store: string | undefined
    for (const { id, name } of await transaction((db) => dueTemplates(db, { until, onlyAutomatic }))) {
      try {
        while (await transaction((db) => runNextDue(db, id, until))) posted += 1
      } catch (error) {
        if (isPassing(error)) throw error
        // A session that has ended in between ends the whole call.
        store ??= await transaction((db) => db.value<string>`select slug from stores`)
        errors.push(`${name}: ${whyUnposted(error, store ?? '', name)}`)
      }
    }
    return { posted, errors }
  },
})

declare module './contract.ts' {
  interface Areas {
    recurring: typeof import('./recurring.ts')
  }
}
