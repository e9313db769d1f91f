import { z } from 'zod'
import { roleLabel } from '#src/access/roles.ts'
import { recordActivity } from '../activity.ts'
import { type Caller, isAdmin } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { forgetPasswordTries } from '../identity/attempts.ts'
import { choosePassword, hashNewPassword } from '../identity/own-account.ts'
import { endSessions } from '../identity/sessions.ts'
import { procedure } from '../procedure.ts'
import { forbidden, notFound, Refusal } from '../refusal.ts'
import { addMember } from '../seed/stores.ts'
import { type StaffTerms, staffChanges } from '../workforce/staff-changes.ts'

const terms = {
  p_display_name: z.string().trim().max(120),
  /** Nobody is made an owner here, and the owner stays one. */
  p_role: z.enum(['admin', 'manager', 'accountant', 'warehouse', 'cashier']),
  p_permissions: z
    .record(z.string(), z.boolean())
    .nullish()
    .transform((permissions) => permissions ?? {}),
  p_phone: z
    .string()
    .trim()
    .nullish()
    .transform((phone) => phone || null),
  p_salary: z.number().min(0).default(0),
  p_commission_rate: z.number().min(0).max(100).default(0),
}

export const create_staff_member = procedure({
  may: 'admin',
  rights: 'platform',
  args: z.object({
    p_email: z
      .string()
      .trim()
      .toLowerCase()
      .max(254)
      // Only what is short enough: the pattern's time grows with the square of the text.
      .pipe(z.string().regex(/^[^\s@]+@[^\s@]+\.[^\s@]+$/)),
    p_password: z.string().max(1000).default(''),
    ...terms,
  }),
  steps: async (transaction, { p_email: email, p_password: password, ...args }, { storeId }) => {
    const passwordHash = password ? await hashNewPassword(password) : null
    return transaction(
      async (db) => {
        const known = await db.row<{ is_member: boolean }>`
          select exists (select from staff where tenant_id = ${storeId} and user_id = a.id) as is_member
            from platform.accounts a where email = ${email}`
        if (known?.is_member) throw new Refusal('هذا البريد مضاف إلى موظفي المتجر من قبل', { status: 409 })
        if (known && passwordHash) throw hasAccount()
        if (!known && !passwordHash) {
          throw new Refusal('لا يوجد حساب بهذا البريد — أدخل كلمة مرور لإنشاء حساب جديد', { status: 404 })
        }
        const name = args.p_display_name || email
        const { userId, isNew } = await addMember(db, {
          email,
          name,
          role: args.p_role,
          permissions: args.p_permissions,
          passwordHash,
          passwordGivenBy: storeId,
        })
        // Another store has made the account in this moment.
        if (!known && !isNew) throw hasAccount()
        const row = await db.row<{ row: object }>`
          update staff m set phone = ${args.p_phone}, salary = ${args.p_salary}, commission_rate = ${args.p_commission_rate}
           where tenant_id = ${storeId} and user_id = ${userId} returning to_jsonb(m) - 'tenant_id' as row`
        await recordStaff(db, 'staff_created', userId, `${name} — ${roleLabel(args.p_role)}`)
        return { ...row?.row, linked_existing_account: !isNew }
      },
      { once: true },
    )
  },
})

export const update_staff_member = procedure({
  may: 'admin',
  rights: 'platform',
  args: z.object({ p_user_id: z.guid(), ...terms, p_password: z.string().max(1000).nullish() }),
  steps: async (transaction, { p_password: password, ...args }, caller) => {
    const hash = password ? await hashNewPassword(password) : null
    return transaction((db) => changeMember(db, { ...args, hash }, caller), { once: true })
  },
})

