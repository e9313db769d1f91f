import { z } from 'zod'
import { permissionKeys } from '#src/access/permissions.ts'
import { hasPermission, roleLabel } from '#src/access/roles.ts'
import { changedMeanwhile, isContested } from '#src/core/changed-fields.ts'
import { type Activity, recordActivity } from '../activity.ts'
import { largestAmount } from '../arguments.ts'
import { type Caller, isAdmin } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { givePassword } from '../identity/accounts.ts'
import { forgetPasswordTries } from '../identity/attempts.ts'
import { choosePassword, hashNewPassword } from '../identity/own-account.ts'
import { endSessions } from '../identity/sessions.ts'
import { procedure } from '../procedure.ts'
import { forbidden, notFound, Refusal } from '../refusal.ts'
import { addMember } from '../seed/stores.ts'
import { payChanges, rightsChanges, type StaffPay, type StaffRights } from '../workforce/staff-changes.ts'

/** Nobody is made an owner here, and the owner stays one. */
const role = z.enum(['admin', 'manager', 'accountant', 'warehouse', 'cashier'])
const name = z.string().trim().max(120)
const permissions = z.record(z.string(), z.boolean())
const phone = z.string().trim().max(40).nullable()
const salary = z.number().min(0).max(largestAmount)
const commissionRate = z.number().min(0).max(100)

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
    p_display_name: name,
    p_role: role,
    p_permissions: permissions.nullish(),
    p_phone: phone.optional(),
    p_salary: salary.default(0),
    p_commission_rate: commissionRate.default(0),
  }),
  steps: async (transaction, { p_email: email, p_password: password, ...args }, { storeId }) => {
    const passwordHash = await hashNewPassword(password)
    return transaction(
      async (db) => {
        const isMember = await db.value<boolean>`
          select exists (select from staff where tenant_id = ${storeId} and email = ${email})`
        if (isMember) throw new Refusal('هذا البريد مضاف إلى موظفي المتجر من قبل', { status: 409 })
        const name = args.p_display_name || email
        const userId = await addMember(db, {
          email,
          name,
          role: args.p_role,
          permissions: args.p_permissions ?? {},
          passwordHash,
          passwordGivenBy: storeId,
        })
        const row = await db.row<{ row: object }>`
          update staff m set phone = ${args.p_phone || null}, salary = app.money(${args.p_salary}::numeric), commission_rate = ${args.p_commission_rate}
           where tenant_id = ${storeId} and user_id = ${userId} returning to_jsonb(m) - 'tenant_id' as row`
        await recordStaff(db, 'staff_created', userId, `${name} — ${roleLabel(args.p_role)}`)
        await recordPay(db, userId, name, { salary: 0, commission_rate: 0 }, row?.row as StaffPay)
        return row?.row
      },
      { once: true },
    )
  },
})

/** What is left out stays as it is: another admin may have changed it since this one's form was opened. */
const staffChange = z.object({
  p_user_id: z.guid(),
  p_display_name: name.optional(),
  p_role: role.optional(),
  p_permissions: permissions.nullish(),
  p_phone: phone.optional(),
  p_salary: salary.optional(),
  p_commission_rate: commissionRate.optional(),
  p_password: z.string().max(1000).nullish(),
  /** What the form had read of all this: what somebody else has written since is not taken back. */
  p_seen: z
    .object({
      p_display_name: name,
      p_role: z.string(),
      p_permissions: permissions,
      p_phone: phone,
      p_salary: salary,
      p_commission_rate: commissionRate,
    })
    .partial()
    .nullish(),
})

