/*
 * Shows the cashier, the date and the currency of the sale, next to buttons for parked sales,
 * refunds and full screen. Height and width act separately: a short screen drops the date and the
 * currency, while a width below `wideStrip` brings the extensions' buttons up here. Presses go out
 * through `actions`; the parked count and the full-screen state are read from their stores and not
 * kept here.
 */
import { type ReactNode, useState } from 'react'
import { useStore } from 'zustand'
import { useAppStore, useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { useClockLag } from '#src/core/use-clock-lag.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import { heldSalesStore } from '#src/domain/sales/held-sales.ts'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { OfflineBadge } from './offline-badge.tsx'
import { ActionsSlot, wideStrip } from './pos-action-strip.tsx'
import type { TillActions } from './use-till-actions.ts'

/** Heads the till on a computer. */
export function InvoiceHeader({ actions, cashierName }: { actions: TillActions; cashierName: string }) {
  const { w, short } = useViewport()
  // The initializer runs once, on mounting, so later renders don't move the date. The lag is added
  // at each render instead, so a correction that becomes known later still changes the date shown.
  const [openedAt] = useState(() => Date.now())
  const lag = useClockLag()
  const { symbol } = useMoney()
  // Selects the length and not the list, so the header renders again for a new count but not for
  // other changes to the parked sales. At zero the recall button is left out.
  const held = useStore(heldSalesStore, (state) => state.held.length)
  const isFullscreen = useAppStore((state) => state.posFullscreen)
  return (
    <header className="card flex min-w-0 items-center gap-3 px-3 py-1 text-xs [grid-area:head]">
      <Badge tone="primary" className="px-3 py-1 text-xs">
        فاتورة بيع
      </Badge>
      {!short && (
        <Fact label="التاريخ" isFigure>
          {formatDate(new Date(openedAt + lag))}
        </Fact>
      )}
      <Fact label={withEnglish('الكاشير', 'Cashier')}>
        <Name>{cashierName}</Name>
      </Fact>
      {!short && (
        <Fact label="العملة" isFigure>
          {symbol}
        </Fact>
      )}
      <OfflineBadge onOpen={() => actions.openDialog('connection')} />
      <span className="ms-auto flex shrink-0 items-center gap-1.5">
        {w < wideStrip && (
          <span className="flex gap-1.5 [&>.btn]:min-h-9">
            <ActionsSlot compact actions={actions} />
          </span>
        )}
        {held > 0 && (
          <Button size="sm" icon="pause" onClick={() => actions.openDialog('recall')}>
            {`معلق (${held})`}
          </Button>
        )}
        <Button size="sm" icon="undo" onClick={() => actions.openDialog('refund')} className="text-danger">
          مرتجع
        </Button>
        <Button
          size="sm"
          icon={isFullscreen ? 'fullscreen_exit' : 'fullscreen'}
          onClick={actions.toggleFullscreen}
        >
          {isFullscreen ? 'خروج (F11)' : 'كاشير كامل'}
        </Button>
      </span>
    </header>
  )
}

type FactProps = { label: string; isFigure?: boolean; children: ReactNode }

/** Where room is short the name gives way: half a date says nothing. */
function Fact({ label, isFigure = false, children }: FactProps) {
  // `min-w-0` lifts the minimum width that a flex item has by default; without it a long name
  // could not become narrower than its content and would push the buttons aside.
  return (
    <span
      className={classNames(
        'flex items-baseline gap-1.5 whitespace-nowrap',
        isFigure ? 'shrink-0' : 'min-w-0',
      )}
    >
      <span className="text-secondary">{label}</span>
      <span className={classNames('font-bold', isFigure ? 'num' : 'flex min-w-0')}>{children}</span>
    </span>
  )
}