export const set_staff_active = procedure({
  may: 'admin',
  rights: 'platform',
  args: z.object({ p_user_id: z.guid(), p_active: z.boolean() }),
  run: async (db, { p_user_id, p_active }, caller) => {
    const { storeId, userId } = caller
    const member = await memberToChange(db, caller, p_user_id)
    if (!p_active && (member.role === 'owner' || p_user_id === userId)) {
      throw new Refusal('لا يمكن تعطيل مالك المتجر أو حسابك الحالي', { status: 409 })
    }
    await db.rows`
      update staff set is_active = ${p_active} where tenant_id = ${storeId} and user_id = ${p_user_id}`
    if (!p_active) {
      await endSessions(db, p_user_id, { storeId })
      await db.rows`
        update platform.posting_keys set is_ended = true where tenant_id = ${storeId} and account_id = ${p_user_id}`
    }
    await recordStaff(db, p_active ? 'staff_activated' : 'staff_deactivated', p_user_id, member.display_name)
    return null
  },
})

interface StaffChange extends z.output<z.ZodObject<typeof terms>> {
  p_user_id: string
  /** Of the new password, where one is given. */
  hash: string | null
}

async function changeMember(db: Db, args: StaffChange, caller: Caller): Promise<null> {
  const { storeId, userId } = caller
  const member = await memberToChange(db, caller, args.p_user_id)
  const name = args.p_display_name || member.display_name
  await db.rows`
    update staff set display_name = ${name}, role = case when role = 'owner' then role else ${args.p_role} end,
           permissions = ${JSON.stringify(args.p_permissions)}, phone = ${args.p_phone}, salary = ${args.p_salary},
           commission_rate = ${args.p_commission_rate}
     where tenant_id = ${storeId} and user_id = ${args.p_user_id}`
  const changes = staffChanges(member, {
    role: member.role === 'owner' ? member.role : args.p_role,
    permissions: args.p_permissions,
    salary: args.p_salary,
    commission_rate: args.p_commission_rate,
  })
  await recordStaff(db, 'staff_updated', args.p_user_id, [name, changes].filter(Boolean).join(' — '))
  if (!args.hash) return null

  const isSelf = args.p_user_id === userId
  if (member.is_shared_account && !isSelf) {
    throw new Refusal('هذا الموظف مرتبط بمنشأة أخرى بنفس البريد — يغيّر كلمة مروره بنفسه فقط', {
      status: 403,
    })
  }
  if (member.role === 'owner' && !isSelf) {
    throw new Refusal('كلمة مرور مالك المتجر يغيّرها بنفسه فقط', { status: 403 })
  }
  if (isSelf) await choosePassword(db, caller, args.hash, new Date())
  else {
    await db.rows`
      update platform.accounts set password_hash = ${args.hash}, password_given_by = ${storeId} where id = ${args.p_user_id}`
    await endSessions(db, args.p_user_id)
  }
  await forgetPasswordTries(db, args.p_user_id)
  await recordStaff(db, 'staff_password_reset', args.p_user_id, name)
  return null
}

const hasAccount = () =>
  new Refusal('لهذا البريد حساب قائم — اترك كلمة المرور فارغة لربطه بمتجرك، ويدخل صاحبه بكلمة مروره هو', {
    status: 409,
    code: 'account_exists',
  })

interface StaffMember extends StaffTerms {
  user_id: string
  display_name: string
  is_active: boolean
  /** The person also works, with this account, in another store. */
  is_shared_account: boolean
}

async function memberToChange(db: Db, caller: Caller, userId: string): Promise<StaffMember> {
  const people = await db.rows<StaffMember>`
    select user_id, display_name, role, permissions, salary, commission_rate, is_active, is_shared_account from staff
     where tenant_id = ${caller.storeId} and user_id in (${caller.userId}, ${userId}) order by user_id for update`
  // Whoever was being let go, or made less, has waited for these rows until that was done.
  const self = people.find((person) => person.user_id === caller.userId)
  if (!self?.is_active || !isAdmin(self)) throw forbidden()
  const member = people.find((person) => person.user_id === userId)
  if (!member) throw notFound('الموظف غير موجود')
  return member
}

const recordStaff = (db: Db, action: string, userId: string, details: string) =>
  recordActivity(db, { action, entityType: 'user', entityId: userId, details })

declare module './contract.ts' {
  interface Areas {
    staff: typeof import('./staff.ts')
  }
}
