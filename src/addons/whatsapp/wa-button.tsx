/*
 * Renders a link, styled as a button, to a WhatsApp chat with the message already in it. The
 * address is worked out on each render, and a missing or unusable phone still gives a link, one
 * without a recipient.
 */
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { waLink } from './messages.ts'

interface WaButtonProps {
  phone: string | null | undefined
  message: string
  countryCode: string
  size?: 'sm' | 'md'
  children: string
}

/** Opens WhatsApp with the message; people send it there themselves. */
export const WaButton = ({ phone, message, countryCode, size = 'sm', children }: WaButtonProps) => (
  <a
    href={waLink(phone, message, countryCode)}
    target="_blank"
    rel="noopener noreferrer"
    className={classNames('btn btn-outline touch-target', size === 'sm' && 'btn-sm')}
  >
    <Icon name="chat" size={size === 'sm' ? 16 : 18} />
    <span className="btn-label">{children}</span>
  </a>
)
