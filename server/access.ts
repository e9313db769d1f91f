import type { PermissionKey } from '#src/access/permissions.ts'
import { type Caller, can, holds, isAdmin, isManager, type Right } from './caller.ts'

/*
 * Who may read and write which table of the store through table requests, also inside embedded records, filters and
 * sorting. A table that is not in this list does not exist for callers. What has no `insert`, `update` or `delete`
 * is written by procedures alone.
 */

export type Who = Right | ((caller: Caller) => boolean)

export interface TableAccess {
  /** `anyone`: also without a session. */
  read?: Who | 'anyone'
  rows?: RowLimit
  /** Columns that a reader of the table sees only with a further right. */
  guarded?: Readonly<Record<string, Who>>
  /** Columns of which readers without a further right see a part. Their filters and sorting know no more than that. */
  partly?: Readonly<Record<string, { unless: Who; shown: (column: string) => string }>>
  insert?: Who
  update?: Who
  delete?: Who
  /** What is sent may also change a row that is there: `resolution=merge-duplicates`. */
  merges?: true
  /** The only columns that an update may name, by right, where that is not all of them. */
  updates?: ReadonlyArray<{ who: Who; columns: readonly string[] }>
  /** Kept by the server: what a caller sends there is left out. */
  kept?: readonly string[]
  /** Set with the row and never changed through a table request. */
  fixed?: readonly string[]
  /**
   * A row that was sent when it was made may come again at any time, signed by a device: only one for which this holds
   * takes the values. Changes are updates. `row` is the alias of the row.
   */
  mergesWhile?: (row: string) => string
  /** The only values that callers may write there; the first is what a new row has when nothing was sent. */
  accepts?: Readonly<Record<string, readonly string[]>>
  /** Rows that may no longer be changed or deleted, or that may not be added. `row` is the alias of the row. */
  refuses?: ReadonlyArray<{
    on: ReadonlyArray<'insert' | 'update' | 'delete'>
    when: (row: string) => string
    say: string
  }>
}

/** Without this right a caller sees only the rows of `own`, or what is asked for by the whole value of a named column. */
interface RowLimit {
  unless: Who
  own: (row: string, caller: Caller) => string
  namedBy: readonly string[]
  /** Columns that name a record too, and of which a part finds the newest record that has it. */
  foundBy?: readonly string[]
  /** All that anybody sees of a record because another one, such as an order, refers to it. */
  shown?: readonly string[]
}

export const allows = (caller: Caller, who: Who): boolean =>
  typeof who === 'function' ? who(caller) : holds(caller, who)

export const managersWith = (permission: PermissionKey) => (caller: Caller) =>
  isManager(caller) && can(caller, permission)

/** Who may open `/payroll`: nobody else hears what people earn, what they are owed, or what was paid of it. */
export const seesPay = managersWith('payroll')

/** Who may open `/doctors` and `/insurers`. */
export const managesClinic = managersWith('customers')

/** Who serves, bills or treats patients. */
const clinic: readonly PermissionKey[] = ['customers', 'pos', 'prescriptions']

/** Where people write down money that comes in and goes out. */
const desk: readonly PermissionKey[] = ['cheques', 'expenses', 'payments', 'payments_register', 'vouchers']
const ledger: readonly PermissionKey[] = [
  'accounting_dashboard',
  'accounting_settings',
  'aged_balances',
  'audit_trail',
  'bank_reconciliation',
  'budgets',
  'cash_bank',
  'cash_flow',
  'chart_of_accounts',
  'cost_centers',
  'financial_reports',
  'fiscal_periods',
  'fixed_assets',
  'general_ledger',
  'inventory_valuation',
  'journal_entries',
  'opening_balances',
  'partner_statement',
  'recurring_entries',
  'vat_report',
]
/** Every screen that shows the ledger or the money of the treasury. */
const books = [...desk, ...ledger]

/** Salaries stand in the ledger for those who keep it; nobody hears of them for writing down expenses or vouchers. */
export const seesPaidSalaries = (caller: Caller) => seesPay(caller) || holds(caller, ledger)

