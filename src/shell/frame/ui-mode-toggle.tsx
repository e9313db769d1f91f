/*
 * Switches between the simple and the full set of menus and tells the person which is on. The
 * button reads the mode from the navigation context; a press flips uiModeStore, hands the new mode
 * to saveUiMode and shows a message. The message does not wait for the saving.
 */
import { effectiveUiMode, type UiMode } from '#src/access/modes.ts'
import { uiModeStore } from '#src/access/ui-mode.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { useApi } from '#src/core/runtime.tsx'
import { saveUiMode } from '#src/domain/settings/save-ui-mode.ts'
import { hasSimpleMode, hiddenToolsCount } from '#src/extensions/menu-tree.ts'
import { useNavContext } from '#src/extensions/use-nav-context.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { toast } from '#src/ui/toast.tsx'
import { quietToolClass, toolbarItemClass, toolHoverClass } from '#src/ui/toolbar-button.tsx'

/** Changes this device at once, and the whole store when a manager does it. */
export function toggleUiModeAndSave(api: ApiClient): void {
  // The toggle answers the mode it has just set, and that one value is both saved and announced,
  // so the two cannot differ.
  const mode = uiModeStore.getState().toggleUiMode()
  saveUiMode(api, mode)
  showModeToast(mode)
}

export function showModeToast(mode: UiMode): void {
  toast.info(
    mode === 'full'
      ? 'تم تفعيل الوضع الشامل — ظهرت المحاسبة والموارد البشرية وكافة القوائم المتقدمة'
      : 'تم تفعيل الوضع المبسّط — قوائم يومية مركّزة وسريعة',
  )
}

export function UiModeToggle({ compact }: { compact: boolean }) {
  const api = useApi()
  const context = useNavContext()
  const hidden = hiddenToolsCount(context)
  // No button where there is no simple mode, or where simple mode hides nothing. In full mode it
  // stays even with a count of 0, otherwise there would be no way back.
  if (!hasSimpleMode(context.can) || (hidden === 0 && context.mode === 'simple')) return null
  // Icon, title and colour follow the effective mode, which also takes baseKind into account,
  // while the check above goes by the mode as set.
  const mode = effectiveUiMode(context.mode, context.baseKind)
  const isFull = mode === 'full'
  const title = isFull
    ? 'الوضع الشامل مفعّل — انقر للعودة للوضع المبسّط'
    : `الوضع المبسّط مفعّل — انقر لإظهار الوضع الشامل (+${hidden} أداة متقدمة ومحاسبية)`
  return (
    <button
      type="button"
      data-testid="ui-mode-toggle"
      data-ui-mode={mode}
      title={title}
      aria-label={title}
      onClick={() => toggleUiModeAndSave(api)}
      className={classNames(
        toolbarItemClass,
        isFull ? `bg-accent-light text-primary-ink ${toolHoverClass}` : quietToolClass,
      )}
    >
      <Icon name={isFull ? 'apps' : 'bolt'} size={18} />
      {!compact && <span>{isFull ? 'شامل' : 'مبسّط'}</span>}
    </button>
  )
}
