import type { ExtensionValues, ExtensionValuesPatch } from './slots.ts'

/** What `onChange` of a slot does to the screen's values; the same record when nothing changes. */
export function mergeExtensionValues(values: ExtensionValues, patch: ExtensionValuesPatch): ExtensionValues {
  const changes = changedValues(values, patch)
  if (!changes) return values
  return Object.fromEntries(
    Object.entries({ ...values, ...changes }).filter(([, value]) => value !== null && value !== undefined),
  )
}

/** The part of a patch that says something new, or nothing. */
export function changedValues(
  values: ExtensionValues,
  patch: ExtensionValuesPatch,
): ExtensionValuesPatch | undefined {
  const changes = Object.entries(patch).filter(([key, value]) => !sameValue(values[key], value))
  return changes.length > 0 ? Object.fromEntries(changes) : undefined
}

/** Values that belong together, as somebody's identifier and name; null where there is nothing to say. */
export type SharedValues = {
  values: ExtensionValues
  /** Stands back where somebody else has written one of them. */
  yields?: boolean
}

/**
 * What one contribution has to write of keys that others write, too. `written` is what it wrote last: nothing else does it
 * ever take back, or two of them would undo each other without end.
 */
export function sharedChanges(
  present: ExtensionValues,
  wanted: readonly SharedValues[],
  written: ExtensionValues,
): ExtensionValuesPatch {
  const changes = wanted.flatMap(({ values, yields = false }) => {
    const isOwn = (key: string) => sameValue(present[key], null) || sameValue(present[key], written[key])
    const keys = Object.keys(values)
    const isWanted = keys.some((key) => !sameValue(values[key], null))
    if (yields && !keys.every(isOwn)) return []
    return keys.filter((key) => isWanted || isOwn(key)).map((key) => [key, values[key] ?? null] as const)
  })
  return Object.fromEntries(changes)
}

/** What has to be sent of attributes that the server merges key by key: those that changed, and null for those that went. */
export function attributeChanges(
  before: ExtensionValues,
  now: ExtensionValues,
): Record<string, unknown> | undefined {
  const gone = Object.keys(before).filter((key) => !(key in now))
  const changes = changedValues(before, { ...now, ...Object.fromEntries(gone.map((key) => [key, null])) })
  return changes && { ...changes }
}

/** By content, since a rule builds its records anew each time; absent and null are one. */
export function sameValue(left: unknown, right: unknown): boolean {
  return (
    Object.is(left ?? null, right ?? null) || JSON.stringify(left ?? null) === JSON.stringify(right ?? null)
  )
}
