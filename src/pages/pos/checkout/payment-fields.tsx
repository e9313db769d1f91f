/*
 * Collects how a sale is paid: its date, the method and the fields that the method calls for.
 * PaymentFields chooses the boxes; what is typed in them goes into the form through change, and
 * the computed results come back in figures. The paid amount has two modes: null follows whatever
 * is due, and text is an amount that was entered. The quick notes and the foreign cash converter
 * both write to that same field. The selected wallet and the foreign amount stay in local state
 * and do not reach the checkout.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { todayIso } from '#src/core/dates.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { quickCashAmounts } from '#src/domain/cart/totals.ts'
import { Button } from '#src/ui/button.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { AmountField, FigureInput } from '#src/ui/figure-field.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { TillButton } from '#src/ui/till-button.tsx'
import { isTransferSale } from './checkout-figures.ts'
import { lastFourDigits } from './checkout-rules.ts'
import { offeredMethods } from './payment-methods.ts'
import type { CheckoutState } from './use-checkout.ts'

type Part = { checkout: CheckoutState }

/** A field with the focus opens the keyboard of a tablet, which then covers half of the payment. */
export const hasKeyboard = () => !window.matchMedia('(pointer: coarse)').matches

/**
 * An empty saleDate stands for today. Picking today's date stores the empty text and not the date,
 * so the button for going back to today shows up just for another day.
 */
export function SaleDateRow({ checkout: { form, change } }: Part) {
  return (
    <div className="flex items-end gap-2">
      <DateField
        label="تاريخ البيع"
        value={form.saleDate || todayIso()}
        onChange={(day) => change({ saleDate: day === todayIso() ? '' : day })}
        className="w-44"
      />
      {form.saleDate && (
        <Button title="إرجاع لتاريخ اليوم" onClick={() => change({ saleDate: '' })}>
          اليوم
        </Button>
      )}
    </div>
  )
}

/**
 * The choice goes through setMethod and not through change, unlike the other fields here. Which
 * methods are offered depends on the store's rules.
 */
export function MethodRow({ checkout: { form, rules, setMethod } }: Part) {
  return (
    <fieldset>
      <legend className="field-label mb-1">طريقة الدفع</legend>
      <div className="grid auto-cols-fr grid-flow-col gap-2">
        {offeredMethods(rules).map(({ id, label, icon }) => (
          <TillButton
            key={id}
            stacked
            icon={icon}
            selected={id === form.method}
            onClick={() => setMethod(id)}
            className="min-w-0"
          >
            {label}
          </TillButton>
        ))}
      </div>
    </fieldset>
  )
}

export function PaymentFields({ checkout }: Part) {
  // The conditions below are tested one by one, so boxes can stand together: the transfer box
  // depends on isTransferSale, which looks at the figures as well as the form. Credit and split
  // have no paid field; a split takes its cash amount in SplitBox instead.
  const { form, figures, rules } = checkout
  return (
    <>
      {form.method === 'split' && <SplitBox checkout={checkout} />}
      {isTransferSale(form, figures, rules.isSudan) && <TransferBox checkout={checkout} />}
      {form.method === 'wallet' && <WalletBox wallets={rules.wallets} />}
      {form.method !== 'credit' && form.method !== 'split' && <PaidField checkout={checkout} />}
    </>
  )
}

const box = 'flex flex-col gap-3 rounded-xl border border-border bg-surface-variant p-4'

/**
 * The field takes the focus for the bankak method alone, and PaidField gives up its own focus in
 * that case. In a split sale the cash field in SplitBox has it. Input is reduced to digits before
 * it is stored, so "12-34" is kept as "1234".
 */
function TransferBox({ checkout: { form, change } }: Part) {
  return (
    <div className={box}>
      <div className="flex items-center justify-between gap-3">
        <b>بيانات تحويل بنكك</b>
        <Badge tone="warning">بانتظار المطابقة</Badge>
      </div>
      <TextField
        label="آخر 4 أرقام من رقم العملية (رقم الإشعار) *"
        ltr
        inputMode="numeric"
        autoComplete="off"
        placeholder="0000"
        autoFocus={form.method === 'bankak'}
        value={form.transferDigits}
        onChange={(event) => change({ transferDigits: lastFourDigits(event.target.value) })}
        inputClassName="num min-h-14 text-center font-bold text-2xl tracking-[0.4em]"
      />
      <p className="text-secondary text-xs">
        تُنشأ العملية بحالة «بانتظار المطابقة»، ولا تُضاف قيمتها إلى الإحصائيات والتقارير المالية إلا بعد
        مراجعتها واعتمادها من صفحة «مطابقة التحويلات».
      </p>
    </div>
  )
}

/**
 * Cash is the one amount entered. The field shows the text as typed, while the two rows below show
 * the computed figures, so the cashier sees how the entry was understood and what is left for the
 * other method.
 */
function SplitBox({ checkout: { form, figures, rules, change } }: Part) {
  const money = useMoney()
  return (
    <div className={box}>
      <AmountField
        label="المبلغ النقدي المستلم"
        placeholder="0.00"
        autoFocus
        value={form.splitCash}
        onChange={(event) => change({ splitCash: event.target.value })}
        inputClassName="min-h-14 font-bold text-2xl"
      />
      <p className="text-secondary text-xs">
        {rules.isSudan
          ? 'أدخل ما دفعه العميل نقداً — الباقي يُحسب على بنكك تلقائياً'
          : 'أدخل ما دفعه العميل نقداً — الباقي يُحسب على الشبكة تلقائياً'}
      </p>
      <div className="grid gap-x-6 sm:grid-cols-2">
        <SummaryRow bold label="نقدي" value={money.format(figures.splitCash)} />
        <SummaryRow
          bold
          label={rules.isSudan ? 'بنكك' : 'شبكة / بطاقة'}
          value={money.format(figures.splitRest)}
        />
      </div>
    </div>
  )
}