/** The records that lines of the activity log tell of, by the type that stands there; all other lines are for every reader. */
const toldRecords: Readonly<Record<string, Who>> = {
  pay: seesPay,
  patient: clinic,
  patients: clinic,
  appointments: clinic,
  prescription: 'prescriptions',
  prescriptions: 'prescriptions',
  insurance_policy: clinic,
  // Their lines name the commission.
  doctors: managesClinic,
}

/** Who may not read a record hears nothing of it from the log. */
export const untoldTypes = (caller: Caller): string[] =>
  Object.keys(toldRecords).filter((type) => !allows(caller, toldRecords[type] ?? 'admin'))

/** An expense that payroll has booked has the identifier of its movement. */
export const isNoSalary = (expense: string) =>
  `not exists (select from employee_ledger pay where pay.id = ${expense}.id)`

/** Of an entry for an employee the other lines tell the amount as well. */
const notOfEmployees = (entry: 'id' | 'entry_id'): RowLimit => ({
  unless: seesPaidSalaries,
  own: (row) =>
    `not exists (select from journal_entry_lines l where l.entry_id = ${row}.${entry} and l.party_type = 'employee')`,
  namedBy: [],
})

const purchasing: readonly PermissionKey[] = ['purchase_orders', 'supplier_returns', 'suppliers']
const healthRecords: readonly PermissionKey[] = ['customers', 'prescriptions']
/** What capabilities keep with a sale and its lines: patients, prescriptions, insurers. */
const saleNotes: readonly PermissionKey[] = ['pos', 'sales', 'reports']
export const people: readonly PermissionKey[] = ['attendance', 'employees', 'hr_dashboard', 'payroll']

/** A cashier's own sales; any sale when its number or id is known, since goods come back to every till. */
const ownSales = (namedBy: readonly string[], own: RowLimit['own'] = () => 'false'): RowLimit => ({
  unless: 'view_all_sales',
  own,
  namedBy,
})

