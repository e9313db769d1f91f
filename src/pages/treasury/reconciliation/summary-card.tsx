/*
 * Sets the book balance beside the statement balance, shows what still separates them, and holds
 * the button that closes the reconciliation. The figures arrive finished in `summary`; this code
 * formats them and decides from the rounded difference whether closing is allowed. Closing asks
 * for confirmation, calls the service and refreshes the bank queries.
 */
import { useMoney } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { Button } from '#src/ui/button.tsx'
import { Card } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { useAction } from '#src/ui/use-action.ts'
import {
  type BankStatement,
  bankReconciliationService,
  type ReconciliationSummary,
} from './bank-statements.ts'
import { bankQueries } from './use-bank-statements.ts'

interface SummaryCardProps {
  statement: BankStatement
  summary: ReconciliationSummary
  /**
   * False removes the close button altogether; an unbalanced statement keeps it, but disabled.
   */
  isEditable: boolean
  /** Pairs are being changed. */
  isBusy: boolean
}

/** How far statement and books are apart, and the way to close once they are not. */
export function SummaryCard({ statement, summary, isEditable, isBusy }: SummaryCardProps) {
  const api = useApi()
  const money = useMoney()
  const { matchedCount, unmatchedCount } = summary
  // Rounded before the comparison because sums of decimals can leave a tiny remainder: 0.1 + 0.2 -
  // 0.3 gives about 5.5e-17 in floating point, which is not 0 but is no difference in money. The
  // colour of the difference and the button both follow this value.
  const isBalanced = money.round(summary.difference) === 0
  const close = useAction({
    // The statement comes from the props, so the input is unused and stands there just to reach
    // `key`, the second argument.
    call: (_input: undefined, key) => bankReconciliationService.close(api, statement.id, key),
    // Unmatched lines do not prevent closing as long as the difference is zero, so the question
    // warns of them instead. With 3 unmatched lines the text has two sentences; with 0 the first
    // entry is `false`, the filter drops it and the second sentence stands alone.
    confirm: () => ({
      title: 'إقفال التسوية',
      body: [
        unmatchedCount > 0 && `بقي ${unmatchedCount} سطراً بلا مطابقة، ولن تُطابَق بعد الإقفال.`,
        'سيُقفل الكشف ويُسجَّل اعتماد التسوية في سجل التدقيق. متابعة؟',
      ]
        .filter(Boolean)
        .join(' '),
      confirmLabel: 'إقفال التسوية',
    }),
    success: 'أُقفلت التسوية',
    failure: 'تعذّر إقفال التسوية',
    refresh: bankQueries,
  })
  // Shown in this order. The label also serves as the React key, so no two entries may share one.
  // The difference is kept out of the list because its colour depends on the balance.
  const figures: readonly [label: string, value: number][] = [
    ['رصيد الدفاتر', summary.bookBalance],
    ['بنود دفترية غير مسوّاة', summary.outstandingLedger],
    ['بنود كشف غير مطابقة', summary.unmatchedStatement],
    ['الرصيد المعدَّل', summary.adjustedBook],
    ['رصيد الكشف', summary.statementClosing],
  ]
  return (
    <Card className="flex flex-wrap items-center gap-x-4 gap-y-2 px-4 py-2 xl:gap-x-8">
      <dl className="grid min-w-0 grow grid-cols-2 gap-x-3.5 gap-y-1 sm:flex sm:flex-wrap sm:justify-between">
        {figures.map(([label, value]) => (
          <div key={label} className="min-w-0">
            <dt className="truncate text-2xs text-secondary">{label}</dt>
            <dd className="font-semibold text-sm">
              <span className="num">{money.format(value)}</span>
            </dd>
          </div>
        ))}
        <div className="min-w-0">
          <dt className="text-2xs text-secondary">الفرق</dt>
          <dd className={classNames('font-extrabold text-sm', isBalanced ? 'text-primary' : 'text-danger')}>
            <span className="num">{money.format(summary.difference)}</span>
          </dd>
        </div>
      </dl>
      <div className="flex items-center gap-3 max-sm:w-full max-sm:justify-between">
        <span className="text-secondary text-xs *:inline-block *:whitespace-nowrap sm:max-w-24 xl:max-w-none">
          <span>{`مطابَق ${matchedCount} ·`}</span> <span>{`غير مطابَق ${unmatchedCount}`}</span>
        </span>
        {isEditable && (
          <Button
            size="sm"
            icon="lock"
            variant={isBalanced ? 'primary' : 'outline'}
            disabled={!isBalanced || isBusy}
            loading={close.busy}
            onClick={() => void close.run(undefined)}
          >
            إقفال التسوية
          </Button>
        )}
      </div>
    </Card>
  )
}
