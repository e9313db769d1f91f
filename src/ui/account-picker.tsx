import { searched } from '#src/core/search-filter.ts'
import { Combobox } from './combobox.tsx'
import { Name, shippedName } from './name.tsx'

/** What the picker reads of an account; callers get their own records back. */
export interface PickerAccount {
  code: string
  name: string
}

export interface AccountPickerProps<Account extends PickerAccount> {
  /** Offered in this order. */
  accounts: readonly Account[]
  /** The code of the chosen account. */
  value: string | null
  /** Two nulls when the choice is taken back. */
  onChange: (code: string | null, account: Account | null) => void
  /** An empty one shows none. */
  label?: string
  'aria-label'?: string
  placeholder?: string
  error?: string
  disabled?: boolean
  /** Offers to take the choice back. */
  allowEmpty?: boolean
  autoFocus?: boolean
  className?: string
}

/** More hits than these help nobody to find an account. */
const shownAtOnce = 60

/** Chooses an account by its number or its name. */
export function AccountPicker<Account extends PickerAccount>({
  accounts,
  value,
  onChange,
  label = 'الحساب',
  placeholder = 'ابحث بالكود أو الاسم…',
  allowEmpty = false,
  ...rest
}: AccountPickerProps<Account>) {
  return (
    <Combobox
      {...rest}
      label={label || undefined}
      placeholder={placeholder}
      listAll
      search={(text) => {
        const isFound = searched(text)
        return accounts.filter(({ code, name }) => isFound(code, shippedName(name))).slice(0, shownAtOnce)
      }}
      value={accounts.find((account) => account.code === value) ?? null}
      onPick={(account) => onChange(account.code, account)}
      onClear={allowEmpty ? () => onChange(null, null) : undefined}
      itemKey={(account) => account.code}
      itemText={(account) => `${account.code} ${shippedName(account.name)}`}
    >
      {(account) => (
        <>
          <span className="num font-mono text-secondary text-xs">{account.code}</span>
          <Name shipped>{account.name}</Name>
        </>
      )}
    </Combobox>
  )
}
