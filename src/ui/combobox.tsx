import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react'
import type { IconName } from '#src/core/icon-names.ts'
import { classNames } from './class-names.ts'
import { useLatestSearch } from './latest-search.ts'
import { Name } from './name.tsx'
import { PopoverMenu } from './popover-menu.tsx'
import { useScansOfDialog } from './scan-guard.ts'
import { SearchBox } from './search-input.tsx'
import { toast } from './toast.tsx'

export interface ComboboxProps<T> {
  /** A list at once, or a promise; the promise is asked for after a short rest in typing. */
  search: (text: string) => readonly T[] | Promise<readonly T[]>
  onPick: (item: T) => void
  itemKey: (item: T) => string
  /** One line for the closed field and for the list. */
  itemText: (item: T) => string
  /** Draws a hit, where one line of text is not enough. */
  children?: (item: T) => ReactNode
  /** The choice that the field shows. Left out, the field empties itself after each pick, ready for the next one. */
  value?: T | null
  /** Offers to take the choice back. */
  onClear?: () => void
  /** Looks for the one thing whose code this is, before the hits are considered. For scanners. */
  byCode?: (text: string) => Promise<T | null | undefined>
  /** With `byCode`: Enter found nothing at all. */
  onNothing?: (text: string) => void
  /** Lists everything while nothing is typed. */
  listAll?: boolean
  /** Shown for a text without hits; null shows no list then. */
  emptyText?: string | null
  label?: string
  /** Names the field where no label is to be seen, as in a table. */
  'aria-label'?: string
  hint?: string
  error?: string
  placeholder?: string
  icon?: IconName
  disabled?: boolean
  /** With `byCode`: whatever is scanned in the dialog round the field is looked for here. */
  takesDialogScans?: boolean
  autoFocus?: boolean
  maxHeight?: number
  className?: string
  'data-testid'?: string
}

/**
 * A text field that finds things: products, accounts, customers. Arrows move, Enter picks, and Escape closes
 * the list before it closes a dialog. Enter only ever picks a hit of the text that stands in the field.
 */
