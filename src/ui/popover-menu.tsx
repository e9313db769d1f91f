import {
  type AriaRole,
  type ComponentProps,
  type CSSProperties,
  Fragment,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import type { IconName } from '#src/core/icon-names.ts'
import { classNames } from './class-names.ts'
import { Icon } from './icon.tsx'
import { type PopoverAlign, placePopover } from './place-popover.ts'

export interface PopoverMenuProps {
  /** The control that the popover belongs to. */
  anchorRef: RefObject<HTMLElement | null>
  open: boolean
  onClose: () => void
  children?: ReactNode
  align?: PopoverAlign
  maxHeight?: number
  minWidth?: number
  /** A `listbox` leaves the focus in the text field that it belongs to; every other kind takes it. */
  role?: AriaRole
  className?: string
  /** Room between the control and the popover. */
  gap?: number
  id?: string
  'aria-label'?: string
}

/** Floats beside a control, inside the window. Its content is mounted only while it is open. */
export function PopoverMenu({ open, ...rest }: PopoverMenuProps) {
  return open ? <OpenPopover {...rest} /> : null
}

/** Open popovers, oldest first: one may open another, and Escape closes the newest. */
const openPanels: HTMLElement[] = []

function OpenPopover({
  anchorRef,
  onClose,
  children,
  align = 'end',
  maxHeight = 640,
  minWidth,
  role = 'menu',
  className,
  gap = 4,
  ...rest
}: Omit<PopoverMenuProps, 'open'>) {
  const panelRef = useRef<HTMLDivElement>(null)
  const [place, setPlace] = useState<CSSProperties>({ visibility: 'hidden', top: 0, left: 0 })
  const takesFocus = role !== 'listbox'
  const direction = document.documentElement.dir === 'ltr' ? 'ltr' : 'rtl'

  const putInPlace = useEffectEvent(() => {
    const anchor = anchorRef.current?.getBoundingClientRect()
    const panel = panelRef.current
    if (!anchor || !panel) return
    const next = placePopover({
      anchor,
      viewport: { width: document.documentElement.clientWidth, height: window.innerHeight },
      content: { width: panel.offsetWidth, height: panel.scrollHeight + 2 },
      align,
      direction,
      maxHeight,
      minWidth,
      gap,
    })
    setPlace((now) => (JSON.stringify(now) === JSON.stringify(next) ? now : next))
  })

  useLayoutEffect(() => putInPlace())

  useEffect(() => {
    const panel = panelRef.current
    if (!panel) return
    openPanels.push(panel)
    const follow = () => putInPlace()
    const sizes = new ResizeObserver(follow)
    sizes.observe(panel)
    window.addEventListener('resize', follow)
    window.addEventListener('scroll', follow, true)
    return () => {
      openPanels.splice(openPanels.indexOf(panel), 1)
      sizes.disconnect()
      window.removeEventListener('resize', follow)
      window.removeEventListener('scroll', follow, true)
    }
  }, [])

  const onPress = useEffectEvent((event: MouseEvent) => {
    const panel = panelRef.current
    const target = event.target as Node
    if (!panel || anchorRef.current?.contains(target)) return
    const inside = openPanels.slice(openPanels.indexOf(panel)).some((open) => open.contains(target))
    if (inside) return
    // From menu to menu is one press.
    const isOpener = (target as Element).closest('[aria-haspopup]') !== null
    if (takesFocus && !isOpener) swallowPress(event)
    onClose()
  })

  const onKey = useEffectEvent((event: globalThis.KeyboardEvent) => {
    if (openPanels.at(-1) !== panelRef.current) return
    if (event.key === 'Escape') {
      event.preventDefault()
      event.stopImmediatePropagation()
      onClose()
    }
    if (event.key === 'Tab' && role === 'menu') {
      // The menu stands at the end of the page: Tab goes on from the control that opened it.
      focusAnchor(anchorRef.current)
      onClose()
    } else if (event.key === 'Tab' && takesFocus) {
      // Kept from a dialog below, which would pull the focus back to itself.
      event.stopImmediatePropagation()
      stayInside(panelRef.current, event)
    }
  })

  useEffect(() => {
    const press = (event: MouseEvent) => onPress(event)
    const key = (event: globalThis.KeyboardEvent) => onKey(event)
    // Caught on the way down, before dialogs and fields see them.
    window.addEventListener('mousedown', press, true)
    window.addEventListener('keydown', key, true)
    return () => {
      window.removeEventListener('mousedown', press, true)
      window.removeEventListener('keydown', key, true)
    }
  }, [])

  const placed = place.visibility !== 'hidden'
  useLayoutEffect(() => {
    const panel = panelRef.current
    if (!takesFocus || !placed || !panel) return
    const anchor = anchorRef.current
    const chosen = panel.querySelector<HTMLElement>('[aria-checked="true"], [aria-current="page"]')
    ;(chosen ?? panel.querySelector<HTMLElement>(stops) ?? panel).focus({ preventScroll: true })
    return () => {
      if (panel.contains(document.activeElement)) focusAnchor(anchor)
    }
  }, [takesFocus, placed, anchorRef])

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: it carries the role that it is given
    <div
      {...rest}
      ref={panelRef}
      role={role}
      dir={direction}
      tabIndex={takesFocus ? -1 : undefined}
      style={place}
      onKeyDown={role === 'menu' ? moveInMenu : undefined}
      // For React the popover lies inside the row or card of its control, which must not see its clicks.
      onClick={(event) => event.stopPropagation()}
      // Pressing a hit, or the scroll bar beside it, must not take the focus out of the text field.
      onMouseDown={role === 'listbox' ? (event) => event.preventDefault() : undefined}
      className={classNames(
        'popover fixed z-90 overflow-y-auto outline-none',
        (role === 'menu' || role === 'listbox') && 'py-1',
        className,
      )}
    >
      {children}
    </div>,
    document.body,
  )
}

