/*
 * Reads the log of events page by page through remote procedures and turns its raw keys into
 * Arabic labels. The service sends a filter in which whatever is left out becomes null, and gets
 * back rows that were checked against a schema. It also lists the actions and the users that a
 * filter can offer. The label functions work apart from the service: they look a key up in a table
 * and fall back step by step, so that an unknown key still gives some text.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { rpcRows } from '#src/core/rpc.ts'
import { activityActionLabel, shownEvent } from '../activity/activity-actions.ts'
import { isUuid } from '../is-uuid.ts'

/**
 * A row without a string for its id, day or action fails the check.
 */
const auditTrailEvent = z.object({
  id: z.string(),
  created_at: z.string(),
  user_id: optionalText,
  user_name: optionalText,
  action: z.string(),
  /** The kind of record that it happened to. */
  entity_type: optionalText,
  entity_id: optionalText,
  details: optionalText,
  /** How many events match in all; the same on every row. */
  total_count: numberOrZero,
})
export type AuditTrailEvent = z.output<typeof auditTrailEvent>

/**
 * Whatever is left out doesn't narrow the search, except `accountingOnly`, which counts as true
 * until it is set to false.
 */
export type AuditTrailFilter = {
  /** Both days included. */
  from?: string | null
  to?: string | null
  userId?: string | null
  action?: string | null
  /** What happened to the books alone; also without a word. */
  accountingOnly?: boolean
  search?: string | null
}

export const auditPageSize = 50

/**
 * The three readers share the row check, but each has its own procedure and its own shape of row.
 */
const readEvents = rpcRows('audit_trail', auditTrailEvent)
const readActions = rpcRows('audit_trail_actions', z.object({ action: textOr('') }))
const readUsers = rpcRows('audit_trail_users', z.object({ user_id: optionalText, user_name: optionalText }))

export const auditTrailService = {
  async page(
    api: ApiClient,
    filter: AuditTrailFilter,
    pageIndex: number,
    pageSize: number = auditPageSize,
  ): Promise<{ rows: AuditTrailEvent[]; total: number }> {
    // Blank text and a user id that isn't a UUID go as null, the same as no choice. `||` is needed
    // after `trim()`, since `??` would let an empty string through. The offset counts rows, not
    // pages: with 50 to a page, `pageIndex` 2 skips 100, so the first page is 0.
    const rows = await readEvents(api, {
      p_from: filter.from ?? null,
      p_to: filter.to ?? null,
      p_user_id: isUuid(filter.userId) ? filter.userId : null,
      p_action: filter.action?.trim() || null,
      p_search: filter.search?.trim() || null,
      p_accounting_only: filter.accountingOnly ?? true,
      p_limit: pageSize,
      p_offset: pageIndex * pageSize,
    })
    // The total comes along on the rows themselves, so a page without rows answers 0.
    return { rows, total: rows[0]?.total_count ?? 0 }
  },

  /** The kinds of events that the log holds. */
  async actions(api: ApiClient, accountingOnly = true): Promise<string[]> {
    const rows = await readActions(api, { p_accounting_only: accountingOnly })
    // `flatMap` drops the empty array that stands in for a blank action and keeps a string whole.
    return rows.flatMap(({ action }) => action || [])
  },

  /** Who has done any of them. */
  async users(api: ApiClient, accountingOnly = true): Promise<{ id: string; name: string }[]> {
    const rows = await readUsers(api, { p_accounting_only: accountingOnly })
    // Events without a user are left out here, and a user without a name is shown by the id, so
    // `name` isn't empty.
    return rows.flatMap(({ user_id: id, user_name: name }) => (id ? { id, name: name || id } : []))
  },
}