function WalletBox({ wallets }: { wallets: CheckoutState['rules']['wallets'] }) {
  // Decides just which number is on display for the customer; the choice is not written to the
  // form.
  const [index, setIndex] = useState(0)
  // Falls back to the first wallet if the list has become shorter than the chosen position.
  const wallet = wallets[index] ?? wallets[0]
  if (!wallet) return null
  // Options are identified by position and not by name, so two wallets with the same name can
  // still be told apart. A single wallet needs no selector.
  return (
    <div className={box}>
      {wallets.length > 1 && (
        <SelectField
          label="اختر المحفظة"
          names
          options={wallets.map(({ name }, place) => ({ value: String(place), label: name }))}
          value={String(index)}
          onChange={(event) => setIndex(Number(event.target.value))}
        />
      )}
      <div className="flex items-baseline justify-between gap-4">
        <Name className="font-bold">{wallet.name}</Name>
        <span dir="ltr" className="num select-all font-bold text-xl">
          {wallet.number}
        </span>
      </div>
    </div>
  )
}

function PaidField({ checkout }: Part) {
  const { form, figures, change } = checkout
  const money = useMoney()
  const isCash = form.method === 'cash'
  // Sits on the wrapper, and the input is looked up inside it when needed.
  const boxRef = useRef<HTMLDivElement>(null)
  // Text with the currency's decimals, because it fills the field and also serves as the effect's
  // dependency: 80 becomes "80.00" with two decimals.
  const due = figures.due.toFixed(money.decimals)
  // An amount that changes under the cursor stays chosen: the next key must replace it and not lengthen it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the amount has changed
  useLayoutEffect(() => {
    // Selects just while the field follows the due amount and has the focus. Once the cashier has
    // typed something, paid is no longer null and their text is left alone. As a layout effect it
    // runs before the browser paints, so the changed amount is not seen unselected.
    const input = boxRef.current?.querySelector('input')
    if (form.paid === null && input === document.activeElement) input?.select()
  }, [due])
  // An emptied field stays empty, since ?? fills in the due amount for null and not for empty
  // text. The exact button sets null again, so the field goes back to following the due amount. A
  // note is stored as text, 50 as "50.00", and parsed again to mark its button, so the comparison
  // is between numbers and not spellings.
  return (
    <div ref={boxRef} className="flex flex-col gap-2">
      <AmountField
        label="المبلغ المدفوع"
        autoFocus={form.method !== 'bankak' && hasKeyboard()}
        value={form.paid ?? due}
        onChange={(event) => change({ paid: event.target.value })}
        inputClassName="min-h-14 font-bold text-2xl"
      />
      {isCash && (
        <div className="flex gap-2">
          <TillButton
            selected={form.paid === null}
            onClick={() => change({ paid: null })}
            className="shrink-0 grow px-3!"
          >
            بالضبط
          </TillButton>
          {quickCashAmounts(figures.due).map((note) => (
            <TillButton
              key={note}
              selected={parseNumber(form.paid ?? '') === note}
              onClick={() => change({ paid: note.toFixed(money.decimals) })}
              className="num min-w-0! grow basis-0 px-1!"
            >
              {note}
            </TillButton>
          ))}
        </div>
      )}
      {isCash && <ForeignCash checkout={checkout} />}
    </div>
  )
}

/** Only fills the paid amount: the sale knows nothing of the foreign money. */
function ForeignCash({ checkout: { rules, change } }: Part) {
  const money = useMoney()
  // Starts on the first currency listed; the empty code is for a store without rates.
  const [code, setCode] = useState(rules.exchangeRates[0]?.code ?? '')
  const [amount, setAmount] = useState('')
  // Comes after the hooks, because React needs them called in the same order on each render.
  if (rules.exchangeRates.length === 0) return null
  // The rate is the worth of one foreign unit in the store's currency. A code that is no longer
  // listed gives 0, which makes the converted amount 0 and disables the button.
  const rate = rules.exchangeRates.find((each) => each.code === code)?.rate ?? 0
  // 20 units at a rate of 3.75 give 75. Text that cannot be read as a number counts as 0.
  const converted = (parseNumber(amount) ?? 0) * rate
  // Accepting replaces the paid amount and does not add to it, so foreign and local cash cannot be
  // summed up by using both. Until the button is pressed, the conversion is just a display and
  // paid stays as it was.
  return (
    <div className="flex flex-wrap items-center gap-2">
      <SelectField
        aria-label="العملة"
        names
        options={rules.exchangeRates.map((each) => ({ value: each.code, label: each.code }))}
        value={code}
        onChange={(event) => setCode(event.target.value)}
        className="w-24"
      />
      <FigureInput
        kind="amount"
        aria-label="المبلغ بالعملة الأجنبية"
        placeholder="المبلغ بالعملة الأجنبية"
        value={amount}
        onChange={(event) => setAmount(event.target.value)}
        className="w-auto min-w-40 flex-1 text-right"
      />
      <span className="num font-bold">= {money.format(converted)}</span>
      <Button disabled={converted <= 0} onClick={() => change({ paid: converted.toFixed(money.decimals) })}>
        اعتماد كمدفوع
      </Button>
    </div>
  )
}
