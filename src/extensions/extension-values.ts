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

/** By content, since a rule builds its records anew each time; absent and null are one. */
function sameValue(left: unknown, right: unknown): boolean {
  return (
    Object.is(left ?? null, right ?? null) || JSON.stringify(left ?? null) === JSON.stringify(right ?? null)
  )
}
