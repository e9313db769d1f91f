/*
 * Shows one fixed asset with its figures and offers the actions on it. AssetDetailDialog keeps a
 * single state for which inner dialog is open, while useAssetActions builds the three server
 * actions: posting one month, catching up on missed months, and deletion. Each of these asks for
 * confirmation and names the asset queries for refresh. Disposal is handled by its own dialog,
 * which closes this one when done.
 */
import { useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  assetBookValue,
  assetStatusLabel,
  currentPeriodKey,
  type FixedAsset,
  fixedAssetQueries,
  fixedAssetsService,
  isAssetDisposed,
  monthlyDepreciation,
} from '#src/domain/accounting/fixed-assets.ts'
import { SourceEntriesDialog } from '#src/domain/accounting/source-entries.tsx'
import { Button } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { DepreciationMonthPicker } from './depreciation-month-picker.tsx'
import { DepreciationScheduleDialog } from './depreciation-schedule-dialog.tsx'
import { DisposeAssetDialog } from './dispose-asset-dialog.tsx'
import { runText } from './run-text.ts'

interface AssetDetailDialogProps {
  asset: FixedAsset
  /**
   * Also called after the asset was deleted or disposed of, since there is then nothing left here
   * to act on.
   */
  onClose: () => void
}

/**
 * One value instead of a flag per dialog, so two inner dialogs cannot be open at the same time;
 * null means none.
 */
type OpenDialog = 'month' | 'schedule' | 'entries' | 'disposal' | null

export function AssetDetailDialog({ asset, onClose }: AssetDetailDialogProps) {
  const money = useMoney()
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)
  const { run, missed, remove } = useAssetActions(asset, onClose)
  // Shared by the three actions, so while one of them runs the buttons of the others are held back
  // as well and the modal itself is marked busy.
  const busy = run.busy || missed.busy || remove.busy
  const isDisposed = isAssetDisposed(asset)
  // Needs both the permission and an asset still in use. Without it the posting, disposal and
  // delete buttons are left out, but the schedule and the journal entries stay available for
  // reading.
  const mayChange = useHasPermission('fixed_assets') && !isDisposed
  // Deletion has one more condition: what has accumulated beyond depreciated_before must be under
  // 0.005, a tolerance for fractions left by floating-point arithmetic. With 500 accumulated and
  // 500 depreciated before, the difference is 0 and the button shows; at 550 it is 50 and the
  // button is gone. Disposal proceeds get a row only for a disposed asset, where a missing amount
  // reads as zero.
  return (
    <Modal
      open
      title={
        <span className="flex min-w-0 gap-2">
          <span className="num shrink-0">{asset.code}</span>—<Name>{asset.name}</Name>
        </span>
      }
      busy={busy}
      onClose={onClose}
      footer={
        <Button disabled={busy} onClick={onClose}>
          إغلاق
        </Button>
      }
    >
      <SummaryRow
        label="الحالة"
        value={<ToneBadge tone={isDisposed ? 'muted' : 'success'}>{assetStatusLabel(asset)}</ToneBadge>}
      />
      <SummaryRow label="تاريخ الشراء" value={formatDate(asset.purchase_date)} />
      <SummaryRow label="العمر الإنتاجي" value={<span dir="auto">{`${asset.life_months} شهر`}</span>} />
      <SummaryRow label="التكلفة" value={money.format(asset.cost)} />
      <SummaryRow label="القيمة التخريدية" value={money.format(asset.salvage_value)} />
      <SummaryRow label="القسط الشهري" value={money.format(monthlyDepreciation(asset))} />
      <SummaryRow label="مجمّع الإهلاك" value={money.format(asset.accumulated_depreciation)} />
      <SummaryRow bold label="صافي القيمة" value={money.format(assetBookValue(asset))} />
      {isDisposed && (
        <SummaryRow label="متحصلات الاستبعاد" value={money.format(asset.disposal_amount ?? 0)} />
      )}
      {asset.notes && (
        <Name className="mt-2 block whitespace-pre-line text-secondary text-sm">{asset.notes}</Name>
      )}
      <div className="mt-4 grid gap-2 sm:grid-cols-2">
        {mayChange && (
          <>
            <Button variant="primary" loading={busy} onClick={() => setDialog('month')}>
              ترحيل إهلاك شهر
            </Button>
            <Button loading={busy} onClick={() => void missed.run(asset.id)}>
              تدارك الأشهر الفائتة
            </Button>
          </>
        )}
        <Button onClick={() => setDialog('schedule')}>جدول الإهلاك</Button>
        <Button onClick={() => setDialog('entries')}>القيود المحاسبية</Button>
        {mayChange && (
          <Button variant="danger" disabled={busy} onClick={() => setDialog('disposal')}>
            استبعاد / بيع الأصل
          </Button>
        )}
        {mayChange && asset.accumulated_depreciation - asset.depreciated_before < 0.005 && (
          <Button variant="danger" loading={busy} onClick={() => void remove.run(asset.id)}>
            حذف
          </Button>
        )}
      </div>
      {dialog === 'month' && (
        <DepreciationMonthPicker
          title={`اختر شهر الإهلاك — ${asset.name}`}
          onClose={close}
          onPick={(period) => {
            // The picker is closed first, so the confirmation that run asks for does not open with
            // the picker still beneath it.
            close()
            void run.run(period)
          }}
        />
      )}
      {dialog === 'schedule' && <DepreciationScheduleDialog asset={asset} onClose={close} />}
      {dialog === 'entries' && (
        <SourceEntriesDialog sourceId={asset.id} title={`قيود الأصل ${asset.code}`} onClose={close} />
      )}
      {dialog === 'disposal' && <DisposeAssetDialog asset={asset} onClose={close} onDone={onClose} />}
    </Modal>
  )
}

