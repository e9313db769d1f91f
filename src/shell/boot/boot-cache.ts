import { z } from 'zod'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { deviceRecord } from '#src/core/device-record.ts'
import { sessionTenantId } from '#src/core/session.ts'
import type { BusinessProfile } from '#src/core/tenant.ts'
import type { Settings } from './store-data.ts'

/** What the store's last start on this device loaded, for the next one. */
export type BootCacheEntry = { settings?: Settings; profile?: BusinessProfile; savedAt?: string }

const anyMap = z.record(z.string(), z.unknown())

const bootCacheEntry: z.ZodType<BootCacheEntry> = z.object({
  settings: z.record(z.string(), z.string()).optional(),
  profile: z
    .object({
      businessType: z.string(),
      nameAr: z.string(),
      descriptionAr: z.string().optional(),
      grp: z.string().optional(),
      icon: z.string().optional(),
      baseKind: z.string(),
      features: z.record(z.string(), z.boolean()),
      featureValues: anyMap,
      overrides: anyMap,
      starterCategories: z.array(z.string()),
    })
    .optional(),
  savedAt: z.string().optional(),
})

/** The signed-in user's own entry, then the one that everybody of the store writes. */
export function bootCacheKeys(): string[] {
  const { session, tenant } = useAppStore.getState()
  const storeId = (session && sessionTenantId(session)) || tenant?.id
  if (!storeId) return []
  const shared = `vantu_pos_boot:${storeId}:shared`
  return session?.user.id ? [`vantu_pos_boot:${storeId}:${session.user.id}`, shared] : [shared]
}

const records = () => bootCacheKeys().map((key) => deviceRecord(key, bootCacheEntry, null))

/** The store's last copy, whoever read it: one's own may be weeks old, with a former tax rate. */
export function readBootCache(): BootCacheEntry | null {
  for (const record of records().reverse()) {
    const entry = record.read()
    if (entry) return entry
  }
  return null
}

export function writeBootCache(part: BootCacheEntry): void {
  const entry = { ...readBootCache(), ...part, savedAt: new Date().toISOString() }
  for (const record of records()) record.write(entry)
}

/** What the server answers, kept for the next start; without an answer, what was kept last. */
export async function loadThroughBootCache<Field extends 'settings' | 'profile'>(
  field: Field,
  load: () => Promise<NonNullable<BootCacheEntry[Field]>>,
): Promise<NonNullable<BootCacheEntry[Field]>> {
  try {
    const value = await load()
    writeBootCache({ [field]: value })
    return value
  } catch (failure) {
    const kept = failure instanceof ApiError && failure.status === null && readBootCache()?.[field]
    if (kept) return kept
    throw failure
  }
}