export function Combobox<T>({
  search: find,
  onPick,
  itemKey,
  itemText,
  children,
  value,
  onClear,
  byCode,
  onNothing,
  listAll = false,
  emptyText = 'لا نتائج',
  label,
  hint,
  error,
  placeholder,
  icon,
  disabled = false,
  takesDialogScans = false,
  maxHeight = 280,
  className,
  ...rest
}: ComboboxProps<T>) {
  const name = label || rest['aria-label'] || placeholder
  const id = useId()
  const inputRef = useRef<HTMLInputElement>(null)
  const boxRef = useRef<HTMLSpanElement>(null)
  const search = useLatestSearch<T>({ search: find, listAll, onError: toast.error })
  const { text, hits, current } = search
  const [open, setOpen] = useState(false)
  // With codes nothing is marked beforehand: Enter must not take the first hit for a code that was not found.
  const firstMark = byCode ? -1 : 0
  const [marked, setMarked] = useState(firstMark)
  const edits = useRef(0)
  const lookedUp = useRef(-1)

  const listShown =
    open &&
    !disabled &&
    (hits.length > 0 || (current && emptyText !== null && (text.trim() !== '' || listAll)))

  useEffect(() => {
    if (listShown) document.getElementById(`${id}-o${marked}`)?.scrollIntoView({ block: 'nearest' })
  }, [id, listShown, marked])

  const chosen = value ? itemKey(value) : undefined
  // A text that was merely typed looks like a choice and is none.
  const unchosen = value === null && text.trim() !== ''
  const shownError = error ?? (unchosen && !open ? 'اختر من القائمة' : undefined)
  useEffect(() => {
    // The closed field holds the name of the choice: the next key starts a new search, and not a longer name.
    const input = inputRef.current
    if (!open && chosen !== undefined && input === document.activeElement) input?.select()
  }, [open, chosen])

  function type(next: string): void {
    edits.current += 1
    search.type(next)
    // Enter must not replace a choice by the first of all when nothing was typed: it goes on to the next field.
    setMarked(next.trim() ? firstMark : -1)
    setOpen(true)
  }

  function openList(): void {
    if (open || disabled) return
    if (unchosen) type(text)
    else if (value !== undefined || listAll) type('')
    setOpen(true)
  }

  function pick(item: T): void {
    type('')
    setOpen(false)
    onPick(item)
    inputRef.current?.focus()
  }

  async function onEnter(typed = text.trim(), mark = current ? marked : firstMark): Promise<void> {
    const edit = edits.current
    if (byCode && mark < 0) {
      if (lookedUp.current === edit) return
      lookedUp.current = edit
      // A scanner may send the next code before this one is found: it then writes over it.
      inputRef.current?.select()
      try {
        const known = await byCode(typed)
        if (known) return edit === edits.current ? pick(known) : onPick(known)
      } catch (failure) {
        return toast.error(failure)
      } finally {
        lookedUp.current = -1
      }
    }
    const found = await search.settle()
    if (!found || edit !== edits.current) return
    const hit = found[mark] ?? (byCode && found.length === 1 ? found[0] : undefined)
    if (hit !== undefined) pick(hit)
    else if (found.length === 0) onNothing?.(typed)
  }

  useScansOfDialog(
    inputRef,
    takesDialogScans
      ? (code) => {
          inputRef.current?.focus()
          type(code)
          void onEnter(code, firstMark)
        }
      : null,
  )

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault()
      if (!open) openList()
      else if (event.key === 'ArrowDown') setMarked(Math.min(marked + 1, hits.length - 1))
      else setMarked(Math.max(marked - 1, 0))
    }
    if (event.key !== 'Enter') return
    const wanted = text.trim() !== '' || marked >= 0
    const something = byCode ? text.trim() !== '' : open && wanted && !(current && hits.length === 0)
    // A scanner ends every code with Enter, which must not submit the form round the field.
    if (something || byCode) event.preventDefault()
    if (something) void onEnter()
  }

  const shown = open || !value ? text : itemText(value)
  return (
    <div className={classNames('flex min-w-0 flex-col gap-1', className)}>
      {label && (
        <label htmlFor={id} className="flex items-baseline justify-between gap-3">
          <span className="field-label">{label}</span>
          {hint && <span className="text-2xs text-hint">{hint}</span>}
        </label>
      )}
      <span ref={boxRef}>
        <SearchBox
          {...rest}
          data-takes-scans={takesDialogScans || undefined}
          ref={inputRef}
          id={id}
          icon={icon}
          role="combobox"
          aria-label={name}
          aria-autocomplete="list"
          aria-expanded={listShown}
          aria-controls={listShown ? `${id}-list` : undefined}
          aria-activedescendant={listShown && hits[marked] ? `${id}-o${marked}` : undefined}
          aria-invalid={shownError ? true : undefined}
          aria-describedby={shownError ? `${id}-err` : undefined}
          data-unchosen={unchosen || undefined}
          placeholder={value && open ? itemText(value) : placeholder}
          translate={value && open ? 'no' : undefined}
          disabled={disabled}
          value={shown}
          onChange={(event) => type(event.target.value)}
          onFocus={openList}
          onClick={openList}
          onBlur={() => setOpen(false)}
          onKeyDown={onKeyDown}
          clearLabel="مسح"
          onClear={
            !disabled && (unchosen || (onClear && value))
              ? () => {
                  type('')
                  setOpen(false)
                  if (value) onClear?.()
                }
              : undefined
          }
        />
      </span>
      {shownError && (
        <span id={`${id}-err`} role="alert" className="font-semibold text-danger text-xs">
          {shownError}
        </span>
      )}
      <PopoverMenu
        id={`${id}-list`}
        role="listbox"
        aria-label={name}
        anchorRef={boxRef}
        open={listShown}
        onClose={() => setOpen(false)}
        align="stretch"
        maxHeight={maxHeight}
      >
        {hits.map((item, index) => (
          // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the field, which names the marked hit
          // biome-ignore lint/a11y/useKeyWithClickEvents: the field takes the keys
          <div
            key={itemKey(item)}
            id={`${id}-o${index}`}
            role="option"
            aria-selected={chosen === undefined ? index === marked : itemKey(item) === chosen}
            // A resting pointer under a list that opens marks nothing, and never where codes are scanned.
            onMouseMove={({ movementX, movementY }) => {
              if (!byCode && index !== marked && (movementX || movementY)) setMarked(index)
            }}
            onClick={() => pick(item)}
            className={classNames(
              'flex min-h-10 cursor-pointer items-center gap-3 px-3.5 py-1.5 text-sm',
              index === marked && 'bg-accent-light',
              byCode && 'hover:bg-surface-variant',
              itemKey(item) === chosen && 'font-bold',
              !current && 'opacity-60',
            )}
          >
            {children ? children(item) : <Name>{itemText(item)}</Name>}
          </div>
        ))}
        {hits.length === 0 && <p className="px-3.5 py-3 text-center text-hint text-sm">{emptyText}</p>}
      </PopoverMenu>
    </div>
  )
}
