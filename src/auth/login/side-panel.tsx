/*
 * Draws the decorative half of the login screen: slogans, two names and a receipt made of plain
 * coloured bars. It keeps no state, and the receipt's measures are constants worked out once when
 * the module loads. The whole panel is hidden from screen readers and from narrow windows, so
 * nothing that is needed for signing in may stand here.
 */
import { Icon } from '#src/ui/icon.tsx'
import { Lattice } from '#src/ui/lattice.tsx'

/**
 * Each text is also the React key of its entry, so no two may be equal.
 */
const strengths = ['فوترة فورية وباركود', 'مصروفات وسندات بلا إنترنت', 'تقارير مالية لحظية']

interface SidePanelProps {
  /**
   * When empty, the separating dot goes too and brandName stands alone.
   */
  storeName: string
  brandName: string
}

/** The picture beside the form on large screens: a receipt that has just left the till. */
export function SidePanel({ storeName, brandName }: SidePanelProps) {
  return (
    <aside aria-hidden className="relative isolate hidden bg-sidebar-bg text-white lg:block">
      <Lattice />
      <div className="sticky top-0 flex h-dvh flex-col justify-between gap-6 overflow-hidden p-10 xl:p-14">
        <p className="inline-flex items-center gap-2 self-start rounded-full bg-white/10 px-3.5 py-1.5 font-semibold text-sm">
          <Icon name="check_circle" size={16} className="text-accent-light" />
          <span>يعمل بكفاءة متصلاً وبلا إنترنت مع مزامنة تلقائية</span>
        </p>
        <Receipt />
        <div className="flex flex-col gap-4">
          <p className="font-semibold text-sm text-white/75">
            {storeName && (
              <>
                <bdi>{storeName}</bdi>
                <span> · </span>
              </>
            )}
            <bdi>{brandName}</bdi>
          </p>
          <h2 className="max-w-md text-balance font-extrabold text-4xl leading-[1.35]">
            كاشير سريع ومحاسبة دقيقة لكل وردية.
          </h2>
          <ul className="flex flex-wrap gap-2">
            {strengths.map((strength) => (
              <li
                key={strength}
                className="rounded-lg border border-white/20 px-3 py-1.5 text-sm text-white/90"
              >
                {strength}
              </li>
            ))}
          </ul>
        </div>
      </div>
    </aside>
  )
}

/**
 * Widths in pixels of the two bars in each row. The first also serves as React key, so it must
 * differ from row to row.
 */
const lines: [name: number, amount: number][] = [
  [84, 30],
  [108, 26],
  [66, 34],
  [96, 24],
]
/**
 * Widths in pixels of the barcode's bars: together 43, and with 23 gaps of 3 the drawing is 112
 * wide.
 */
const bars = [3, 1, 2, 1, 1, 3, 2, 1, 3, 1, 1, 2, 3, 1, 2, 2, 1, 3, 1, 2, 1, 1, 3, 2]

/**
 * Continues the polygon from its top right corner along the lower edge, from right to left in
 * steps of 5%. Even points lie 8px above the bottom and odd ones on it: point 0 is '100% calc(100%
 * - 8px)', point 1 is '95% calc(100%)'. It takes 21 points to get from 100% to 0%, and join() puts
 * the commas between them that polygon() requires.
 */
const paperEdge = Array.from({ length: 21 }, (_, tooth) => {
  const height = tooth % 2 ? '100%' : '100% - 8px'
  return `${100 - tooth * 5}% calc(${height})`
}).join()

/** Slides out of its slot once. Too low a window has no room for it. */
function Receipt() {
  return (
    <div className="mx-auto w-70 [@media(max-height:640px)]:hidden">
      <div className="h-2.5 rounded-full bg-black/40" />
      <div className="-mt-1 overflow-hidden px-5 pb-8">
        <div className="transition-transform duration-1000 ease-out [filter:drop-shadow(0_12px_16px_rgb(0_0_0/0.3))] starting:-translate-y-full">
          <div
            className="flex flex-col gap-3.5 bg-white px-6 pt-7 pb-9"
            style={{ clipPath: `polygon(0 0, 100% 0, ${paperEdge})` }}
          >
            <span className="mx-auto h-2.5 w-20 rounded-full bg-primary" />
            <span className="border-border border-t border-dashed" />
            {lines.map(([name, amount]) => (
              <span key={name} className="flex justify-between">
                <span className="h-2 rounded-full bg-border" style={{ width: name }} />
                <span className="h-2 rounded-full bg-border-strong/60" style={{ width: amount }} />
              </span>
            ))}
            <span className="border-border border-t border-dashed" />
            <span className="flex items-center justify-between">
              <span className="h-2.5 w-12 rounded-full bg-primary" />
              <span className="h-4 w-16 rounded-full bg-accent" />
            </span>
            <span className="mt-1 flex h-9 justify-center gap-[3px]">
              {bars.map((width, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a drawing that never changes
                <span key={index} className="bg-primary" style={{ width }} />
              ))}
            </span>
          </div>
        </div>
      </div>
    </div>
  )
}
