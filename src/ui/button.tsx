import type { ComponentProps, ReactElement } from 'react'
import type { IconName } from '#src/core/icon-names.ts'
import { classNames } from './class-names.ts'
import { Icon } from './icon.tsx'

export type ButtonVariant = 'outline' | 'primary' | 'danger' | 'ghost'

export interface ButtonProps extends ComponentProps<'button'> {
  variant?: ButtonVariant
  /** `md` is 40 px high, `sm` 36 px. */
  size?: 'md' | 'sm'
  /** Disables the button and turns a spinner in place of its icon. */
  loading?: boolean
  /** The key that does the same, as "F2"; hidden on phones. */
  kbd?: string
  /** An icon name or an element. */
  icon?: IconName | ReactElement
}

const variantClass: Record<ButtonVariant, string> = {
  outline: 'btn-outline',
  primary: 'btn-primary',
  danger: 'btn-danger',
  ghost: 'btn-ghost',
}

/** Never submits a form unless its `type` is "submit". */
export function Button({
  variant = 'outline',
  size = 'md',
  loading = false,
  kbd,
  icon,
  className,
  children,
  disabled = false,
  ...rest
}: ButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      disabled={disabled || loading}
      aria-busy={loading || undefined}
      className={classNames('btn touch-target', variantClass[variant], size === 'sm' && 'btn-sm', className)}
    >
      {loading ? (
        <Spinner />
      ) : typeof icon === 'string' ? (
        <Icon name={icon} size={size === 'sm' ? 16 : 18} />
      ) : (
        icon
      )}
      {kbd && <kbd className="kbd max-sm:hidden">{kbd}</kbd>}
      {children && <span className="btn-label">{children}</span>}
    </button>
  )
}

/** A 16 px ring in the text colour. */
export function Spinner({ className }: { className?: string }) {
  return (
    <span
      role="img"
      aria-label="جارٍ التحميل"
      className={classNames(
        'spinner inline-block size-4 shrink-0 animate-spin rounded-full border-2 border-current border-t-transparent align-middle',
        className,
      )}
    />
  )
}

export type IconButtonTone = 'muted' | 'primary' | 'danger' | 'success'

export interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  icon: IconName
  /** Tooltip and accessible name. */
  title: string
  tone?: IconButtonTone
}

const iconButtonTone: Record<IconButtonTone, string> = {
  muted: 'text-secondary hover:bg-surface-variant hover:text-primary',
  primary: 'text-primary hover:bg-accent-light',
  danger: 'text-danger hover:bg-danger-light',
  success: 'text-primary hover:bg-success-light',
}

/** Sits on clickable rows and cards too: its click does not reach them. */
export function IconButton({
  icon,
  title,
  tone = 'muted',
  onClick,
  disabled,
  className,
  ...rest
}: IconButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      title={title}
      aria-label={title}
      disabled={disabled}
      onClick={(event) => {
        event.stopPropagation()
        onClick?.(event)
      }}
      className={classNames(
        'touch-target inline-flex size-8 shrink-0 items-center justify-center rounded-md transition-colors disabled:pointer-events-none disabled:opacity-40',
        iconButtonTone[tone],
        className,
      )}
    >
      <Icon name={icon} size={16} />
    </button>
  )
}
