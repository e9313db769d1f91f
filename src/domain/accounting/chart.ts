import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import { validateRows } from '#src/core/rows.ts'
import { insertOnce } from '#src/core/table-crud.ts'
import { type Account, type AccountType, account, accountsApi } from './accounts.ts'

/** In the order in which the chart offers them; statements call some of them otherwise. */
export const chartTypeLabels: Readonly<Record<AccountType, string>> = {
  asset: 'أصول',
  liability: 'خصوم',
  equity: 'حقوق ملكية',
  revenue: 'إيرادات',
  expense: 'مصروفات',
}

export type NewAccount = {
  code: string
  name: string
  type: AccountType
  parentCode?: string | null
  notes?: string | null
}

const { table } = accountsApi
const refusal = (message: string, code: string) => new ApiError(message, 400, code)

export const chartAccountsService = {
  table,

  /** How many lines of entries name the account. */
  movementCount: (api: ApiClient, code: string): Promise<number> =>
    api.count('journal_entry_lines', { account_code: `eq.${code}` }),

  /** The identifier is the dialog's own, so that a second press makes no second account. */
  async create(api: ApiClient, input: NewAccount, id: string): Promise<Account> {
    const code = normalizeDigits(input.code.trim())
    if (!code) throw refusal('كود الحساب مطلوب', 'validation')
    const present = await accountsApi.byCode(api, code)
    if (present && present.id !== id) {
      throw new ApiError(`كود الحساب ${code} مستخدم مسبقاً`, 409, 'duplicate')
    }
    const rows = await insertOnce(api, table, {
      id,
      code,
      name: input.name.trim(),
      type: input.type,
      parent_code: input.parentCode || null,
      notes: input.notes?.trim() || null,
    })
    const [created] = validateRows(account, rows)
    if (!created) throw new ApiError('لم يُرجِع الخادم الحساب المُنشأ', 500)
    return created
  },

  /** Code, type and parent stay what they were. */
  async update(
    api: ApiClient,
    id: string,
    patch: Partial<Pick<Account, 'name' | 'notes' | 'is_active'>>,
  ): Promise<void> {
    if (Object.keys(patch).length > 0) await api.update(table, patch, { id: `eq.${id}` })
  },

  async remove(api: ApiClient, { id, code, is_system }: Account): Promise<void> {
    if (is_system) throw refusal('لا يمكن حذف حساب نظامي', 'system')
    if ((await api.count(table, { parent_code: `eq.${code}` })) > 0) {
      throw refusal('لا يمكن حذف حساب له حسابات فرعية', 'children')
    }
    if ((await chartAccountsService.movementCount(api, code)) > 0) {
      throw refusal('لا يمكن حذف حساب عليه حركات — يمكنك تعطيله', 'moves')
    }
    await api.delete(table, { id: `eq.${id}` })
  },
}
