import { z } from 'zod'
import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { isUuid } from '../is-uuid.ts'
import { defaultAccountCodes } from './account-codes.ts'

export type AccountType = 'asset' | 'liability' | 'equity' | 'revenue' | 'expense'

export const account = z.object({
  id: z.string(),
  code: z.string(),
  name: z.string(),
  type: z.enum(['asset', 'liability', 'equity', 'revenue', 'expense']),
  parent_code: optionalText,
  /** Made with the store; it can be renamed and never deleted. */
  is_system: z.boolean().default(false),
  is_active: z.boolean().default(true),
  /** `cash` marks a cash box. */
  account_subtype: optionalText,
  report_type: optionalText,
  reconcile: z.boolean().default(false),
  balance_must_be: optionalText,
  notes: optionalText,
  created_at: z.string().optional(),
})
export type Account = z.output<typeof account>

/** As statements and ledgers call them; the chart has words of its own. */
export const accountTypeLabels: Readonly<Record<AccountType, string>> = {
  asset: 'أصول',
  liability: 'التزامات',
  equity: 'حقوق الملكية',
  revenue: 'إيرادات',
  expense: 'مصروفات',
}

/** Whether debits make the balance grow. */
export const isDebitNature = (type: string): boolean => type === 'asset' || type === 'expense'

/** Those that no other account of the list stands under. */
export function leafAccounts<Item extends Pick<Account, 'code' | 'parent_code'>>(
  accounts: readonly Item[],
): Item[] {
  const parents = new Set(accounts.map((account) => account.parent_code))
  return accounts.filter(({ code }) => !parents.has(code))
}

/**
 * What people may book to by hand: active accounts without active sub-accounts, and those of the system but the stock's,
 * which only goods that move may change. The server refuses all others.
 */
export function postableAccounts<
  Item extends Pick<Account, 'code' | 'parent_code' | 'is_active' | 'is_system'>,
>(accounts: readonly Item[]): Item[] {
  const active = accounts.filter((account) => account.is_active)
  const leaves = new Set(leafAccounts(active))
  return active.filter(
    (account) => (account.is_system || leaves.has(account)) && account.code !== defaultAccountCodes.inventory,
  )
}

/** Whose debts the account holds. */
export const partyTypeOf = (code: string): 'customer' | 'supplier' | null =>
  (code === defaultAccountCodes.receivables && 'customer') ||
  (code === defaultAccountCodes.payables && 'supplier') ||
  null

export const costCenter = z.object({
  id: z.string(),
  code: z.string(),
  name: z.string(),
  parent_id: optionalText,
  is_active: z.boolean().default(true),
  notes: optionalText,
  created_at: z.string().optional(),
})
export type CostCenter = z.output<typeof costCenter>

const partyListRow = z.object({
  id: z.string(),
  name: z.string(),
  balance: numberOrZero,
  is_active: z.boolean().optional(),
})
/** A customer or supplier to choose from. */
export type PartyListRow = z.output<typeof partyListRow>

type ListOptions = { activeOnly?: boolean }

const byCode = ({ activeOnly = false }: ListOptions = {}): { filters: Filters; order: string } => ({
  filters: activeOnly ? { is_active: 'is.true' } : {},
  order: 'code.asc',
})

export const accountsApi = {
  table: 'accounts',

  list: async (api: ApiClient, options?: ListOptions): Promise<Account[]> =>
    validateRows(account, await api.select('accounts', byCode(options))),

  async byCode(api: ApiClient, code: string): Promise<Account | null> {
    const rows = await api.select('accounts', { filters: { code: `eq.${code}` }, limit: 1 })
    return validateRows(account, rows)[0] ?? null
  },
}

export const costCentersApi = {
  table: 'cost_centers',

  list: async (api: ApiClient, options?: ListOptions): Promise<CostCenter[]> =>
    validateRows(costCenter, await api.select('cost_centers', byCode(options))),
}

async function parties(api: ApiClient, table: 'customers' | 'suppliers'): Promise<PartyListRow[]> {
  const rows = await api.select(table, { select: 'id,name,balance,is_active', order: 'name.asc' })
  return validateRows(partyListRow, rows)
}

export const partiesApi = {
  /** By name, also those who are stopped. */
  customers: (api: ApiClient) => parties(api, 'customers'),
  suppliers: (api: ApiClient) => parties(api, 'suppliers'),

  /** Customers, suppliers and staff alike; whom nobody knows is missing. */
  async names(api: ApiClient, ids: readonly string[]): Promise<Map<string, string>> {
    const known = [...new Set(ids.filter(isUuid))]
    if (known.length === 0) return new Map()
    const query = { select: 'id,name', filters: { id: `in.(${known.join(',')})` } }
    const found = await Promise.all([
      api.select('customers', query),
      api.select('suppliers', query),
      api.select('staff', {
        select: 'id:user_id,name:display_name',
        filters: { user_id: `in.(${known.join(',')})` },
      }),
    ])
    return new Map((found.flat() as { id: string; name: string }[]).map(({ id, name }) => [id, name]))
  },
}

const staffOption = z
  .object({ user_id: z.string(), display_name: textOr('') })
  .transform(({ user_id, display_name }) => ({ id: user_id, name: display_name }))
export type StaffOption = z.output<typeof staffOption>

export const staffNamesApi = {
  /** The active members of staff, to choose from. */
  async options(api: ApiClient): Promise<StaffOption[]> {
    const filters = { is_active: 'is.true', user_id: 'not.is.null' }
    return validateRows(
      staffOption,
      await api.select('staff', { select: 'user_id,display_name', filters, order: 'display_name.asc' }),
    )
  },
}
