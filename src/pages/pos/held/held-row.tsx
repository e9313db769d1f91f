import { useMoney } from '#src/core/app-store.ts'
import { formatTime } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { IconButton } from '#src/ui/button.tsx'
import { Name } from '#src/ui/name.tsx'

interface HeldRowProps {
  label: string
  /** The label names a number and people; otherwise the system has written it. */
  isJoined?: boolean
  lines: number
  /** Before tax. */
  sum: number
  heldAt: Date
  position: number
  busy: boolean
  onRecall: () => void
  onRemove: () => void
}

export function HeldRow({
  label,
  isJoined = false,
  lines,
  sum,
  heldAt,
  position,
  busy,
  onRecall,
  onRemove,
}: HeldRowProps) {
  const money = useMoney()
  const { beforeTax } = useTaxWords()
  return (
    <li className="flex items-center gap-3 py-2">
      <span className="num flex size-8 shrink-0 items-center justify-center rounded-full bg-accent-light font-bold text-primary-ink text-sm">
        {position}
      </span>
      <div className="min-w-0 flex-1">
        <Name written={!isJoined} joined={isJoined} className="block font-bold">
          {label}
        </Name>
        <p className="text-secondary text-xs">
          <span className="num">{lines}</span>
          {withEnglish(' عنصر — ', lines === 1 ? ' item — ' : ' items — ')}
          <span className="num">{money.format(sum)}</span>
          {beforeTax && <> {beforeTax}</>}
          {' — '}
          <span className="num">{formatTime(heldAt)}</span>
        </p>
      </div>
      <IconButton
        icon="play"
        title="استرجاع"
        tone="primary"
        disabled={busy}
        onClick={onRecall}
        className="size-11 bg-accent-light"
      />
      <IconButton
        icon="close"
        title="حذف"
        tone="danger"
        disabled={busy}
        onClick={onRemove}
        className="size-11"
      />
    </li>
  )
}
