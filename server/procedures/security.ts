import { z } from 'zod'
import { type Activity, recordActivity } from '../activity.ts'
import { amount } from '../arguments.ts'
import type { Caller } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { countTry, fewAtOnce, forgetTries, lockedMessage } from '../identity/attempts.ts'
import { hashPin } from '../identity/passwords.ts'
import { procedure, type Transaction } from '../procedure.ts'
import { forbidden, notFound, Refusal } from '../refusal.ts'

/** Whose PIN approves what a cashier may not do alone. */
const supervisorRoles = ['owner', 'admin', 'manager']
const pin = z.string().regex(/^\d{4,8}$/)

export const has_supervisor_pin = procedure({
  may: 'staff',
  rights: 'platform',
  args: z.object({}),
  run: (db, _args, { storeId }) => db.value<boolean>`
    select exists (select from platform.supervisor_pins p join staff m using (tenant_id, user_id)
                    where tenant_id = ${storeId} and m.is_active and m.role = any(${supervisorRoles}))`,
})

export const list_supervisor_pins = procedure({
  may: 'admin',
  rights: 'platform',
  args: z.object({}),
  run: (db, _args, { storeId }) => db.rows`
    select user_id, m.display_name, m.role, p.user_id is not null as has_pin, p.updated_at
      from staff m left join platform.supervisor_pins p using (tenant_id, user_id)
     where tenant_id = ${storeId} and m.is_active and m.role = any(${supervisorRoles})
     order by array_position(${supervisorRoles}, m.role), m.display_name`,
})

export const set_supervisor_pin = procedure({
  may: 'admin',
  rights: 'platform',
  args: z.object({ p_user_id: z.guid(), p_pin: pin.or(z.literal('')) }),
  steps: async (transaction, { p_user_id, p_pin }, { storeId }) => {
    const hash = p_pin ? await hashPin(p_pin, storeId) : null
    return transaction(async (db) => {
      const name = await db.value<string>`
        select display_name from staff
         where tenant_id = ${storeId} and user_id = ${p_user_id} and role = any(${supervisorRoles})`
      if (name === undefined) throw notFound('المشرف غير موجود')
      if (hash) {
        const isTaken = await db.value<boolean>`
          select exists (select from platform.supervisor_pins
                          where tenant_id = ${storeId} and pin_hash = ${hash} and user_id <> ${p_user_id})`
        // The till knows a supervisor by the PIN alone.
        if (isTaken)
          throw new Refusal('هذا الرمز لا يصلح — اختر رمزاً آخر', { status: 409, code: 'pin_taken' })
        await db.rows`
          insert into platform.supervisor_pins (tenant_id, user_id, pin_hash) values (${storeId}, ${p_user_id}, ${hash})
          on conflict (tenant_id, user_id) do update set pin_hash = excluded.pin_hash, updated_at = now()`
      } else {
        await db.rows`delete from platform.supervisor_pins where tenant_id = ${storeId} and user_id = ${p_user_id}`
      }
      await recordActivity(db, {
        action: p_pin ? 'supervisor_pin_set' : 'supervisor_pin_cleared',
        entityType: 'user',
        entityId: p_user_id,
        details: name,
      })
      return null
    })
  },
})

/** Tries that a person has before each failure locks them out for a while. */
const freeTries = 5

export const verify_supervisor_pin = procedure({
  may: 'staff',
  rights: 'platform',
  args: z.object({
    p_pin: pin,
    p_action: z.string().min(1).max(60),
    p_details: z.string().max(500).nullish(),
    /** The cart or document whose discounts are approved, or the sale that goods come back of, and the sum that was shown. */
    p_document_id: z.guid().nullish(),
    p_amount: amount.nullish(),
  }),
  steps: (transaction, args, caller) => {
    const subject = `pin:${caller.storeId}:${caller.userId}`
    return fewAtOnce(
      subject,
      freeTries,
      () => verifyPin(transaction, args, caller, subject),
      () => {
        const now = new Date()
        return { ok: false, error: lockedMessage(now, now) }
      },
    )
  },
})