/**
 * Keeps the calls, confirmation texts and result messages apart from the layout. It must be called
 * on every render like other hooks, and onDeleted is tied to removal alone, so the dialog stays
 * open after posting depreciation.
 */
function useAssetActions(asset: FixedAsset, onDeleted: () => void) {
  const api = useApi()
  const money = useMoney()
  const { id, code, name } = asset
  const run = useAction({
    // The period comes from the month picker; key is supplied by useAction as the second argument
    // and handed on to the service unchanged.
    call: (period: string, key) => fixedAssetsService.runDepreciation(api, id, period, key),
    // The amount quoted here is worked out from the asset before posting, whereas the success
    // message uses the amount the service returns. The two come from different places and need not
    // agree.
    confirm: (period) => ({
      title: 'ترحيل قسط الإهلاك',
      body: `ترحيل قسط إهلاك ${name} لفترة ${period} بمبلغ ${money.format(monthlyDepreciation(asset))}؟\nسيُنشأ قيد: من مصروف الإهلاك إلى مجمّع الإهلاك.`,
      confirmLabel: 'ترحيل',
    }),
    success: (amount, period) => `تم ترحيل إهلاك ${money.format(amount)} لفترة ${period}`,
    failure: 'تعذّر ترحيل الإهلاك',
    refresh: fixedAssetQueries,
  })
  // Covers a range rather than one month: the confirmation names the purchase date as its start
  // and the current period as its end, and says that months in a closed fiscal period are skipped.
  const missed = useAction({
    call: (assetId: string, key) => fixedAssetsService.backfill(api, assetId, key),
    confirm: () => ({
      title: 'تدارك الأشهر الفائتة',
      body: `سيُرحَّل قسط إهلاك لكل شهر فائت لم يُرحَّل بعد لـ ${name}، ابتداءً من ${formatDate(asset.purchase_date)} وحتى ${currentPeriodKey()}. الأشهر الواقعة ضمن فترة مالية مقفلة تُتخطّى. متابعة؟`,
      confirmLabel: 'تدارك',
    }),
    // Nothing posted is a normal outcome and gets its own sentence instead of a count of 0. The
    // full result also goes to runText along with that sentence, so changing the shape of the
    // result affects both.
    success: (result) =>
      runText(
        result,
        result.posted === 0
          ? 'لم يُرحَّل أي قسط'
          : `رُحّل ${result.posted} قسطاً بمبلغ ${money.format(result.amount)}`,
      ),
    failure: 'تعذّر ترحيل الإهلاك',
    refresh: fixedAssetQueries,
  })
  // Marked as dangerous in its confirmation, since the deletion is final. The success text is a
  // fixed string built from the code read during render, so it does not depend on the asset still
  // existing.
  const remove = useAction({
    call: (assetId: string, key) => fixedAssetsService.remove(api, assetId, key),
    confirm: () => ({
      title: 'حذف الأصل',
      body: `حذف ${code} — ${name} نهائياً؟ الحذف متاح فقط للأصول التي لم يُرحَّل لها أي قسط إهلاك.`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: `تم حذف الأصل ${code}`,
    failure: 'تعذّر حذف الأصل',
    refresh: fixedAssetQueries,
    onDone: onDeleted,
  })
  return { run, missed, remove }
}