export const tableAccess: Readonly<Record<string, TableAccess>> = {
  // The till and the catalogue
  categories: {
    read: 'staff',
    insert: ['categories', 'products'],
    update: 'categories',
    delete: 'categories',
  },
  products: {
    read: 'staff',
    insert: 'products',
    update: 'products',
    merges: true,
    updates: [{ who: 'tax_rates', columns: ['tax_rate_id'] }],
    delete: 'products',
    kept: ['label_changed_at', 'has_recipe', 'stock_value'],
    // The opening quantity; afterwards only stock movements change it.
    fixed: ['stock_qty'],
    refuses: [
      {
        on: ['delete'],
        when: (row) =>
          `exists (select from stock_movements m where m.product_id = ${row}.id and m.type <> 'opening')`,
        say: 'لا يمكن الحذف — المنتج مرتبط بحركات مخزون',
      },
    ],
  },
  price_lists: {
    read: 'staff',
    insert: 'price_lists',
    update: 'price_lists',
    delete: 'price_lists',
    refuses: [
      { on: ['delete'], when: (row) => `${row}.is_default`, say: 'لا يمكن حذف القائمة الافتراضية' },
      {
        on: ['delete'],
        when: (row) => `exists (select from customers c where c.price_list_id = ${row}.id)`,
        say: 'القائمة مرتبطة بعملاء — افصلهم أولاً',
      },
    ],
  },
  price_list_items: {
    read: 'staff',
    insert: 'price_lists',
    update: 'price_lists',
    delete: 'price_lists',
    merges: true,
  },
  tax_rates: {
    read: 'staff',
    insert: 'tax_rates',
    update: 'tax_rates',
    delete: 'tax_rates',
    refuses: [
      {
        on: ['delete'],
        when: (row) => `${row}.is_default`,
        say: 'لا يمكن حذف القالب الافتراضي — عيّن قالباً آخر أولاً',
      },
    ],
  },
  promotions: {
    read: 'staff',
    insert: managersWith('promotions'),
    update: managersWith('promotions'),
    delete: managersWith('promotions'),
  },
  coupons: {
    read: 'staff',
    // The till may ask for the code that a customer names, not for the list of codes.
    rows: { unless: 'coupons', own: () => 'false', namedBy: ['id', 'code'] },
    insert: 'coupons',
    update: 'coupons',
    delete: 'coupons',
    kept: ['used_count'],
  },
  item_enquiries: { insert: 'staff' },

  // Stock
  branches: {
    read: 'staff',
    insert: 'branches',
    update: 'branches',
    delete: 'branches',
    kept: ['is_main'],
    refuses: [
      { on: ['delete'], when: (row) => `${row}.is_main`, say: 'لا يمكن حذف الفرع الرئيسي' },
      {
        on: ['delete'],
        when: (row) => `exists (select from branch_stock s where s.branch_id = ${row}.id and s.qty <> 0)`,
        say: 'لا يمكن حذف الفرع — فيه مخزون',
      },
    ],
  },
  branch_stock: { read: 'staff' },
  product_batches: { read: 'staff', insert: 'batches', update: 'batches', delete: 'batches' },
  serial_numbers: {
    read: 'staff',
    insert: 'serial_numbers',
    update: 'serial_numbers',
    accepts: { status: ['in_stock', 'defective'] },
  },
  stock_adjustments: { read: ['products', 'stock_ledger', 'reports'] },
  stock_ledger: { read: ['products', 'stock_ledger'] },
  stock_transfers: {
    read: 'stock_transfers',
    updates: [{ who: 'stock_transfers', columns: ['status'] }],
    accepts: { status: ['cancelled'] },
    refuses: [
      {
        on: ['update'],
        when: (row) => `${row}.status = 'completed'`,
        say: 'لا يمكن إلغاء تحويل مكتمل',
      },
    ],
  },
  stock_transfer_items: { read: 'stock_transfers' },
  inventory_counts: {
    read: 'inventory_count',
    delete: 'inventory_count',
    refuses: [{ on: ['delete'], when: (row) => `${row}.status = 'completed'`, say: 'لا يمكن حذف جرد مُتمَّم' }],
  },
  inventory_count_items: {
    read: 'inventory_count',
    updates: [{ who: 'inventory_count', columns: ['actual_qty', 'counted_at', 'entry_id'] }],
    refuses: [
      {
        on: ['update'],
        when: (row) =>
          `exists (select from inventory_counts c where c.id = ${row}.count_id and c.status = 'completed')`,
        say: 'الجرد مُتمَّم — لا يمكن تعديل كمياته',
      },
    ],
  },

  // Customers and suppliers
  customers: {
    read: 'staff',
    insert: ['customers', 'pos'],
    update: ['customers', 'pos'],
    delete: 'customers',
    merges: true,
    partly: { attrs: { unless: clinic, shown: (attrs) => `app.without_policy_numbers(${attrs})` } },
    kept: ['balance', 'loyalty_points', 'is_placeholder'],
    // Whom a sale has named before their own document arrived.
    mergesWhile: (row) => `${row}.is_placeholder`,
  },
  customer_prices: { read: 'staff', insert: 'customers', update: 'customers', delete: 'customers' },
  customer_payments: { read: ['customers', 'payments', 'partner_statement'] },
  loyalty_point_entries: { read: ['customers', 'loyalty'] },
  leads: { read: 'leads', insert: 'leads', update: 'leads', delete: 'leads' },
  suppliers: {
    read: [...purchasing, ...books],
    insert: ['suppliers', 'purchase_orders'],
    update: 'suppliers',
    delete: 'suppliers',
    kept: ['balance'],
    refuses: [
      { on: ['delete'], when: (row) => `${row}.balance > 0`, say: 'لا يمكن حذف المورد لأن عليه رصيد' },
    ],
  },
  supplier_payments: { read: [...purchasing, 'payments', 'partner_statement'] },
  purchase_orders: {
    read: purchasing,
    delete: 'purchase_orders',
    refuses: [
      {
        on: ['delete'],
        when: (row) => `${row}.status <> 'pending'`,
        say: 'لا يمكن حذف أمر شراء بدأ استلامه',
      },
    ],
  },
  purchase_order_items: { read: purchasing },
  supplier_returns: { read: purchasing },
  supplier_return_items: { read: purchasing },

  // Sales
  sales: {
    read: 'staff',
    rows: {
      ...ownSales(
        ['id', 'offline_ref'],
        (row) => `(${row}.user_id = app.user_id() or ${row}.status = 'held')`,
      ),
      // A cashier types the last digits of the receipt in his hand, often only one or two.
      foundBy: ['invoice_number'],
      shown: ['invoice_number', 'status'],
    },
    guarded: { meta: saleNotes, held_items: saleNotes },
    // Parked carts: every other sale is posted by its procedure.
    insert: ['pos', 'sales'],
    delete: ['pos', 'sales'],
    accepts: { status: ['held'] },
    // With a day of its own a parked cart would count in reports.
    kept: ['booked_on', 'voided_on'],
    refuses: [
      {
        on: ['delete'],
        when: (row) => `${row}.status <> 'held'`,
        say: 'لا يمكن حذف فاتورة — ألغِها بدلاً من ذلك',
      },
    ],
  },
  sale_items: { read: 'staff', rows: ownSales(['id', 'sale_id']), guarded: { meta: saleNotes } },
  sale_item_batches: { read: 'staff', rows: ownSales(['id', 'sale_item_id']) },
  refunds: { read: 'staff', rows: ownSales(['id', 'sale_id'], (row) => `${row}.user_id = app.user_id()`) },
  refund_items: { read: 'staff', rows: ownSales(['id', 'refund_id']) },
  zatca_invoices: {
    read: 'staff',
    rows: ownSales(['id', 'sale_id', 'refund_id', 'invoice_number']),
  },

  // Orders, quotations, repairs
  quotations: {
    read: 'quotations',
    insert: 'quotations',
    update: 'quotations',
    delete: 'quotations',
    kept: ['sale_id', 'priced_for', 'created_at'],
  },
  delivery_notes: {
    read: 'delivery_notes',
    insert: 'delivery_notes',
    update: 'delivery_notes',
    delete: 'delivery_notes',
    kept: ['total'],
  },
  repair_orders: {
    read: 'repairs',
    insert: 'repairs',
    update: 'repairs',
    delete: 'repairs',
    // By the postings of its deposits and of its sale.
    kept: ['deposit', 'sale_id'],
    refuses: [
      {
        on: ['delete'],
        when: (row) => `${row}.sale_id is not null`,
        say: 'لا يمكن حذف تذكرة صدرت فاتورتها',
      },
    ],
  },
  repair_tickets: { read: 'repairs' },
  repair_order_items: {
    read: 'repairs',
    // Never changed: a cart knows by them what has come to its ticket.
    insert: 'repairs',
    delete: 'repairs',
    kept: ['priced_for', 'created_at'],
    refuses: [
      {
        // Nobody would ever bill what is added to a ticket that has been paid.
        on: ['insert', 'delete'],
        when: (row) =>
          `exists (select from repair_orders t where t.id = ${row}.repair_id and t.status in ('delivered', 'cancelled'))`,
        say: 'أُغلقت التذكرة — لا تُعدَّل بنودها',
      },
      {
        // It would take the worth of others off every sum.
        on: ['insert'],
        when: (row) => `${row}.qty <= 0 or ${row}.unit_price < 0`,
        say: 'كمية البند يجب أن تكون أكبر من صفر، وسعره صفراً أو أكثر',
      },
    ],
  },

  // Restaurant and production
  dining_tables: {
    read: 'staff',
    insert: 'pos',
    update: 'pos',
    delete: 'pos',
    refuses: [
      {
        on: ['delete'],
        when: (row) =>
          `exists (select from orders o where o.table_id = ${row}.id
                      and o.status not in ('closed', 'cancelled', 'merged', 'delivered'))`,
        say: 'لا يمكن حذف طاولة عليها طلب مفتوح',
      },
      {
        on: ['delete'],
        when: (row) =>
          `exists (select from table_sessions s where s.table_id = ${row}.id and s.status = 'active')`,
        say: 'لا يمكن حذف طاولة عليها جلسة جارية',
      },
    ],
  },
  // Waiters, tills and kitchen write the orders of the restaurant together, by procedures alone. A preorder has one desk.
  orders: {
    read: 'staff',
    updates: [{ who: 'pos', columns: ['status'] }],
    // Its sale delivers a preorder, and whoever cancels it pays its deposit back: neither is a word in a column.
    accepts: { status: ['new', 'in_production', 'ready'] },
    refuses: [
      {
        on: ['update'],
        when: (row) => `${row}.order_type <> 'preorder'`,
        say: 'طلبات المطعم لا تُكتب مباشرة',
      },
      {
        on: ['update'],
        when: (row) => `${row}.status in ('delivered', 'cancelled', 'closed')`,
        say: 'الطلب المسبق سُلّم أو أُلغي — لا يمكن تعديله',
      },
    ],
  },
  order_items: { read: 'staff' },
  paid_dishes: { read: 'staff' },
  table_sessions: { read: 'staff' },
  modifier_groups: {
    read: 'staff',
    insert: managersWith('products'),
    update: managersWith('products'),
    delete: managersWith('products'),
  },
  modifier_options: {
    read: 'staff',
    insert: managersWith('products'),
    update: managersWith('products'),
    delete: managersWith('products'),
  },
  product_modifier_groups: { read: 'staff', insert: 'products', update: 'products', delete: 'products' },
  product_components: {
    read: 'staff',
    insert: managersWith('products'),
    update: managersWith('products'),
    delete: managersWith('products'),
  },
  production_batches: {
    read: ['products', 'pos'],
    // A preorder plans what has to be baked for it. What is made moves stock, and so is written by a procedure.
    insert: ['products', 'pos'],
    accepts: { status: ['planned'] },
    kept: ['cost', 'components_applied'],
  },

  // Clinic and pharmacy
  patients: {
    read: clinic,
    // The till has to know whom it sells to, and not what ails them.
    guarded: { allergies: healthRecords, blood_type: healthRecords, notes: healthRecords },
    insert: 'customers',
    update: 'customers',
    // Who bills patients gives them an account.
    updates: [{ who: clinic, columns: ['customer_id'] }],
    delete: 'customers',
  },
  appointments: {
    read: clinic,
    guarded: { notes: healthRecords },
    insert: ['customers', 'pos'],
    update: ['customers', 'pos'],
    delete: 'customers',
    kept: ['sale_id'],
  },
  doctors: {
    read: 'staff',
    guarded: {
      phone: managesClinic,
      notes: managesClinic,
      commission_pct: managesClinic,
      commission_base: managesClinic,
      commission_scope: managesClinic,
    },
    insert: managesClinic,
    update: managesClinic,
    delete: managesClinic,
  },
  prescriptions: {
    read: 'prescriptions',
    insert: 'prescriptions',
    update: 'prescriptions',
    delete: 'prescriptions',
    kept: ['rx_number', 'sale_id', 'dispensed_at'],
    accepts: { status: ['draft', 'cancelled'] },
    refuses: [
      { on: ['update'], when: (row) => `${row}.status = 'dispensed'`, say: 'لا يمكن تعديل وصفة مصروفة' },
      { on: ['delete'], when: (row) => `${row}.status = 'dispensed'`, say: 'لا يمكن حذف وصفة مصروفة' },
    ],
  },

  // Ledger and treasury
  accounts: {
    read: books,
    insert: 'chart_of_accounts',
    update: 'chart_of_accounts',
    delete: 'chart_of_accounts',
    kept: ['is_system', 'account_subtype'],
    fixed: ['code', 'type', 'parent_code'],
    refuses: [{ on: ['delete'], when: (row) => `${row}.is_system`, say: 'لا يمكن حذف حساب نظامي' }],
  },
  cost_centers: { read: books, insert: 'cost_centers', update: 'cost_centers', delete: 'cost_centers' },
  fiscal_periods: {
    // Every screen that dates a document asks whether its day is still open.
    read: 'staff',
    delete: 'fiscal_periods',
    refuses: [{ on: ['delete'], when: (row) => `${row}.is_closed`, say: 'لا يمكن حذف فترة مالية مُقفلة' }],
  },
  journal_entries: { read: books, rows: notOfEmployees('id') },
  journal_entry_lines: { read: books, rows: notOfEmployees('entry_id') },
  recurring_entries: {
    read: 'recurring_entries',
    insert: 'recurring_entries',
    update: 'recurring_entries',
    delete: 'recurring_entries',
    kept: ['next_run_date', 'last_run_date', 'runs_count'],
  },
  budgets: { read: 'budgets', insert: 'budgets', update: 'budgets', delete: 'budgets' },
  vouchers: { read: books },
  expenses: { read: books, rows: { unless: seesPaidSalaries, own: isNoSalary, namedBy: [] } },
  cheques: { read: books, updates: [{ who: 'cheques', columns: ['notes'] }] },
  payments_register: { read: 'payments_register' },
  fixed_assets: { read: 'fixed_assets' },
  asset_depreciation: { read: 'fixed_assets' },
  bank_statements: {
    read: 'bank_reconciliation',
    insert: 'bank_reconciliation',
    updates: [
      { who: 'bank_reconciliation', columns: ['opening_balance', 'closing_balance', 'name', 'notes'] },
    ],
    kept: ['status', 'reconciled_at'],
    refuses: [
      {
        on: ['insert'],
        when: (row) => `${row}.to_date < ${row}.from_date`,
        say: 'تاريخ نهاية الكشف قبل بدايته',
      },
      {
        on: ['insert'],
        when: (row) => `not app.is_money(${row}.account_code)`,
        say: 'اختر حساباً بنكياً',
      },
      {
        on: ['update'],
        when: (row) => `${row}.status = 'reconciled'`,
        say: 'الكشف مُقفَل — لا يقبل التعديل',
      },
    ],
  },
  bank_statement_lines: {
    read: 'bank_reconciliation',
    insert: 'bank_reconciliation',
    kept: ['matched_line_id', 'matched_at'],
    refuses: [
      {
        on: ['insert'],
        when: (row) =>
          `exists (select from bank_statements s where s.id = ${row}.statement_id and s.status = 'reconciled')`,
        say: 'الكشف مُقفَل — لا يقبل التعديل',
      },
    ],
  },

  // People
  staff: {
    read: 'staff',
    guarded: {
      email: people,
      phone: people,
      salary: seesPay,
      commission_rate: (caller) => seesPay(caller) || managersWith('employee_performance')(caller),
      permissions: people,
      is_shared_account: people,
      last_sign_in_at: people,
    },
  },
  employee_attendance: { delete: 'attendance' },
  employee_ledger: {
    insert: seesPay,
    accepts: { type: ['bonus', 'deduction'] },
    kept: ['shift_id', 'expense_id', 'entry_id', 'settled_by', 'settled_entry_id', 'created_by'],
  },

  // The store itself
  settings: { read: 'staff', insert: 'staff', update: 'staff', merges: true },
  public_platform_settings: { read: 'anyone' },
  // The settings page shows the last number given.
  counters: { read: 'settings' },
  print_templates: {
    read: 'staff',
    insert: 'print_templates',
    update: 'print_templates',
    delete: 'print_templates',
  },
  merchant_notifications: {
    read: 'staff',
    rows: {
      unless: () => false,
      // What was missing in a drawer is for those who look after the drawers of others, and news to nobody who did it.
      own: (row, caller) =>
        isManager(caller)
          ? `(${row}.kind <> 'loose_cash' or ${row}.about <> app.user_id()) and (${row}.amount is null or ${row}.amount >= app.small_change())`
          : `${row}.kind not in ('shift_shortage', 'loose_cash', 'claimed_cash')`,
      namedBy: [],
    },
  },
}

