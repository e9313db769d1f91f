/*
 * Edits whose document it is as controlled fields: name, phone and link belong to the caller and
 * go back to it as partial patches, while only the open state, the marked row and the search live
 * here. Typing a name sends a patch without a link and starts a delayed search, whose hits open a
 * listbox under the field. A click or Enter on a hit links that customer, and the button in the
 * field drops the link but keeps the written name.
 */
import { type KeyboardEvent, useId, useRef, useState } from 'react'
import { useApi } from '#src/core/runtime.tsx'
import { IconButton } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { FieldFrame, fieldWiring, TextField } from '#src/ui/fields.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { useLatestSearch } from '#src/ui/latest-search.ts'
import { Name } from '#src/ui/name.tsx'
import { PopoverMenu } from '#src/ui/popover-menu.tsx'
import { customersApi } from './customers.ts'
import type { CustomerRecord } from './records.ts'

/** Whose a document is: a customer of the store, or somebody of whom only name and number are written down. */
export type CustomerOrName = { customerId: string | null; name: string; phone: string }

export interface CustomerOrNameFieldsProps extends CustomerOrName {
  /**
   * A patch holds only what changes, so the caller has to merge it into the rest: a typed name
   * comes without a phone, and an edited phone leaves the link as it is.
   */
  onChange: (patch: Partial<CustomerOrName>) => void
  error?: string | undefined
  /** Why the customer can't be changed any more. */
  fixed?: string | undefined
  autoFocus?: boolean
}

/** Name and phone side by side. While a name is typed, the customers who have it are offered; typing on unlinks one. */
export function CustomerOrNameFields({
  customerId,
  name,
  phone,
  onChange,
  error,
  fixed,
  autoFocus,
}: CustomerOrNameFieldsProps) {
  const api = useApi()
  const id = useId()
  const boxRef = useRef<HTMLSpanElement>(null)
  const [isOpen, setOpen] = useState(false)
  // Index into `hits`; -1 marks none, and Enter then picks nobody.
  const [marked, setMarked] = useState(-1)
  const search = useLatestSearch<CustomerRecord>({
    // Whoever is not found is simply written down.
    search: (text) => customersApi.search(api, text, 8).catch(() => []),
    delayMs: 250,
  })
  // Blank text offers nobody, whatever the search still holds. After `pick` has emptied the text,
  // focusing the field again therefore brings up no old hits.
  const hits = search.text.trim() ? search.hits : []
  // Focus alone sets `isOpen`, so the popup, its ARIA state and the keys all depend on there being
  // hits as well.
  const isListed = isOpen && hits.length > 0
  const label = customerId ? 'العميل (مسجَّل)' : 'العميل — اكتب للبحث أو أدخل اسماً'

  // Leaves the phone out of the patch, so a number already entered survives a rewritten name. The
  // mark is reset because the new hits may hold another customer at the old index.
  function type(text: string): void {
    onChange({ customerId: null, name: text })
    search.type(text)
    setMarked(-1)
    setOpen(true)
  }

  // A customer without a phone of their own keeps the number already in the form, since an empty
  // one falls back to `phone`.
  function pick(customer: CustomerRecord): void {
    onChange({ customerId: customer.id, name: customer.name, phone: customer.phone || phone })
    search.type('')
    setOpen(false)
  }

  function onKeyDown(event: KeyboardEvent): void {
    // While an input method composes a word, arrows and Enter belong to it. Without a list the
    // keys keep their usual effect in the field.
    if (!isListed || event.nativeEvent.isComposing) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    // Stops at both ends without wrapping: of 3 hits, down from 2 stays at 2, and up from 0 gives
    // -1, which is no choice again.
    if (step) setMarked(Math.max(-1, Math.min(marked + step, hits.length - 1)))
    const hit = hits[marked]
    if (event.key === 'Enter' && hit) pick(hit)
    // Enter without a choice goes on to the form.
    if (step || (event.key === 'Enter' && hit)) event.preventDefault()
  }

  return (
    <div className="grid gap-4 sm:grid-cols-2">
      <FieldFrame id={id} label={label} hint={fixed} error={error}>
        <span ref={boxRef} className="relative block">
          <input
            {...fieldWiring(id, { label, hint: fixed, error })}
            role="combobox"
            aria-autocomplete="list"
            aria-expanded={isListed}
            aria-controls={isListed ? `${id}-list` : undefined}
            aria-activedescendant={isListed && hits[marked] ? `${id}-o${marked}` : undefined}
            autoComplete="off"
            // biome-ignore lint/a11y/noAutofocus: the form that it begins has just been opened
            autoFocus={autoFocus}
            disabled={fixed !== undefined}
            value={name}
            onChange={(event) => type(event.target.value)}
            onFocus={() => setOpen(true)}
            onBlur={() => setOpen(false)}
            onKeyDown={onKeyDown}
            className={classNames('field', customerId && 'bg-accent-light pe-10 font-bold')}
          />
          {customerId && !fixed && (
            <IconButton
              icon="close"
              title="فكّ ربط العميل"
              className="absolute! end-1 top-1/2 -translate-y-1/2"
              onClick={() => onChange({ customerId: null })}
            />
          )}
        </span>
        <PopoverMenu
          id={`${id}-list`}
          role="listbox"
          aria-label={label}
          anchorRef={boxRef}
          open={isListed}
          onClose={() => setOpen(false)}
          align="stretch"
          maxHeight={280}
        >
          {hits.map((customer, index) => (
            // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the field, which names the marked hit
            // biome-ignore lint/a11y/useKeyWithClickEvents: the field takes the keys
            <div
              key={customer.id}
              id={`${id}-o${index}`}
              role="option"
              aria-selected={index === marked}
              onClick={() => pick(customer)}
              className={classNames(
                'flex min-h-10 cursor-pointer items-center gap-2.5 px-3.5 py-1.5 text-sm hover:bg-surface-variant',
                index === marked && 'bg-accent-light',
              )}
            >
              <Icon name="person" size={16} className="text-secondary" />
              <Name className="min-w-0 flex-1">{customer.name}</Name>
              {customer.phone && <span className="num text-secondary text-xs">{customer.phone}</span>}
            </div>
          ))}
        </PopoverMenu>
      </FieldFrame>
      <TextField
        ltr
        type="tel"
        label="هاتف العميل"
        disabled={fixed !== undefined}
        value={phone}
        onChange={(event) => onChange({ phone: event.target.value })}
      />
    </div>
  )
}
