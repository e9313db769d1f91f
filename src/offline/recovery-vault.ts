import { z } from 'zod'
import { useAppStore } from '#src/core/app-store.ts'
import { readStoredText, writeStoredText } from '#src/core/browser-storage.ts'
import { getCloudOrigin, isNativeShell, storeSlugPattern } from '#src/core/config.ts'
import { deviceKey } from '#src/core/device.ts'
import { desktopBridge, nativeHardware } from '#src/core/native-shell.ts'
import { serial } from '#src/core/single-flight.ts'
import type { QueuedSale } from '#src/core/sync-status.ts'
import { isOfflineDbAvailable, openDurableDb, openOfflineDb } from './database.ts'
import type { OutboxOp } from './outbox-op.ts'
import { numbersBehind } from './sale-numbers.ts'

/**
 * What a till needs to carry on after its web view has lost everything: the native shells keep it outside, and a
 * user may save it to a file.
 */
export type RecoveryVault = {
  version: 1
  updatedAt: string
  tenantSlug: string | null
  cloudOrigin: string
  deviceKey: string | null
  /** These three are the stored texts as they are. */
  devicePrefsRaw: string | null
  posLang: string | null
  biometricStaffRaw: string | null
  /** Every document of this device that the server does not have yet. */
  pendingSales: QueuedSale[]
  pendingOps: OutboxOp[]
}

const tenantKey = 'vantu_pos_tenant'
const cloudOriginKey = 'vantu_pos_cloud_origin'
const deviceKeyKey = 'vantu_pos_device'
const devicePrefsKey = 'vantu_pos_device_prefs'
const languageKey = 'vantu_lang'
const biometricStaffKey = 'vantu_pos_biometric_staff_v1'

/**
 * Stands in the database once the shell's copy has been taken back, or there was none. A web view that has lost its
 * database makes one without it: until then the copy is the only one of the work that waits, and is not overwritten.
 */
const restoredKey = 'recovery_copy_restored'

/** Of all stores on this device, or of one. It fails when the waiting work cannot be read. */
export async function buildRecoveryVault(tenantId?: string): Promise<RecoveryVault> {
  return {
    version: 1,
    updatedAt: new Date().toISOString(),
    // In a browser it is the address that says which store this is and where; only a native shell stores that.
    tenantSlug: readStoredText(tenantKey)?.trim() || useAppStore.getState().tenant?.slug || null,
    cloudOrigin: isNativeShell() ? getCloudOrigin() : (globalThis.location?.origin ?? getCloudOrigin()),
    deviceKey: deviceKey().trim() || null,
    devicePrefsRaw: readStoredText(devicePrefsKey),
    posLang: readStoredText(languageKey),
    biometricStaffRaw: readStoredText(biometricStaffKey),
    ...(await readPendingWork(tenantId)),
  }
}

/** Hands the vault to the native shell; answers whether it is kept there. Never fails. */
export const persistRecoveryVault = serial(async (): Promise<boolean> => {
  if (!isNativeShell()) return false
  try {
    if (!(await isRestored())) await restoreRecoveryVault()
    if (!(await isRestored())) return false
    const vault = await buildRecoveryVault()
    if (!vault.tenantSlug && vault.pendingSales.length + vault.pendingOps.length === 0) return false
    return await writeNativeCopy(JSON.stringify(vault))
  } catch (failure) {
    console.warn('The recovery copy was not renewed', failure)
    return false
  }
})

let saveTimer: ReturnType<typeof setTimeout> | undefined

/** Saves once things have been quiet for a moment. */
export function scheduleVaultSave(delayMs = 450): void {
  if (!isNativeShell()) return
  clearTimeout(saveTimer)
  saveTimer = setTimeout(() => void persistRecoveryVault(), delayMs)
}

/** Takes back the shell's copy when the web view has forgotten its store or lost its database. Never fails. */
export async function restoreRecoveryVault(): Promise<boolean> {
  if (!isNativeShell()) return false
  const storeKnown = Boolean(readStoredText(tenantKey)?.trim())
  try {
    if (storeKnown && (await isRestored())) return false
    const vault = parseVault(await readNativeCopy()) ?? vaultFile.parse({})
    await restore(vault, { replaceStore: !storeKnown })
    return isWorthRestoring(vault)
  } catch (failure) {
    console.warn('The recovery copy was not restored; the next save or start tries again', failure)
    return false
  }
}

/** Takes back a backup file. False when it holds neither a store nor waiting work, or could not be written. */
export async function applyRecoveryVault(text: string): Promise<boolean> {
  const vault = parseVault(text)
  if (!vault) return false
  try {
    await restore(vault, { replaceStore: true })
    return isWorthRestoring(vault)
  } catch (failure) {
    console.warn('The backup was not restored', failure)
    return false
  }
}

const text = z.string().nullish().catch(null)

const vaultFile = z.object({
  tenantSlug: text,
  cloudOrigin: text,
  deviceKey: text,
  devicePrefsRaw: text,
  posLang: text,
  biometricStaffRaw: text,
  pendingSales: z.array(z.unknown()).catch([]),
  pendingOps: z.array(z.unknown()).catch([]),
})

type VaultFile = z.infer<typeof vaultFile>

