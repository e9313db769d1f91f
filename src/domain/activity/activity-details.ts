import { getLanguage, inLanguage } from '#src/core/language/language.ts'
import type { AnySetting } from '#src/core/settings/setting-kinds.ts'
import { storeSettingsTable } from '#src/core/settings/store-settings-table.ts'
import { recurringFrequencyLabels } from '../accounting/recurring.ts'
import type { ActivityEntry } from './activity-log.ts'

/** Who did it, where the log has no name: what was tried with an unknown address was tried by a stranger. */
export const namelessActor = ({ action }: Pick<ActivityEntry, 'action'>) =>
  action === 'login_failed' ? 'غير معروف' : 'النظام'

/** Their details are whole sentences of the system. */
const spelledOut = /^(login|password_change|passkey_\w+|mfa_\w+|opening_balances_posted)$/

/** Actions whose details say `name — what: before ← after`. In all others a name may stand before the colon. */
const labelled =
  /^(delete|settings_updated|settings\.features|price_changed|count_replaced|product_(added|updated)|products_imported|customer_terms|insurance_policy|branch_(created|updated)|recurring_(created|updated)|prescription_(updated|status_changed)|shift_\w+|table_session_cheap)$/

/** What somebody should know of a sale, as what it would have been refused for: `number: reason · reason`. */
const warned =
  /^(sync|stock_negative_offline|expired_batch_offline|expired_sale_offline|sale_underpriced|insurance_share)$/

/** What stands by itself among figures and names. */
const ownWords = new Set([
  'بيع بلا اتصال',
  'افتراضي النشاط',
  'بلا تأمين',
  ...['نعم', 'لا', 'مسودة', 'ملغاة', 'التشخيص', 'ملاحظات'],
  ...Object.values<AnySetting>(storeSettingsTable).flatMap(({ label, options }) => [
    label,
    ...Object.values(options ?? {}),
  ]),
])

/**
 * The log is written once, in Arabic, with the names that people typed. In English the words round them are translated,
 * never the names.
 */
export function activityDetails({ action, details }: Pick<ActivityEntry, 'action' | 'details'>): string {
  if (!details || getLanguage() !== 'en') return details ?? ''
  if (spelledOut.test(action)) return inLanguage(details)
  if (warned.test(action)) {
    const [number = '', ...reasons] = details.split(/: (.*)/s, 2)
    return [number, ...reasons.map((all) => all.split(' · ').map(inLanguage).join(' · '))].join(': ')
  }
  const [first = '', ...rest] = details.split(' — ')
  if (/^(login_failed|user_locked)$/.test(action)) {
    return [first, rest.join(' — ')].filter(Boolean).map(inLanguage).join(' — ')
  }
  if (action.startsWith('staff_')) return [first, ...rest.map(inEnglish)].join(' — ')
  // The number of the entry, and what the system has written of a document; that of an invoice, and the state of its claim.
  if (/^(journal_posted|insurance_claim_status)$/.test(action))
    return [first, inLanguage(rest.join(' — '))].join(' — ')
  const pieces = details.split(marks)
  const isOwn = (piece: string, at: number) =>
    piece === becomes ||
    ownWords.has(piece) ||
    (at > 0 && spoken.test(action) && spokenWords.has(piece)) ||
    (labelled.test(action) && (at % 2 === 1 || pieces[at + 1] === ': '))
  return pieces.map((piece, at) => (isOwn(piece, at) ? wordInEnglish(piece) : piece)).join('')
}

/** Actions whose details hold nothing that people typed but the name at their beginning. */
const spoken = /^(recurring|product|price|customer_terms)/

/** What the server says there without a label: changes that have no figure, and the kinds of things. */
const spokenWords = new Set([
  ...['أسطر القيد', 'القاعدة', 'أسعار الكميات', 'الوحدات', 'قالب الضريبة', 'قائمة أسعار'],
  ...['نعم', 'لا', 'مبلغ ثابت', 'اشترِ X واحصل Y', 'سعر حزمة', 'أي N بسعر', 'شرائح كمية'],
  ...Object.values(recurringFrequencyLabels),
])

const marks = /( — | · |، |: | ← )/
const becomes = ' ← '
const markInEnglish: Readonly<Record<string, string>> = { [becomes]: ' → ', '، ': ', ' }
const wordInEnglish = (piece: string) => markInEnglish[piece] ?? inLanguage(piece)
const inEnglish = (text: string) => text.split(marks).map(wordInEnglish).join('')