export const update_staff_member = procedure({
  may: 'admin',
  rights: 'platform',
  args: staffChange,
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

interface StaffChange extends Omit<z.output<typeof staffChange>, 'p_password'> {
  /** Of the new password, where one is given. */
  hash: string | null
}

async function changeMember(db: Db, args: StaffChange, caller: Caller): Promise<null> {
  const { storeId, userId } = caller
  const member = await memberToChange(db, caller, args.p_user_id)
  assertAsSeen(member, args)
  const name = args.p_display_name || member.display_name
  const { p_role = member.role, p_phone = member.phone } = args
  const rights = {
    role: member.role === 'owner' ? member.role : p_role,
    permissions: permissionsOf(member, args),
  }
  const pay = await db.row<StaffPay>`
    update staff set display_name = ${name}, role = ${rights.role}, permissions = ${JSON.stringify(rights.permissions)},
           phone = ${p_phone || null}, salary = app.money(${args.p_salary ?? member.salary}::numeric),
           commission_rate = ${args.p_commission_rate ?? member.commission_rate}
     where tenant_id = ${storeId} and user_id = ${args.p_user_id} returning salary, commission_rate`
  const changes = rightsChanges(member, rights)
  await recordStaff(db, 'staff_updated', args.p_user_id, [name, changes].filter(Boolean).join(' — '))
  await recordPay(db, args.p_user_id, name, member, pay as StaffPay)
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
  const facts = [name]
  if (isSelf) {
    await choosePassword(db, caller, args.hash, new Date())
    await forgetPasswordTries(db, args.p_user_id)
  } else {
    const { apps, keys } = await givePassword(db, args.p_user_id, args.hash, storeId)
    if (apps > 0) facts.push('أُلغي معها تطبيق المصادقة')
    if (keys > 0) facts.push('أُلغيت معها مفاتيح المرور والبصمات')
  }
  await recordStaff(db, 'staff_password_reset', args.p_user_id, facts.join(' — '))
  return null
}

/** Of two people who change the same thing the second is refused; rights go tick by tick. */
function assertAsSeen(member: StaffMember, { p_seen: seen, ...args }: StaffChange): void {
  if (!seen) return
  // The owner stands in lists as an administrator.
  const role = member.role === 'owner' ? 'admin' : member.role
  const present = {
    p_display_name: member.display_name,
    p_role: role,
    p_phone: member.phone,
    p_salary: member.salary,
    p_commission_rate: member.commission_rate,
  }
  const { p_permissions: _, ...terms } = seen
  const changes = Object.fromEntries(Object.keys(terms).map((key) => [key, args[key as keyof typeof terms]]))
  if (isContested(changes, seen, present)) throw new Refusal(changedMeanwhile, { status: 409 })
}

/** With what the form had read only the ticks that it changed count; the others are as this person has them by now. */
function permissionsOf(member: StaffMember, { p_permissions: wanted, p_seen, p_role }: StaffChange) {
  const seen = p_seen?.p_permissions
  if (!wanted || !seen || p_role === 'admin') return wanted ?? member.permissions
  const ticks = permissionKeys.map((key) => {
    const isChanged = wanted[key] !== seen[key]
    return [key, isChanged ? wanted[key] === true : hasPermission(member, key)] as const
  })
  return { ...member.permissions, ...Object.fromEntries(ticks) }
}

interface StaffMember extends StaffRights, StaffPay {
  user_id: string
  display_name: string
  phone: string | null
  is_active: boolean
  /** The person also works, with this account, in another store. */
  is_shared_account: boolean
}

async function memberToChange(db: Db, caller: Caller, userId: string): Promise<StaffMember> {
  const people = await db.rows<StaffMember>`
    select user_id, display_name, role, permissions, phone, salary, commission_rate, is_active, is_shared_account from staff
     where tenant_id = ${caller.storeId} and user_id in (${caller.userId}, ${userId}) order by user_id for update`
  // Whoever was being let go, or made less, has waited for these rows until that was done.
  const self = people.find((person) => person.user_id === caller.userId)
  if (!self?.is_active || !isAdmin(self)) throw forbidden()
  const member = people.find((person) => person.user_id === userId)
  if (!member) throw notFound('الموظف غير موجود')
  return member
}

const recordStaff = (db: Db, action: Activity['action'], userId: string, details: string) =>
  recordActivity(db, { action, entityType: 'user', entityId: userId, details })

async function recordPay(
  db: Db,
  userId: string,
  name: string,
  before: StaffPay,
  after: StaffPay,
): Promise<void> {
  const changes = payChanges(before, after)
  if (!changes) return
  await recordActivity(db, {
    action: 'staff_pay_changed',
    entityType: 'pay',
    entityId: userId,
    details: `${name} — ${changes}`,
  })
}

declare module './contract.ts' {
  interface Areas {
    staff: typeof import('./staff.ts')
  }
}
