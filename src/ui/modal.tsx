import { type ReactNode, useEffect, useEffectEvent, useId, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { classNames } from './class-names.ts'
import { enterDialogStack, isTopDialog } from './dialog-stack.ts'
import { useUnsaved } from './unsaved.ts'

export interface ModalProps {
  open: boolean
  onClose: () => void
  title: ReactNode
  children?: ReactNode
  /** Buttons, placed at the end, the main one last. A submit button names its form with the `form` attribute. */
  footer?: ReactNode
  /** Widths of 384, 512, 672 and 896 px. */
  size?: 'sm' | 'md' | 'lg' | 'xl'
  /** Its content grows and shrinks with what is chosen: its top, and on small screens its buttons, stay where they are. */
  steady?: boolean
  closeOnBackdrop?: boolean
  closeOnEscape?: boolean
  /** Something is being saved: until that has ended, nothing closes the dialog. */
  busy?: boolean
  'data-testid'?: string
}

const sizeClass = { sm: 'max-w-sm', md: 'max-w-lg', lg: 'max-w-2xl', xl: 'max-w-4xl' }

/** Its content is mounted only while it is open. */
export function Modal({ open, ...rest }: ModalProps) {
  return open ? <OpenModal {...rest} /> : null
}

function OpenModal({
  onClose,
  title,
  children,
  footer,
  size = 'md',
  steady = false,
  closeOnBackdrop = true,
  closeOnEscape = true,
  busy = false,
  ...rest
}: Omit<ModalProps, 'open'>) {
  const id = useId()
  const panelRef = useRef<HTMLDivElement>(null)
  useUnsaved({ busy })

  // Read while rendering: an `autoFocus` inside the dialog takes the focus before any effect runs.
  const focusedBefore = useRef<Element | null>(null)
  focusedBefore.current ??= document.activeElement

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const panel = panelRef.current
    if (!panel || event.defaultPrevented || !isTopDialog(id)) return
    if (event.key === 'Tab') keepFocusInside(panel, event)
    if (event.key === 'Escape' && closeOnEscape) {
      event.preventDefault()
      if (!busy) onClose()
    }
  })

  useLayoutEffect(() => enterDialogStack(id), [id])

  useEffect(() => {
    const panel = panelRef.current
    if (!panel) return
    const focusTaken = panel.contains(document.activeElement)
    // A dialog that closed in the same moment has given the focus back to its own opener by now.
    const opener = focusTaken ? focusedBefore.current : document.activeElement
    if (!focusTaken) {
      // The panel itself as a last resort: Enter must not press the opener a second time.
      const first = panel.querySelector<HTMLElement>(firstControl) ?? panel
      first.focus()
    }
    const listener = (event: KeyboardEvent) => onKeyDown(event)
    window.addEventListener('keydown', listener)
    return () => {
      window.removeEventListener('keydown', listener)
      const focused = document.activeElement
      if (opener instanceof HTMLElement && opener.isConnected && (!focused || focused === document.body)) {
        opener.focus()
      }
    }
  }, [])

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the backdrop is a shortcut; Escape and the close button do the same
    <div
      dir={document.documentElement.dir === 'ltr' ? 'ltr' : 'rtl'}
      className="fixed inset-0 z-80 flex animate-fade-in items-center justify-center bg-black/40 p-4"
      onMouseDown={(event) => {
        if (closeOnBackdrop && !busy && event.target === event.currentTarget) onClose()
      }}
    >
      <div
        {...rest}
        ref={panelRef}
        role="dialog"
        aria-modal
        aria-labelledby={id}
        tabIndex={-1}
        className={classNames(
          'flex max-h-[90dvh] w-full animate-rise-in flex-col overflow-hidden rounded-2xl bg-surface shadow-xl outline-none',
          sizeClass[size],
          steady && 'max-[900px]:h-[90dvh] min-[900px]:mt-[calc(5dvh-1rem)] min-[900px]:self-start',
        )}
      >
        <div className="flex items-center gap-3 border-border border-b py-3 ps-5 pe-3">
          <h2 id={id} className="min-w-0 flex-1 font-extrabold text-lg text-primary">
            {title}
          </h2>
          <button
            type="button"
            data-close
            aria-label="إغلاق"
            disabled={busy}
            onClick={onClose}
            className="touch-target inline-flex size-8 items-center justify-center rounded-md text-secondary enabled:hover:bg-surface-variant enabled:hover:text-primary disabled:opacity-40"
          >
            ✕
          </button>
        </div>
        <div className="dialog-body">{children}</div>
        {footer && (
          <div className="dialog-footer flex flex-wrap justify-end gap-2 border-border border-t px-5 py-3">
            {footer}
          </div>
        )}
      </div>
    </div>,
    document.body,
  )
}

const firstControl = ['input:not([type="hidden"])', 'select', 'textarea', 'button:not([data-close])']
  .map((control) => `${control}:not(:disabled)`)
  .join()

const focusable =
  'a[href], button:not(:disabled), input:not(:disabled), select:not(:disabled), textarea:not(:disabled), [tabindex]:not([tabindex="-1"])'

function keepFocusInside(panel: HTMLElement, event: KeyboardEvent): void {
  const stops = [...panel.querySelectorAll<HTMLElement>(focusable)].filter(
    (element) => element.tabIndex !== -1 && element.getBoundingClientRect().width > 0,
  )
  const first = stops[0]
  const last = stops.at(-1)
  if (!first || !last) return
  const outside = !panel.contains(document.activeElement)
  if (outside || document.activeElement === (event.shiftKey ? first : last)) {
    event.preventDefault()
    ;(event.shiftKey ? last : first).focus()
  }
}