/** As an accountant calls them; the store's own log has words of its own. */
export const auditActionLabels: Readonly<Record<string, string>> = {
  journal_posted: 'ترحيل قيد',
  journal_manual: 'قيد يدوي',
  journal_reversed: 'عكس قيد',
  journal_reversal: 'عكس قيد',
  journal_deleted: 'حذف قيد',
  period_closed: 'إقفال فترة',
  period_reopened: 'إعادة فتح فترة',
  period_created: 'إنشاء فترة',
  fiscal_year_closed: 'إقفال السنة المالية',
  fiscal_lock_changed: 'تغيير تاريخ القفل',
  voucher_created: 'إنشاء سند',
  voucher_deleted: 'حذف سند',
  cheque_received: 'استلام شيك',
  cheque_issued: 'إصدار شيك',
  cheque_deposited: 'إيداع شيك',
  cheque_cleared: 'تحصيل/صرف شيك',
  cheque_bounced: 'ارتداد شيك',
  cheque_cancelled: 'إلغاء شيك',
  bank_statement_created: 'إضافة كشف بنكي',
  bank_statement_reconciled: 'اعتماد تسوية بنكية',
  bank_line_matched: 'مطابقة سطر بنكي',
  bank_line_unmatched: 'فك مطابقة سطر بنكي',
  recurring_created: 'إنشاء قيد متكرر',
  recurring_updated: 'تعديل قيد متكرر',
  recurring_run: 'تشغيل قيد متكرر',
  recurring_deleted: 'حذف قيد متكرر',
  budget_saved: 'حفظ موازنة',
  budget_deleted: 'حذف موازنة',
  allocation_created: 'تخصيص دفعة',
  allocation_removed: 'فك تخصيص دفعة',
  opening_balances_posted: 'ترحيل الأرصدة الافتتاحية',
  asset_created: 'تسجيل أصل ثابت',
  asset_deleted: 'حذف أصل ثابت',
  asset_disposed: 'استبعاد أصل ثابت',
  bank_reconciled: 'اعتماد تسوية بنكية',
  delete: 'حذف سجل',
  login: 'تسجيل دخول',
  logout: 'تسجيل خروج',
  login_failed: 'محاولة دخول فاشلة',
  sale_completed: 'بيع',
  sale_voided: 'إلغاء فاتورة',
  refund_created: 'مرتجع',
  customer_payment: 'تحصيل من عميل',
  supplier_payment: 'دفعة لمورد',
  supplier_return: 'مرتجع لمورد',
  expense_added: 'تسجيل مصروف',
  expense_deleted: 'حذف مصروف',
  purchase_order_received: 'استلام أمر شراء',
  inventory_completed: 'إنهاء جرد',
  products_imported: 'استيراد منتجات',
  convert_lead: 'تحويل عميل محتمل',
  shift_opened: 'فتح وردية',
  shift_closed: 'إغلاق وردية',
  shift_shortage: 'عجز وردية',
  backup_created: 'نسخة احتياطية',
  password_change: 'تغيير كلمة المرور',
  pin_change: 'تغيير رمز PIN',
}

/** For keys that the table lacks, by how they begin. */
const labelsByStart: readonly (readonly [start: string, label: string])[] = [
  ['journal', 'حركة على قيد'],
  ['period', 'حركة على فترة مالية'],
  ['fiscal', 'حركة على فترة مالية'],
  ['voucher', 'حركة على سند'],
  ['cheque', 'حركة على شيك'],
  ['bank', 'حركة بنكية'],
  ['recurring', 'حركة على قيد متكرر'],
  ['budget', 'حركة على موازنة'],
  ['allocation', 'تخصيص دفعات'],
  ['opening', 'أرصدة افتتاحية'],
  ['asset', 'حركة على أصل ثابت'],
]

/**
 * Goes from the exact key to its beginning and then to the words of the store's own log.
 * 'cheque_cleared' is in the table, while a key such as 'cheque_printed' isn't and gets the
 * general label for 'cheque'.
 */
export function auditActionLabel(action: string): string {
  // `hasOwn` keeps a key such as 'constructor' from finding what objects inherit instead of a
  // label.
  if (Object.hasOwn(auditActionLabels, action)) return auditActionLabels[action] ?? action
  // The first beginning that fits wins, so a longer one must be listed before a shorter one that
  // it starts with.
  return labelsByStart.find(([start]) => action.startsWith(start))?.[1] ?? activityActionLabel(action)
}

/** The same for screens, which may be English. */
export const shownAuditAction = (action: string): string => shownEvent(auditActionLabel(action))

const auditEntityLabels: Readonly<Record<string, string>> = {
  journal_entry: 'قيد محاسبي',
  fiscal_period: 'فترة مالية',
  voucher: 'سند',
  cheque: 'شيك',
  bank_statement: 'كشف بنكي',
  recurring_entry: 'قيد متكرر',
  budget: 'موازنة',
  account: 'حساب',
  cost_center: 'مركز تكلفة',
  fixed_asset: 'أصل ثابت',
  sale: 'فاتورة',
  customer: 'عميل',
  supplier: 'مورد',
  product: 'منتج',
  lead: 'عميل محتمل',
  user: 'مستخدم',
  expense: 'مصروف',
}

/**
 * An unknown type is shown as it was stored, and an event without a record gets a dash.
 */
export function auditEntityLabel(type: string | null | undefined): string {
  if (!type) return '—'
  return Object.hasOwn(auditEntityLabels, type) ? (auditEntityLabels[type] ?? type) : type
}