/** The press that closes a menu must not also do what lies under it, as adding a product at the till. */
function swallowPress(press: MouseEvent): void {
  const swallow = (event: Event) => {
    event.preventDefault()
    event.stopPropagation()
  }
  swallow(press)
  const listening = new AbortController()
  const caught = { capture: true, once: true, signal: listening.signal }
  window.addEventListener('click', swallow, caught)
  // A press that ends elsewhere makes no click: the next one counts again.
  window.addEventListener('pointerdown', () => listening.abort(), caught)
}

const stops = 'button:not(:disabled), a[href], input:not(:disabled), select:not(:disabled), textarea'

function focusAnchor(anchor: HTMLElement | null): void {
  const control = anchor?.matches(stops) ? anchor : anchor?.querySelector<HTMLElement>(stops)
  control?.focus({ preventScroll: true })
}

function stayInside(panel: HTMLElement | null, event: globalThis.KeyboardEvent): void {
  const controls = [...(panel?.querySelectorAll<HTMLElement>(stops) ?? [])].filter((one) => one.tabIndex >= 0)
  const [from, to] = event.shiftKey ? [controls[0], controls.at(-1)] : [controls.at(-1), controls[0]]
  if (!to || document.activeElement !== from) return
  event.preventDefault()
  to.focus()
}

function moveInMenu(event: KeyboardEvent<HTMLDivElement>): void {
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>(stops)]
  const at = items.indexOf(document.activeElement as HTMLElement)
  const to = {
    ArrowDown: (at + 1) % items.length,
    ArrowUp: (at <= 0 ? items.length : at) - 1,
    Home: 0,
    End: items.length - 1,
  }[event.key]
  if (to === undefined || (event.target as HTMLElement).matches('input, select, textarea')) return
  event.preventDefault()
  items[to]?.focus()
}

export interface MenuItemProps extends ComponentProps<'button'> {
  danger?: boolean
}

export function MenuItem({ danger = false, className, ...rest }: MenuItemProps) {
  return (
    <button
      type="button"
      role="menuitem"
      {...rest}
      className={classNames(
        'flex h-10 w-full items-center gap-2.5 px-3.5 text-start text-sm outline-offset-[-2px] disabled:opacity-50',
        danger
          ? 'text-danger enabled:hover:bg-danger-light'
          : 'text-ink enabled:hover:bg-surface-variant enabled:hover:text-primary',
        className,
      )}
    />
  )
}

export interface MenuAction {
  key: string
  label: ReactNode
  disabled?: boolean
  danger?: boolean
  /** Draws a rule above the entry. */
  divider?: boolean
}

export interface ActionsMenuProps {
  actions: readonly MenuAction[]
  onSelect: (key: string) => void
  title?: string
  icon?: IconName
}

/** What else can be done with a row or a card. */
export function ActionsMenu({ actions, onSelect, title = 'خيارات', icon = 'more_vert' }: ActionsMenuProps) {
  const [open, setOpen] = useState(false)
  const buttonRef = useRef<HTMLButtonElement>(null)
  const menuId = useId()
  return (
    <>
      <button
        ref={buttonRef}
        type="button"
        title={title}
        aria-label={title}
        aria-haspopup="menu"
        aria-expanded={open}
        aria-controls={open ? menuId : undefined}
        onClick={(event) => {
          event.stopPropagation()
          setOpen(!open)
        }}
        className={classNames(
          'touch-target inline-flex size-10 shrink-0 items-center justify-center rounded-md text-secondary transition-colors hover:bg-surface-variant hover:text-primary md:size-8',
          open && 'bg-surface-variant text-primary',
        )}
      >
        <Icon name={icon} size={18} />
      </button>
      <PopoverMenu
        id={menuId}
        aria-label={title}
        anchorRef={buttonRef}
        open={open}
        onClose={() => setOpen(false)}
        minWidth={190}
      >
        {actions.map((action) => (
          <Fragment key={action.key}>
            {action.divider && <hr className="my-1 border-border" />}
            <MenuItem
              danger={action.danger}
              disabled={action.disabled}
              onClick={() => {
                setOpen(false)
                onSelect(action.key)
              }}
            >
              {action.label}
            </MenuItem>
          </Fragment>
        ))}
      </PopoverMenu>
    </>
  )
}
