/** What a form has changed, to be saved alone: somebody else may have changed the rest of the record meanwhile. */
export const changedFields = <Fields extends object>(
  fields: Fields,
  before: Partial<Fields>,
): Partial<Fields> =>
  Object.fromEntries(
    Object.entries(fields).filter(([key, value]) => value !== before[key as keyof Fields]),
  ) as Partial<Fields>
