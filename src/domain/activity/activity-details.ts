import { getLanguage, inLanguage } from '#src/core/language/language.ts'
import type { ActivityEntry } from './activity-log.ts'

/** Their details are whole sentences of the system. */
const spelledOut = /^(login|password_change|passkey_\w+|mfa_\w+)$/

/** Actions whose details say `name — what: before ← after`. In all others a name may stand before the colon. */
const labelled =
  /^(delete|settings_updated|price_changed|product_(added|updated)|customer_terms|branch_(created|updated)|shift_\w+)$/

/**
 * The log is written once, in Arabic, with the names that people typed. In English the words round them are translated,
 * never the names.
 */
export function activityDetails({ action, details }: Pick<ActivityEntry, 'action' | 'details'>): string {
  if (!details || getLanguage() !== 'en') return details ?? ''
  if (spelledOut.test(action)) return inLanguage(details)
  if (action.startsWith('staff_')) {
    const [name = '', ...terms] = details.split(' — ')
    return [
      name,
      ...terms.map((term) =>
        term
          .split(/( · |، |: | ← )/)
          .map(inEnglish)
          .join(''),
      ),
    ].join(' — ')
  }
  if (!labelled.test(action)) return details
  return details
    .split(/( — |، |: | ← )/)
    .map((piece, at, pieces) => (pieces[at + 1] === ': ' || at % 2 === 1 ? inEnglish(piece) : piece))
    .join('')
}

const marks: Readonly<Record<string, string>> = { ' ← ': ' → ', '، ': ', ' }
const inEnglish = (piece: string) => marks[piece] ?? inLanguage(piece)