interface PinTry {
  p_pin: string
  p_action: string
  p_details?: string | null | undefined
  p_document_id?: string | null | undefined
  p_amount?: number | null | undefined
}

/** The try is counted for good before anything is checked: a note that can't be written down must not make it free. */
async function verifyPin(
  transaction: Transaction,
  { p_pin, p_action, p_details, p_document_id, p_amount }: PinTry,
  { storeId, userId }: Caller,
  subject: string,
): Promise<{ ok: boolean; error?: string; supervisor_name?: string }> {
  const now = new Date()
  const { isAllowed, lockedUntil } = await transaction((db) => countTry(db, subject, freeTries, now))
  if (!isAllowed) return { ok: false, error: lockedMessage(lockedUntil, now) }
  const hash = await hashPin(p_pin, storeId)
  return transaction(async (db) => {
    const supervisor = await db.row<{ user_id: string; display_name: string }>`
      select user_id, m.display_name from platform.supervisor_pins p join staff m using (tenant_id, user_id)
       where tenant_id = ${storeId} and p.pin_hash = ${hash} and m.is_active and m.role = any(${supervisorRoles})`
    const what = p_details || p_action
    if (!supervisor) {
      await recordActivity(db, { action: 'supervisor_pin_failed', entityType: 'approval', details: what })
      return { ok: false, error: 'رمز المشرف غير صحيح' }
    }
    await forgetTries(db, subject)
    const approvalId = await db.value<string>`
      insert into approvals (tenant_id, cashier_id, supervisor_id, action, details, document_id, amount)
      values (${storeId}, ${userId}, ${supervisor.user_id}, ${p_action}, ${p_details}, ${p_document_id}, ${p_amount}) returning id`
    await recordActivity(db, {
      action: 'supervisor_pin_approved',
      entityType: 'approval',
      entityId: approvalId,
      // What the till wrote may say another sum than the one that was allowed.
      details: [what, p_amount, supervisor.display_name].filter((fact) => fact != null).join(' — '),
    })
    return { ok: true, supervisor_name: supervisor.display_name }
  })
}

interface Device {
  id: string
  display_name: string | null
  status: 'active' | 'idle' | 'revoked'
  is_current: boolean
}

/** The store's devices: those that are active, as long as somebody's session lives on them, and then the others. */
const devicesOf = (db: Db, { storeId, deviceId }: Caller) => db.rows<Device>`
  select d.id, d.name, d.label, coalesce(d.name, d.label) as display_name, d.platform, d.os, d.browser, d.form_factor,
         d.standalone, d.app_version, d.surface, d.user_id, m.email, m.display_name as user_name, m.role,
         d.first_seen_at, d.last_seen_at, d.last_login_at, d.revoked_at, d.last_ip,
         case when d.revoked_at is not null then 'revoked'
              when exists (select from platform.sessions s
                            where s.tenant_id = d.tenant_id and (s.device_id = d.id or s.moved_to = d.id)
                              and s.revoked_at is null and s.expires_at > now()) then 'active'
              else 'idle' end as status,
         d.id is not distinct from ${deviceId}::uuid as is_current
    from platform.devices d left join staff m on m.tenant_id = d.tenant_id and m.user_id = d.user_id
   where d.tenant_id = ${storeId}
   order by status, d.last_seen_at desc`

const currentDevice = async (db: Db, caller: Caller) =>
  (await devicesOf(db, caller)).find((device) => device.is_current) ?? null

async function deviceOf(db: Db, caller: Caller, id: string): Promise<Device> {
  const device = (await devicesOf(db, caller)).find((known) => known.id === id)
  if (!device) throw notFound('الجهاز غير موجود')
  return device
}

const nameOf = (device: Device) => device.display_name ?? 'جهاز غير معروف'
const deviceName = z.string().trim().min(1).max(60)

async function renameDevice(db: Db, caller: Caller, device: Device, name: string): Promise<Device> {
  await db.rows`update platform.devices set name = ${name} where tenant_id = ${caller.storeId} and id = ${device.id}`
  await recordDevice(db, 'device_renamed', device, `${nameOf(device)} ← ${name}`)
  return deviceOf(db, caller, device.id)
}

