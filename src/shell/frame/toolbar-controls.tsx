/*
 * Three controls for the toolbars: one switches the navigation between top and side, one enters or
 * leaves full screen, and one shows the shift and links to its page. None keeps state of its own.
 * They read the device preferences, the document and the app store, so they follow changes made
 * elsewhere too.
 */
import { useSyncExternalStore } from 'react'
import { Link } from 'react-router'
import { useAppStore } from '#src/core/app-store.ts'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { useNow } from '#src/core/use-now.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { toast } from '#src/ui/toast.tsx'
import {
  quietToolClass,
  ToolbarIconButton,
  toolbarItemClass,
  toolHoverClass,
} from '#src/ui/toolbar-button.tsx'

export function NavLayoutToggle({ compact }: { compact: boolean }) {
  const layout = useDevicePrefs((prefs) => prefs.navLayout)
  const isTop = layout === 'top'
  const toggle = () => {
    // The toggle answers the new layout. The message must use that answer, since `layout` still
    // holds the value from before the press.
    const next = useDevicePrefs.getState().toggleNavLayout()
    toast.info(
      next === 'top'
        ? 'تم التبديل إلى القائمة العلوية بالألسنة'
        : 'تم التبديل إلى القائمة الجانبية (لوحة النهار)',
    )
  }
  return (
    <button
      type="button"
      data-testid="nav-layout-toggle"
      data-nav-layout={layout}
      title={isTop ? 'التبديل إلى القائمة الجانبية (لوحة النهار)' : 'التبديل إلى القائمة العلوية بالألسنة'}
      aria-label={isTop ? 'التبديل إلى القائمة الجانبية' : 'التبديل إلى القائمة العلوية'}
      onClick={toggle}
      className={classNames(toolbarItemClass, quietToolClass)}
    >
      <Icon name="swap_horiz" size={18} />
      {!compact && <span className="max-xl:hidden">{isTop ? 'القائمة الجانبية' : 'القائمة العلوية'}</span>}
    </button>
  )
}

/** The browser's full screen; the till has another that only hides the frame. */
export function FullscreenToggle() {
  // Read from the document and not remembered from the press, so the icon is also right after the
  // person leaves with Esc.
  const isFull = useSyncExternalStore(subscribeToFullscreen, () => document.fullscreenElement !== null)
  const toggle = async () => {
    try {
      // Where requestFullscreen does not exist, the optional call yields undefined and the press
      // does nothing. A rejected promise ends in the catch, and the icon stays as it was because
      // no fullscreenchange came.
      await (isFull ? document.exitFullscreen() : document.documentElement.requestFullscreen?.())
    } catch (failure) {
      console.warn('The browser refused full screen', failure)
    }
  }
  return (
    <ToolbarIconButton
      icon={isFull ? 'fullscreen_exit' : 'fullscreen'}
      title={isFull ? 'الخروج من ملء الشاشة (Esc)' : 'ملء الشاشة (F11)'}
      size={16}
      onClick={() => void toggle()}
    />
  )
}

/**
 * Defined outside the component to stay the same function between renders; a new one each time
 * would make useSyncExternalStore unsubscribe and subscribe again.
 */
function subscribeToFullscreen(onChange: () => void): () => void {
  document.addEventListener('fullscreenchange', onChange)
  return () => document.removeEventListener('fullscreenchange', onChange)
}

const openShiftClass = `bg-success-light text-primary-ink ${toolHoverClass}`

/** Whether the cashier's drawer is open, and since when. */
export function ShiftChip({ compact }: { compact: boolean }) {
  const shift = useAppStore((state) => state.shift)
  const now = useNow(60_000)
  const look = classNames(toolbarItemClass, shift ? openShiftClass : quietToolClass)
  if (!shift) {
    return (
      <Link
        to="/shifts"
        data-testid="shift-chip"
        title="لا وردية مفتوحة — افتح وردية من شاشة الورديات"
        className={look}
      >
        <Icon name="timer_off_outlined" size={16} />
        <span>لا وردية</span>
      </Link>
    )
  }
  // Whole minutes since opening. An opening time ahead of this device's clock is held at 0, and an
  // unreadable one gives NaN, which `|| 0` turns into 0. For 7,530,000 ms the result is 125
  // minutes, shown as 2 hours and 5 minutes.
  const minutes = Math.max(0, Math.floor((now - Date.parse(shift.openedAt)) / 60_000)) || 0
  const open = `${Math.floor(minutes / 60)} س ${minutes % 60} د`
  return (
    <Link to="/shifts" data-testid="shift-chip" title="وردية مفتوحة — فتح شاشة الورديات" className={look}>
      <Icon name="timer_outlined" size={16} />
      <span>{compact ? open : `وردية ${open}`}</span>
    </Link>
  )
}