/** Settings that screens other than the settings page write; all others need the permission `settings`. */
const settingRights: Readonly<Record<string, Who>> = {
  ui_mode: isManager,
  barcode_prefix: 'products',
  barcode_digits: 'products',
  barcode_counter: 'products',
  barcode_label_size: 'products',
  barcode_show_name: 'products',
  barcode_show_price: 'products',
  barcode_show_store: 'products',
  barcode_sheet_mode: 'products',
  expense_categories: 'expenses',
  patient_code_counter: 'customers',
  receipt_template: 'print_templates',
  receipt_header: 'print_templates',
  receipt_footer: 'print_templates',
  acct_get_started_dismissed: 'accounting_dashboard',
  wa_country_code: managersWith('customers'),
  wa_sale_template: managersWith('customers'),
  wa_debt_template: managersWith('customers'),
}

/**
 * Those of the books, which begin with `acct.`, are written by `acct_settings_save` alone, and what takes shortages off
 * people's pay by `set_hr_auto_deduct_shortage`.
 */
export const mayWriteSetting = (caller: Caller, key: string): boolean =>
  !key.startsWith('acct.') &&
  key !== 'hr_auto_deduct_shortage' &&
  (isAdmin(caller) ||
    can(caller, 'settings') ||
    (Object.hasOwn(settingRights, key) && allows(caller, settingRights[key] ?? 'admin')))
