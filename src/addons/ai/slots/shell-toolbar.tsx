/*
 * Puts a link to the assistant into the shell's toolbar, for people who may open /ai and nobody
 * else. A compact toolbar shows the icon alone, so aria-label carries the name there.
 */
import { Link } from 'react-router'
import { useCanAccess } from '#src/access/use-access.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { quietToolClass, toolbarItemClass } from '#src/ui/toolbar-button.tsx'

export default function AiToolbarButton({ ctx }: SlotProps<'shell.toolbar'>) {
  if (!useCanAccess('/ai').allowed) return null
  return (
    <Link
      to="/ai"
      title="المساعد الذكي"
      aria-label="المساعد الذكي"
      className={classNames(toolbarItemClass, quietToolClass)}
    >
      <Icon name="auto_awesome" size={20} />
      {!ctx.compact && <span>المساعد الذكي</span>}
    </Link>
  )
}
