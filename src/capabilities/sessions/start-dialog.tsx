/*
 * Asks for the terms of a new session at one table and starts it. The fields begin with the stored
 * defaults, which can be changed for this session alone. The typed text is turned into numbers on
 * each render for the price shown below the fields, and again on submit for the request. Once the
 * start succeeds, the session queries are refreshed and the dialog closes.
 */
import { useMoney } from '#src/core/app-store.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import type { DiningTable } from '#src/domain/orders/records.ts'
import type { SessionDefaults } from '#src/domain/orders/table-time.ts'
import { TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { AmountField, QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { type SessionInput, sessionQueries, tableSessionsService } from './sessions.ts'

export interface SessionStartDialogProps {
  table: DiningTable
  defaults: SessionDefaults
  onClose: () => void
}

/**
 * `usual` stands in for text that is no number: 0 for the rate and the minimum, 1 for the guests.
 */
const figure = (text: string, usual = 0) => parseNumber(text) ?? usual

/** Agrees with the guests on what their time costs, and begins to count it. */
export function SessionStartDialog({ table, defaults, onClose }: SessionStartDialogProps) {
  const api = useApi()
  const money = useMoney()
  const { beforeTax } = useTaxWords()
  // A default rate of 0 is shown as an empty field. The check demands a rate above 0, so an empty
  // or zero rate keeps the dialog from submitting.
  const form = useForm(
    {
      rate: defaults.ratePerHour ? String(defaults.ratePerHour) : '',
      least: String(defaults.minMinutes),
      perHead: defaults.perHead,
      guests: '1',
      notes: '',
    },
    ({ rate }) => (figure(rate) > 0 ? null : { rate: 'أدخل سعر الساعة' }),
  )
  const start = useAction({
    // The key comes from `useAction` and must be passed on unchanged, since it is how the server
    // recognises a repeated request.
    call: (input: SessionInput, key) => tableSessionsService.start(api, input, key),
    success: `بدأت الجلسة على ${table.name}`,
    refresh: sessionQueries,
    onDone: onClose,
  })
  const { rate, least, perHead, guests, notes } = form.values
  // At least one whole guest: an empty field or 0 gives 1, and 2.6 gives 3. The shown price and
  // the request share this number. At 20 per hour with 4 guests the hint reads 80 when the rate is
  // per head, and 20 otherwise.
  const heads = Math.max(1, Math.round(figure(guests, 1)))
  return (
    <FormDialog
      size="sm"
      title={`بدء جلسة — ${table.name}`}
      submitLabel="بدء"
      form={form}
      busy={start.busy}
      onClose={onClose}
      onSubmit={() =>
        start.run({
          tableId: table.id,
          ratePerHour: figure(rate),
          minMinutes: Math.max(0, Math.round(figure(least))),
          perHead,
          guests: heads,
          notes: notes.trim() || null,
        })
      }
    >
      <div className="field-row grid-cols-2 gap-3">
        <AmountField autoFocus label="سعر الساعة" hint={beforeTax} {...form.field('rate')} />
        <QuantityField
          label="الحد الأدنى (دقائق)"
          hint="0 = بلا حد"
          inputMode="numeric"
          {...form.field('least')}
        />
      </div>
      <ToggleSwitch label="السعر لكل رأس (× عدد الضيوف)" {...form.toggle('perHead')} />
      <QuantityField label="عدد الضيوف" inputMode="numeric" {...form.field('guests')} />
      <TextField label="ملاحظة" placeholder="اختياري" {...form.field('notes')} />
      <p className="text-secondary text-xs">
        {`كل ساعة ≈ ${money.format(figure(rate) * (perHead ? heads : 1))} — يُحسب المبلغ بالدقيقة عند الإيقاف ويُضاف بنداً على طلب الطاولة.`}
      </p>
    </FormDialog>
  )
}
