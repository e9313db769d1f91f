/*
 * Shows the depreciation of a fixed asset as a table with a running total. What was written off
 * before the asset was registered comes first as a row of its own, so it counts in the totals of
 * all instalments after it.
 */
import { useMoney } from '#src/core/app-store.ts'
import { type FixedAsset, useAssetSchedule } from '#src/domain/accounting/fixed-assets.ts'
import { Button } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { CompactTable } from '#src/ui/summary.tsx'

/** The instalments so far, and what the asset was worth after each. */
export function DepreciationScheduleDialog({ asset, onClose }: { asset: FixedAsset; onClose: () => void }) {
  const money = useMoney()
  const query = useAssetSchedule(asset.id)
  const { cost, depreciated_before: before } = asset
  // The empty notice needs both conditions: an asset without instalments but with earlier
  // depreciation still gets its one row.
  return (
    <Modal
      open
      title={<RecordTitle what="جدول إهلاك" name={asset.name} />}
      onClose={onClose}
      footer={<Button onClick={onClose}>إغلاق</Button>}
    >
      <QueryBody
        query={query}
        empty={(instalments) =>
          instalments.length === 0 && before === 0 && { title: 'لا توجد أقساط مُرحّلة بعد' }
        }
      >
        {(instalments) => {
          // Starts anew whenever the table is drawn. With a cost of 1200, 200 from before and an
          // instalment of 100, the rows show 200 and 1000, then 300 and 900.
          let written = 0
          return (
            <CompactTable
              dense
              head={['الفترة', 'القسط', 'المجمّع', 'القيمة الدفترية']}
              rows={[...(before > 0 ? [{ period: 'قبل التسجيل', amount: before }] : []), ...instalments].map(
                ({ period, amount }) => {
                  // Added before the cells are built, so that total and book value include this
                  // row. The rows must be mapped in order.
                  written += amount
                  return [period, ...[amount, written, cost - written].map((sum) => money.number(sum))].map(
                    (text, place) => (
                      <span key={String(place)} className="num">
                        {text}
                      </span>
                    ),
                  )
                },
              )}
            />
          )
        }}
      </QueryBody>
    </Modal>
  )
}
