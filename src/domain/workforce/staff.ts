import { type QueryKey, useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import { type Role, roleLabels } from '#src/access/roles.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { changedFields } from '#src/core/changed-fields.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject, rpcRows } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'

const text = z.string().nullish()
const flag = z.boolean().nullish()
const amount = z.number().nullish()

const staffRow = z.object({
  user_id: z.string(),
  email: text,
  display_name: text,
  role: z.string().default('cashier'),
  permissions: z.unknown().optional(),
  is_active: flag,
  is_shared_account: flag,
  phone: text,
  salary: amount,
  commission_rate: amount,
  last_sign_in_at: text,
  created_at: text,
})
export type StaffRow = z.output<typeof staffRow>

/** Somebody who works in the store. */
export interface StaffMember {
  /** Of the account that the person signs in with. */
  id: string
  /** The e-mail address. */
  username: string
  displayName: string
  /** An owner is shown and edited as an administrator. */
  role: string
  phone: string | null
  isActive: boolean
  /** The account also works in another store. */
  isSharedAccount: boolean
  /** The person's own rights and refusals; for the rest their role decides. */
  permissions: Record<string, boolean>
  /** Zero also for those who may not know it. */
  salary: number
  /** In percent. */
  commissionRate: number
  createdAt: string | null
  lastSignInAt: string | null
}

export function mapStaffRow(row: StaffRow): StaffMember {
  return {
    id: row.user_id,
    username: row.email ?? '',
    displayName: row.display_name?.trim() || (row.email ?? ''),
    role: row.role === 'owner' ? 'admin' : row.role,
    phone: row.phone ?? null,
    isActive: row.is_active ?? true,
    isSharedAccount: row.is_shared_account === true,
    permissions: permissionMap(row.permissions),
    salary: row.salary ?? 0,
    commissionRate: row.commission_rate ?? 0,
    createdAt: row.created_at ?? null,
    lastSignInAt: row.last_sign_in_at ?? null,
  }
}

/** Only what says true grants anything. */
function permissionMap(stored: unknown): Record<string, boolean> {
  let map = stored
  if (typeof stored === 'string') {
    try {
      map = JSON.parse(stored)
    } catch {
      return {} // Nobody gets a right from a text that can't be read.
    }
  }
  if (typeof map !== 'object' || map === null || Array.isArray(map)) return {}
  return Object.fromEntries(Object.entries(map).map(([key, value]) => [key, value === true]))
}

/** What a member can be made; nobody is made an owner. */
export const staffRoleOptions = (['admin', 'manager', 'warehouse', 'cashier'] satisfies Role[]).map(
  (value) => ({ value, label: roleLabels[value] }),
)

/** Nothing that `x@y.z` lacks, and no spaces. */
export const staffEmailPattern = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

export interface StaffMemberUpdate {
  displayName: string
  role: string
  permissions: Record<string, boolean>
  phone: string | null
  salary: number
  commissionRate: number
  /** Null or empty keeps the present one. */
  password: string | null
}

export interface NewStaffMember extends StaffMemberUpdate {
  email: string
  /** Opens this store alone, whatever the address has elsewhere. */
  password: string
}

const invalid = (message: string) => new ApiError(message, 400, 'validation')

function assertLongEnough(password: string): void {
  if (password.length < 8) throw invalid('كلمة المرور يجب أن تكون 8 أحرف على الأقل')
}

/** The server knows what it gives out. */
type GivenRole = ProcedureArgs['create_staff_member']['p_role']

const termsOf = (input: Partial<StaffMemberUpdate>) => ({
  p_display_name: input.displayName?.trim(),
  p_role: (input.role === 'owner' ? 'admin' : input.role) as GivenRole,
  p_permissions: input.permissions,
  p_phone: input.phone,
  p_salary: input.salary,
  p_commission_rate: input.commissionRate,
})

const createMember = rpcObject('create_staff_member', staffRow, 'رد غير متوقع من الخادم عند إنشاء الموظف')

export const staffApi = {
  async list(api: ApiClient): Promise<StaffMember[]> {
    return validateRows(staffRow, await api.select('staff', { order: 'created_at.desc' })).map(mapStaffRow)
  },

  async create(api: ApiClient, input: NewStaffMember, idempotencyKey?: string): Promise<StaffMember> {
    const email = input.email.trim().toLowerCase()
    const password = input.password.trim()
    if (!staffEmailPattern.test(email)) {
      throw invalid('في النسخة السحابية اسم الدخول بريد إلكتروني صالح')
    }
    assertLongEnough(password)
    const row = await createMember(
      api,
      {
        ...termsOf(input),
        p_display_name: input.displayName.trim(),
        p_email: email,
        p_password: password,
      },
      { idempotencyKey },
    )
    return mapStaffRow(row)
  },

  async get(api: ApiClient, userId: string): Promise<StaffMember | null> {
    const rows = await api.select('staff', { filters: { user_id: `eq.${userId}` }, limit: 1 })
    return validateRows(staffRow, rows).map(mapStaffRow)[0] ?? null
  },

  /** Writes what was changed of the terms that the form was opened on. Rights go tick by tick. */
  async save(
    api: ApiClient,
    userId: string,
    terms: StaffMemberUpdate,
    opened: StaffMemberUpdate,
  ): Promise<void> {
    const changes = changedFields(terms, opened)
    const password = changes.password || null
    if (password) assertLongEnough(password)
    const seen = Object.fromEntries(
      Object.entries(opened).filter(([key]) => key in changes),
    ) as Partial<StaffMemberUpdate>
    await api.rpc('update_staff_member', {
      ...termsOf(changes),
      p_user_id: userId,
      p_password: password,
      p_seen: termsOf(seen),
    })
  },

  /** Ends or gives back the way into this store; in others the account goes on. */
  async setActive(api: ApiClient, userId: string, active: boolean): Promise<void> {
    await api.rpc('set_staff_active', { p_user_id: userId, p_active: active })
  },
}

const salesPerformance = z.object({
  user_id: z.string(),
  today_count: numberOrZero,
  today_total: numberOrZero,
  month_count: numberOrZero,
  month_total: numberOrZero,
  last_sale_at: text,
})
export type StaffSalesPerformance = z.output<typeof salesPerformance>

const employeeProfile = z.object({
  recent_sales: z
    .array(z.object({ invoice_number: text, total: numberOrZero, payment_method: text, created_at: text }))
    .default([]),
  salary_log: z.array(z.object({ amount: numberOrZero, period: text, created_at: text })).default([]),
  activity: z.array(z.object({ action: text, details: text, created_at: text })).default([]),
})
export type EmployeeProfile = z.output<typeof employeeProfile>

const readPerformance = rpcRows('hr_sales_perf', salesPerformance)
const readProfile = rpcObject(
  'employee_profile',
  z.preprocess((reply) => reply ?? {}, employeeProfile),
)

export const staffPerformanceApi = {
  async salesPerformance(api: ApiClient): Promise<Map<string, StaffSalesPerformance>> {
    return new Map((await readPerformance(api, {})).map((row) => [row.user_id, row]))
  },

  profile: (api: ApiClient, userId: string): Promise<EmployeeProfile> =>
    readProfile(api, { p_user_id: userId }),
}

/** Whatever shows the staff: for the `refresh` of an action that changes somebody. */
export const staffQueries: readonly QueryKey[] = [
  ['staff'],
  ...[
    'hr_sales_perf',
    'hr_dashboard_stats',
    'hr_comprehensive_audit',
    'month_pay',
    'staff_week_roster',
    'list_supervisor_pins',
  ].map((name) => ['rpc', name]),
]

export function useStaff() {
  const api = useApi()
  return useQuery({ queryKey: queryKeys.list('staff'), queryFn: () => staffApi.list(api) })
}

export function useStaffSalesPerformance() {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('hr_sales_perf', {}),
    // Kept on the device as it came; a map would come back empty.
    queryFn: async () => [...(await staffPerformanceApi.salesPerformance(api)).values()],
    refetchInterval: 60_000,
  })
}

export function useEmployeeProfile(userId: string | null) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('employee_profile', userId),
    queryFn: () => staffPerformanceApi.profile(api, userId as string),
    enabled: userId !== null,
  })
}
