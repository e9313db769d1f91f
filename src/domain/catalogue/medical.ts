import type { StoredSettings } from '#src/core/settings/setting-kinds.ts'

/** What a product's attributes say of it as a medicine. */
export interface MedicalAttrs {
  /** Sold with a prescription only. */
  rx_required: boolean
  /** Each piece that leaves stands in the register of controlled drugs. */
  controlled: boolean
  dosage_form: string | null
  strength: string | null
  default_dosage: string | null
}

const isMarked = (value: unknown) => value === true || value === 'true' || value === 1 || value === '1'
const words = (value: unknown) => (typeof value === 'string' && value.trim()) || null

export const readMedicalAttrs = (
  attrs: Readonly<Record<string, unknown>> | null | undefined,
): MedicalAttrs => ({
  rx_required: isMarked(attrs?.rx_required),
  controlled: isMarked(attrs?.controlled),
  dosage_form: words(attrs?.dosage_form),
  strength: words(attrs?.strength),
  default_dosage: words(attrs?.default_dosage),
})

/** Whether the store refuses to sell without a prescription what needs one, or its till only warns. */
export const rxRequirementMode = (settings: StoredSettings): 'block' | 'warn' =>
  settings.require_rx === '1' ? 'block' : 'warn'

/** Why a cart with these products can't be sold. */
export const rxBlockReason = (names: readonly string[]): string =>
  `لا يُصرف بلا وصفة طبية: ${names.join('، ')} — اربط وصفة مسودة أو أزل الأصناف من السلة`
