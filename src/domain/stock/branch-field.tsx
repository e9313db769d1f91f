/*
 * Fills a select from the `useBranches` query, with the id as value, so a choice stays the same
 * whichever language its label is in.
 */
import { getLanguage } from '#src/core/language/language.ts'
import { shippedNameInEnglish } from '#src/core/language/translate.ts'
import { SelectField, type SelectFieldProps } from '#src/ui/fields.tsx'
import { useBranches } from './use-stock.ts'

/** Chooses one of the active places, the main branch first. */
export function BranchField(props: Omit<SelectFieldProps, 'options' | 'names'>) {
  // Until the branches have loaded, the field has no options.
  const branches = useBranches().data ?? []
  const options = branches.map(({ id, name }) => ({
    value: id,
    label: getLanguage() === 'en' ? shippedNameInEnglish(name) : name,
  }))
  return <SelectField {...props} names options={options} />
}
