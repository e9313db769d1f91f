import { formatQtyCompact } from '#src/core/numbers.ts'
import { classNames } from '#src/ui/class-names.ts'

/** What came in or went out. */
export const SignedQuantity = ({ value, unit }: { value: number; unit?: string | null }) => (
  <>
    <span className={classNames('num font-bold', value >= 0 ? 'text-success' : 'text-danger')}>
      {`${value >= 0 ? '+' : '−'}${formatQtyCompact(Math.abs(value))}`}
    </span>
    {unit && <span className="text-2xs text-secondary"> {unit}</span>}
  </>
)