/** The members without which the queue could not handle a record; all others are taken over as they are. */
const savedSale = z.looseObject({
  id: z.string().min(1),
  tenantId: z.string().min(1),
  status: z.enum(['pending', 'posting', 'failed', 'synced']),
  offlineRef: z.string(),
  createdAt: z.string(),
  place: z.number().default(0),
  sale: z.record(z.string(), z.unknown()),
  items: z.array(z.record(z.string(), z.unknown())),
  attempts: z.number().default(0),
  nextAttemptAt: z.string().nullable().default(null),
  warnings: z.array(z.string()).default([]),
})

const savedOp = z.looseObject({
  id: z.string().min(1),
  tenantId: z.string().min(1),
  kind: z.string(),
  status: z.enum(['pending', 'posting', 'failed']),
  createdAt: z.string(),
  payload: z.record(z.string(), z.unknown()),
  attempts: z.number().default(0),
})

function parseVault(json: string): VaultFile | null {
  try {
    return vaultFile.safeParse(JSON.parse(json)).data ?? null
  } catch {
    return null
  }
}

const isWorthRestoring = (vault: VaultFile) =>
  Boolean(vault.tenantSlug) || vault.pendingSales.length + vault.pendingOps.length > 0

/**
 * The waiting work first: with the store's address in place the next start would think that nothing is missing.
 * What the device already has of its own stays, but for its store.
 */
async function restore(vault: VaultFile, { replaceStore }: { replaceStore: boolean }): Promise<void> {
  await writePendingWork(vault)
  fillIn(deviceKeyKey, vault.deviceKey, /^[A-Za-z0-9._:-]{8,128}$/)
  fillIn(devicePrefsKey, vault.devicePrefsRaw, /./)
  fillIn(languageKey, vault.posLang, /^(ar|en)$/)
  fillIn(biometricStaffKey, vault.biometricStaffRaw, /^\s*\[/)
  if (!replaceStore) return
  if (vault.cloudOrigin && /^https?:\/\//i.test(vault.cloudOrigin)) {
    writeStoredText(cloudOriginKey, vault.cloudOrigin)
  }
  if (vault.tenantSlug && storeSlugPattern.test(vault.tenantSlug))
    writeStoredText(tenantKey, vault.tenantSlug)
}

function fillIn(key: string, value: string | null | undefined, form: RegExp): void {
  if (value && form.test(value) && !readStoredText(key)) writeStoredText(key, value)
}

async function readPendingWork(
  tenantId: string | undefined,
): Promise<Pick<RecoveryVault, 'pendingSales' | 'pendingOps'>> {
  if (!isOfflineDbAvailable()) return { pendingSales: [], pendingOps: [] }
  const db = await openOfflineDb()
  const waiting = (record: { tenantId: string; status: string }) =>
    record.status !== 'synced' && (!tenantId || record.tenantId === tenantId)
  const [pendingSales, pendingOps] = await Promise.all([
    db.sale_queue.where('status').notEqual('synced').filter(waiting).toArray(),
    db.ops_queue.filter(waiting).toArray(),
  ])
  return { pendingSales, pendingOps }
}

async function writePendingWork(vault: VaultFile): Promise<void> {
  if (!isOfflineDbAvailable()) return
  const sales = sound(savedSale, vault.pendingSales) as unknown as QueuedSale[]
  const ops = sound(savedOp, vault.pendingOps) as unknown as OutboxOp[]
  const db = await openDurableDb()
  await db.transaction('rw', db.sale_queue, db.ops_queue, db.kv, async () => {
    await db.sale_queue.bulkPut(sales)
    await db.ops_queue.bulkPut(ops)
    await db.kv.put({ key: restoredKey, value: true })
    for (const tenantId of new Set(sales.map((sale) => sale.tenantId))) {
      const key = `${tenantId}:off_counter`
      const places = sales.filter((sale) => sale.tenantId === tenantId).map(({ place }) => place)
      await db.kv.put({ key, value: numbersBehind((await db.kv.get(key))?.value, places) })
    }
  })
}

async function isRestored(): Promise<boolean> {
  if (!isOfflineDbAvailable()) return true
  const db = await openOfflineDb()
  return (await db.kv.get(restoredKey)) !== undefined
}

function sound<T>(schema: z.ZodType<T>, records: readonly unknown[]): T[] {
  const valid = records.flatMap((record) => schema.safeParse(record).data ?? [])
  if (valid.length < records.length) {
    console.warn(`${records.length - valid.length} damaged records of the recovery copy were left out`)
  }
  return valid
}

async function writeNativeCopy(payload: string): Promise<boolean> {
  const hardware = nativeHardware()
  if (hardware?.saveRecoveryVault) {
    await hardware.saveRecoveryVault({ payload })
    return true
  }
  const desktop = desktopBridge()
  if (!desktop?.saveRecoveryVault) return false
  await desktop.saveRecoveryVault(payload)
  return true
}

async function readNativeCopy(): Promise<string> {
  const hardware = nativeHardware()
  const copy = hardware?.loadRecoveryVault
    ? await hardware.loadRecoveryVault()
    : await desktopBridge()?.loadRecoveryVault?.()
  return copy?.payload ?? ''
}