const recordDevice = (db: Db, action: Activity['action'], device: Device, details = nameOf(device)) =>
  recordActivity(db, { action, entityType: 'device', entityId: device.id, details })

export const my_device = procedure({
  may: 'staff',
  rights: 'platform',
  args: z.object({}),
  run: (db, _args, caller) => currentDevice(db, caller),
})

export const my_device_rename = procedure({
  may: 'staff',
  rights: 'platform',
  args: z.object({ p_name: deviceName }),
  run: async (db, { p_name }, caller) => {
    const device = await currentDevice(db, caller)
    if (!device) throw notFound('لم يُسجَّل هذا الجهاز بعد')
    return renameDevice(db, caller, device, p_name)
  },
})

export const console_devices = procedure({
  may: 'admin',
  rights: 'platform',
  args: z.object({}),
  run: async (db, _args, caller) => ({ devices: await devicesOf(db, caller) }),
})

export const console_device_rename = procedure({
  may: 'admin',
  rights: 'platform',
  args: z.object({ p_device_id: z.string(), p_name: deviceName }),
  run: async (db, { p_device_id, p_name }, caller) =>
    renameDevice(db, caller, await deviceOf(db, caller, p_device_id), p_name),
})

export const console_device_revoke = procedure({
  may: 'admin',
  rights: 'platform',
  args: z.object({ p_device_id: z.string() }),
  run: async (db, { p_device_id }, caller) => {
    const device = await deviceOf(db, caller, p_device_id)
    if (device.is_current) throw new Refusal('هذا جهازك الحالي — سجّل الخروج منه بدلاً من إنهائه')
    await db.rows`
      update platform.devices set revoked_at = now() where tenant_id = ${caller.storeId} and id = ${device.id}`
    // Before the keys: one that is being told hangs on its session.
    await db.rows`
      update platform.sessions set revoked_at = now()
       where tenant_id = ${caller.storeId} and (device_id = ${device.id} or moved_to = ${device.id}) and revoked_at is null`
    await db.rows`
      delete from platform.posting_keys where tenant_id = ${caller.storeId} and device_id = ${device.id}`
    await recordDevice(db, 'device_revoked', device)
    return { devices: await devicesOf(db, caller) }
  },
})

export const console_device_forget = procedure({
  may: 'admin',
  rights: 'platform',
  args: z.object({ p_device_id: z.string() }),
  run: async (db, { p_device_id }, caller) => {
    const device = await deviceOf(db, caller, p_device_id)
    if (device.status === 'active') throw new Refusal('الجهاز نشط — أنهِه أولاً ثم احذفه', { status: 409 })
    await db.rows`delete from platform.devices where tenant_id = ${caller.storeId} and id = ${device.id}`
    await recordDevice(db, 'device_forgotten', device)
    return { devices: await devicesOf(db, caller) }
  },
})

/** Opens a request that people look at; nothing is deleted by it. */
export const request_account_deletion = procedure({
  may: 'staff',
  rights: 'platform',
  args: z.object({ p_reason: z.string().trim().max(2000).nullish() }),
  run: async (db, { p_reason }, { storeId, userId, role }) => {
    const isOffered = await db.value<boolean>`
      select app.setting('auth_self_account_deletion_enabled', '1') not in ('0', 'false')`
    if (role !== 'owner' || !isOffered) throw forbidden('طلب إغلاق الحساب متاح لمالك المتجر فقط')
    const opened = await db.row`
      insert into platform.deletion_requests (tenant_id, account_id, reason) values (${storeId}, ${userId}, ${p_reason || null})
      on conflict do nothing returning id`
    if (opened) {
      await recordActivity(db, {
        action: 'account_deletion_requested',
        entityType: 'store',
        details: p_reason || null,
      })
    }
    return null
  },
})

declare module './contract.ts' {
  interface Areas {
    security: typeof import('./security.ts')
  }
}
