/*
 * Disposes of a fixed asset, sold or given up for nothing, and shows the expected gain or loss
 * beforehand. The proceeds are parsed on each render, and that one figure feeds the error, the
 * forecast and the submission. The date is checked against the lock read for it. After a disposal
 * the asset queries are refreshed and `onDone` runs; `onClose` is for leaving the dialog.
 */
import { useMoney } from '#src/core/app-store.ts'
import { todayIso } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  type AssetDisposalInput,
  assetBookValue,
  disposalGain,
  type FixedAsset,
  fixedAssetQueries,
  fixedAssetsService,
  type PaidBy,
} from '#src/domain/accounting/fixed-assets.ts'
import { bookingDateFault, useIsDateLocked } from '#src/domain/accounting/use-journal.ts'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { OpenDrawerNotice } from './open-drawer-notice.tsx'

interface DisposeAssetDialogProps {
  asset: FixedAsset
  onClose: () => void
  /** The asset is gone. */
  onDone: () => void
}

export function DisposeAssetDialog({ asset, onClose, onDone }: DisposeAssetDialogProps) {
  const api = useApi()
  const money = useMoney()
  // The check uses `isLocked` from further down, which in turn needs this form's date. The order
  // holds because the check runs only after both are set.
  const form = useForm({ proceeds: '0', method: 'cash', date: todayIso() }, ({ date }) => ({
    date: bookingDateFault(date, isLocked),
  }))
  const { values } = form
  const isLocked = useIsDateLocked(values.date)
  const proceeds = parseNumber(values.proceeds)
  // Null stands for text that is no number. Zero is allowed, for an asset that brings in nothing.
  const fault = proceeds === null || proceeds < 0 ? 'قيمة غير صحيحة' : undefined
  // An unreadable amount counts as 0 here, so that the forecast can still be drawn; the fault
  // disables the submit meanwhile.
  const gain = disposalGain(asset, proceeds ?? 0)
  // The success message takes the proceeds from the input that was sent, not from the field.
  const dispose = useAction({
    call: (input: AssetDisposalInput, key) => fixedAssetsService.dispose(api, input, key),
    success: (_, input) => `تم استبعاد ${asset.name} بمتحصلات ${money.format(input.proceeds)}`,
    failure: 'تعذّر استبعاد الأصل',
    refresh: fixedAssetQueries,
    onDone,
  })
  // The drawer notice needs both cash and an amount: `Boolean(proceeds)` is false for null and for
  // 0.
  return (
    <FormDialog
      danger
      size="sm"
      title={<RecordTitle what="استبعاد / بيع" name={asset.name} />}
      form={form}
      busy={dispose.busy}
      disabled={fault !== undefined}
      submitLabel="استبعاد"
      onSubmit={() =>
        dispose.run({
          assetId: asset.id,
          proceeds: proceeds ?? 0,
          method: values.method as PaidBy,
          date: values.date,
        })
      }
      onClose={onClose}
    >
      <p className="text-secondary text-sm">
        القيمة الدفترية الحالية: <b className="num">{money.format(assetBookValue(asset))}</b>
      </p>
      <AmountField
        autoFocus
        label="متحصلات البيع (0 للاستبعاد بلا مقابل)"
        {...form.field('proceeds')}
        error={fault}
      />
      <SelectField
        label="طريقة التحصيل"
        options={[
          { value: 'cash', label: 'نقد (الصندوق)' },
          { value: 'bank', label: 'بنك / شبكة' },
        ]}
        {...form.field('method')}
      />
      <DateField
        label="تاريخ الاستبعاد"
        max={todayIso()}
        value={values.date}
        onChange={(date) => form.set({ date })}
        error={form.errors.date}
      />
      <ExpectedResult gain={gain} money={money} />
      {values.method === 'cash' && Boolean(proceeds) && <OpenDrawerNotice />}
    </FormDialog>
  )
}

/**
 * A loss comes in as a negative gain and is shown without its sign: -50 appears as 50 in the
 * wording for a loss.
 */
function ExpectedResult({ gain, money }: { gain: number; money: MoneyFormatter }) {
  // Differences under half a hundredth count as nothing. A residue of 0.001 would otherwise be
  // announced as a gain, though it rounds to zero at two decimals.
  if (Math.abs(gain) < 0.005) {
    return <p className="text-hint text-sm">لا ربح ولا خسارة من الاستبعاد</p>
  }
  return gain > 0 ? (
    <p className="font-bold text-primary text-sm">{`ربح استبعاد متوقع: ${money.format(gain)}`}</p>
  ) : (
    <p className="font-bold text-danger text-sm">{`خسارة استبعاد متوقعة: ${money.format(-gain)}`}</p>
  )
}
