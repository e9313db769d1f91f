/*
 * Mounts a page of interface components fed mainly with constants held in this module, so they can
 * be looked at and operated by hand. The query string is read once at load. PiecesKit uses it to
 * pick one component from the parts map, or falls back to rendering the whole map in order. The
 * parts share constants such as accounts, leaves and orderLines, but each interactive part keeps
 * its own React state, so typing in one does not affect another. Submit and save handlers end in a
 * toast or a closed dialog rather than a stored record.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { type ReactNode, useMemo, useState } from 'react'
import { createRoot } from 'react-dom/client'
import '#src/styles.css'
import { useMoney } from '#src/core/app-store.ts'
import { LanguageRoot } from '#src/core/language/language-root.ts'
import { formatQty, parseNumber } from '#src/core/numbers.ts'
import { queryClient } from '#src/core/query-client.ts'
import { StatementCard, type StatementLine } from '#src/domain/accounting/statement-lines.tsx'
import { AccountPicker } from '#src/ui/account-picker.tsx'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Card, SectionHeading } from '#src/ui/card.tsx'
import { BarChart, type ChartRow, DonutChart, ProgressBar, ShareBar, ShareList } from '#src/ui/charts.tsx'
import { ChipPicker } from '#src/ui/chip-picker.tsx'
import { ConfirmDialogHost } from '#src/ui/confirm.tsx'
import { CsvImportDialog } from '#src/ui/csv-import-dialog.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { DotLine } from '#src/ui/dot-line.tsx'
import { TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { AmountField, QuantityField } from '#src/ui/figure-field.tsx'
import { FileField, PictureField } from '#src/ui/file-field.tsx'
import { FoldingSection } from '#src/ui/folding-section.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { type LineColumn, LineTable } from '#src/ui/line-table.tsx'
import { Name } from '#src/ui/name.tsx'
import { NumberPromptDialog } from '#src/ui/number-prompt.tsx'
import { Panes } from '#src/ui/panes.tsx'
import { documentHead, documentPage, printedTable } from '#src/ui/printable-document.ts'
import { usePrintedStore } from '#src/ui/printed-store.ts'
import { QueryBody } from '#src/ui/query-body.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import type { QueryState } from '#src/ui/query-state.tsx'
import { printedText } from '#src/ui/report-print.ts'
import { watchForScans } from '#src/ui/scan-guard.ts'
import { SegmentedControl, Tabs } from '#src/ui/segmented.tsx'
import { Stepper } from '#src/ui/stepper.tsx'
import { CompactTable, DialogSums, SectionTitle, ShownOfTotal, SummaryRow } from '#src/ui/summary.tsx'
import { CheckRow, RadioRows, type TickColumn, TickList } from '#src/ui/tick-rows.tsx'
import { TillButton } from '#src/ui/till-button.tsx'
import { ToastHost, toast } from '#src/ui/toast.tsx'
import { TreeList, useTree } from '#src/ui/tree-list.tsx'
import { useLines } from '#src/ui/use-lines.ts'

/**
 * The pieces of documents, reports and the till, each in every state. `?show=entry` shows one part, `?lines=500` gives
 * the journal entry so many lines.
 */
const address = new URLSearchParams(location.search)

/**
 * Common frame for most parts: a card with a heading above a column of children. min-w-0 lets the
 * card shrink below the natural width of its content when it sits in a grid or flex row, so a wide
 * table inside cannot force the whole row wider.
 */
function Panel({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Card className="flex min-w-0 flex-col gap-4 p-4 sm:p-5">
      <SectionHeading>{title}</SectionHeading>
      {children}
    </Card>
  )
}

/**
 * Each tuple holds the key stored in state, the label on the button and the icon name. The const
 * assertion keeps the keys and icon names as literal types instead of widening them to string.
 */
const methods = [
  ['cash', 'نقدي', 'payments'],
  ['card', 'شبكة', 'credit_card'],
  ['credit', 'آجل', 'schedule'],
  ['split', 'مقسّم', 'swap'],
] as const

/**
 * Three pieces of state drive the section: the chosen payment method, the quantity, and whether
 * the number prompt is open. The first stepper and the prompt edit the same qty, so a number
 * confirmed in the prompt shows up in the stepper. The other steppers have fixed values and
 * handlers that do nothing, which holds them in one state for display.
 */
function Till() {
  const [method, setMethod] = useState('cash')
  const [qty, setQty] = useState(2)
  const [asking, setAsking] = useState(false)
  return (
    <Panel title="الكاشير">
      <div className="grid max-w-xl grid-cols-4 gap-2">
        {methods.map(([key, label, icon]) => (
          <TillButton key={key} stacked icon={icon} selected={key === method} onClick={() => setMethod(key)}>
            {label}
          </TillButton>
        ))}
      </div>
      <div className="flex flex-wrap items-center gap-3">
        <TillButton variant="primary" icon="payments" kbd="F2" note={<span className="num">128.50 ⃁</span>}>
          دفع
        </TillButton>
        <TillButton icon="pause">تعليق</TillButton>
        <TillButton variant="danger" icon="delete">
          إفراغ
        </TillButton>
        <TillButton variant="primary" loading>
          تأكيد البيع
        </TillButton>
        <TillButton disabled icon="print">
          طباعة
        </TillButton>
      </div>
      <div className="flex flex-wrap items-center gap-3">
        <Stepper
          till
          label="الكمية"
          value={qty}
          onChange={(next) => setQty(Math.max(0, next))}
          onPressValue={() => setAsking(true)}
        />
        <Stepper label="عدد النسخ" value={1} min={1} max={9} onChange={() => undefined} />
        <Stepper label="الكمية" value={1.25} onChange={() => undefined} />
        <Stepper label="الكمية" value={3} disabled onChange={() => undefined} />
      </div>
      <NumberPromptDialog
        open={asking}
        onClose={() => setAsking(false)}
        title="كمية: أرز بسمتي 5 كجم"
        label="الكمية"
        initial={formatQty(qty)}
        helper="المتاح: 40"
        onConfirm={(value) => {
          // The handler answers with a message to refuse a number and with null to accept it. 41
          // returns the message and leaves qty as it was, while 40 passes because the comparison
          // is strict.
          if (value > 40) return 'الكمية المتاحة 40 فقط'
          setQty(value)
          return null
        }}
        extra={
          <TillButton variant="danger" onClick={() => setAsking(false)}>
            إزالة
          </TillButton>
        }
      />
    </Panel>
  )
}

/**
 * Flat chart of accounts in which the third item is the parent's code, null for a root: 1101
 * points to 11, 11 points to 1, and 1 has no parent. Each parent code must exist as a row for the
 * chain to hold. The tree, the account pickers and the duplicate check in the CSV import read this
 * one list.
 */
const accounts = [
  ['1', 'الأصول', null],
  ['11', 'الأصول المتداولة', '1'],
  ['1101', 'الصندوق', '11'],
  ['1102', 'البنك / الشبكة', '11'],
  ['1103', 'ذمم العملاء', '11'],
  ['1104', 'المخزون', '11'],
  ['12', 'الأصول الثابتة', '1'],
  ['1201', 'أثاث وتجهيزات معرض الفرع الرئيسي في حي الروضة', '12'],
  ['2', 'الخصوم', null],
  ['2101', 'ذمم الموردين', '2'],
  ['2102', 'Deposits from customers', '2'],
  ['5', 'المصروفات', null],
  ['5201', 'إيجار', '5'],
  ['5202', 'رواتب وأجور', '5'],
].map(([code, name, parent]) => ({ code: code as string, name: name as string, parent: parent ?? null }))
/**
 * The due dates are already formatted text and are shown as they stand, while rest is a number
 * that the column formats. The bill with rest 0 is there to exercise the locked row in Lists.
 */
const bills = [
  { number: 'PO-1042', supplier: 'مؤسسة الإمداد الغذائي', due: '2026/12/28', rest: 1250 },
  { number: 'PO-1038', supplier: 'مخازن الساحل', due: '2027/01/04', rest: 310.5 },
  { number: 'PO-1031', supplier: 'شركة النقاء للمنظفات والمواد الاستهلاكية', due: '2027/01/11', rest: 0 },
]
/**
 * The row type is taken from bills itself, so a field renamed there becomes a type error here. The
 * rest column fixes two decimals, which turns 310.5 into 310.50.
 */
const billColumns: readonly TickColumn<(typeof bills)[number]>[] = [
  { key: 'supplier', head: 'المورد', width: 150, cell: ({ supplier }) => <Name>{supplier}</Name> },
  { key: 'number', head: 'رقم الأمر', cell: ({ number }) => <bdi className="num">{number}</bdi> },
  { key: 'due', head: 'تاريخ الاستحقاق', kind: 'figure', cell: ({ due }) => due },
  { key: 'rest', head: 'المتبقي', kind: 'figure', width: 72, cell: ({ rest }) => rest.toFixed(2) },
]
/**
 * Picks the accounts offered for posting by code length, not by looking for children: 1101 and
 * 5202 qualify, 11 and 5 do not. That gives nine entries. An account added with a code of another
 * length would stay out of the pickers and tick lists even if nothing hangs below it.
 */
const leaves = accounts.filter(({ code }) => code.length === 4)

/**
 * Fields with their own state can be edited. Those given quiet keep the value written in the
 * markup, which pins down the error, disabled and empty variants.
 */
function Fields() {
  // Amounts are kept as the typed text, not as numbers, so unfinished or invalid input such as 12x
  // can stay in the field beside its error message.
  const [amount, setAmount] = useState('1250.5')
  // The day is held as year-month-day text, the same form the other date fields receive, and an
  // empty string means that no date is chosen.
  const [day, setDay] = useState('2026-03-04')
  const [account, setAccount] = useState<string | null>('1101')
  const [width, setWidth] = useState('80')
  const [tab, setTab] = useState('info')
  const [kind, setKind] = useState('stock')
  const [ticked, setTicked] = useState(true)
  // The second colour is not among the options passed to ChipPicker, so it covers a custom value.
  // The swatch lookup has no entry for it and returns undefined.
  const [colours, setColours] = useState(['أحمر', 'زيتي'])
  const [picture, setPicture] = useState<string | null>('/favicon.png')
  // Shared handler that ignores its arguments. Since the fields are controlled, one wired to it
  // goes on receiving the same value after the user types.
  const quiet = () => undefined
  return (
    <Panel title="الحقول">
      <div className="grid gap-4 sm:grid-cols-2 lg:grid-cols-4">
        <AmountField label="المبلغ" value={amount} onChange={(event) => setAmount(event.target.value)} />
        <AmountField label="سعر البيع" value="" placeholder="0.00" onChange={quiet} />
        <AmountField label="الخصم" value="12x" error="أدخل رقماً صحيحاً" onChange={quiet} />
        <QuantityField label="الكمية" unit="كجم" hint="اختياري" value="1200" onChange={quiet} />
        <DateField label="تاريخ الترحيل" value={day} onChange={setDay} />
        <DateField label="تاريخ الاستحقاق" value="" onChange={quiet} />
        <DateField
          label="تاريخ الترحيل"
          value="2025-12-31"
          error="التاريخ يقع في فترة مالية مقفلة — اختر تاريخاً آخر"
          onChange={quiet}
        />
        <DateField label="تاريخ البيع" value="2026-03-04" disabled onChange={quiet} />
        <AccountPicker accounts={leaves} value={account} onChange={setAccount} allowEmpty />
        <AccountPicker accounts={leaves} value={null} onChange={quiet} error="اختر من القائمة" />
        <AmountField label="الرصيد الافتتاحي" value="-300" disabled onChange={quiet} />
      </div>
      <SegmentedControl
        label="عرض الورق"
        value={width}
        onChange={setWidth}
        options={[
          { value: '58', label: '58 مم' },
          { value: '80', label: '80 مم' },
          { value: 'a4', label: 'A4', icon: 'print' },
        ]}
      />
      <div>
        <Tabs
          label="المنتج"
          value={tab}
          onChange={setTab}
          tabs={[
            { value: 'info', label: 'المعلومات الأساسية', icon: 'info' },
            { value: 'prices', label: 'الأسعار', count: 3 },
            { value: 'stock', label: 'المخزون' },
          ]}
        >
          <p className="py-3 text-secondary text-sm" data-testid="panel">
            {{ info: 'الاسم والباركود والقسم', prices: 'سعر البيع والجملة', stock: 'الكمية والوحدة' }[tab]}
          </p>
        </Tabs>
      </div>
      <div className="grid grid-cols-1 gap-5 lg:grid-cols-2">
        <RadioRows
          label="طبيعة الصنف"
          className="sm:grid-cols-2"
          value={kind}
          onChange={setKind}
          options={[
            {
              value: 'stock',
              label: 'صنف مخزوني يُجرد',
              hint: 'له رصيد وكمية وتنبيه نفاد',
              icon: 'inventory',
            },
            { value: 'service', label: 'يُحضَّر', hint: 'لا يُخصم من المخزون', icon: 'restaurant' },
            { value: 'none', label: 'غير متاح', disabled: true },
          ]}
        />
        <div>
          <CheckRow label="طباعة السند بعد الحفظ" checked={ticked} onChange={setTicked} />
          <CheckRow
            label="السماح بتجاوز المتبقّي"
            hint="يُسجَّل الزائد دفعة مقدمة"
            checked={false}
            onChange={quiet}
          />
          <CheckRow label="الأسعار شاملة الضريبة" checked disabled onChange={quiet} />
        </div>
        <ChipPicker
          label="الألوان"
          options={['أحمر', 'أزرق', 'أسود', 'أبيض']}
          swatch={(value) => ({ أحمر: '#c22', أزرق: '#26c', أسود: '#111', أبيض: '#fff' })[value]}
          value={colours}
          onChange={setColours}
          addLabel="إضافة لون مخصص"
        />
        <div className="flex flex-col gap-4">
          <FileField
            label="ملف CSV"
            accept=".csv"
            hint="اختر الملف أو اسحبه إلى هنا"
            onFile={(file) => {
              // Throwing is how this callback turns a file down. A file of zero bytes raises the
              // message, and one with content returns normally without being read.
              if (!file.size) throw new Error('الملف فارغ')
            }}
          />
          <PictureField
            label="صورة المنتج"
            hint="الحد الأقصى 100 ك.ب — تُصغَّر الصور الكبيرة تلقائياً"
            value={picture}
            onChange={setPicture}
            read={async (file) => URL.createObjectURL(file)}
          />
        </div>
      </div>
      <FoldingSection
        icon="tune"
        title="خيارات متقدمة للصنف (اختياري)"
        hint="وحدات الكرتون والدرزن · شرائح أسعار الكميات · الصورة والوصف"
      >
        <QuantityField label="الحد الأعلى للمخزون (اختياري)" value="" onChange={quiet} />
      </FoldingSection>
    </Panel>
  )
}

/**
 * Debit and credit are text for the same reason as the amount in Fields: the line has to hold what
 * was typed, even when it is not yet a number. Empty text stands for nothing entered, and parsing
 * happens when the totals and errors are worked out.
 */
interface EntryLine {
  code: string
  debit: string
  credit: string
  center: string
}

/**
 * Starting values for a new line. Both add controls in Entry pass this same object and startLines
 * spreads it, so it must not be mutated: a value assigned to it would turn up in lines added
 * later.
 */
const blankLine: EntryLine = { code: '', debit: '', credit: '', center: '' }
/**
 * The first option has the empty string as its value, which matches the center of blankLine, so a
 * new line starts out with no cost centre selected.
 */
const centers = [
  { value: '', label: 'بدون' },
  { value: 'c1', label: 'فرع الروضة' },
  { value: 'c2', label: 'التوصيل' },
]

/**
 * Supplies the initial lines. A missing, zero or non-numeric count is falsy after Number and gives
 * the three handwritten lines, the last of which carries 500x to show an invalid amount.
 */
function startLines(): EntryLine[] {
  const count = Number(address.get('lines') ?? 0)
  if (!count) {
    return [
      { code: '5201', debit: '12500', credit: '', center: 'c1' },
      { code: '1102', debit: '', credit: '12000', center: '' },
      { code: '', debit: '', credit: '500x', center: '' },
    ]
  }
  // Lines alternate between debit and credit so that each pair balances. Index 0 debits 100 and
  // index 1 credits 99 + 1 = 100; index 2 debits 102 and index 3 credits 99 + 3 = 102. An even
  // count therefore gives equal totals, while an odd count leaves the last debit unmatched. The
  // remainder walks through leaves again once they run out, so index 9 uses the same account as
  // index 0.
  return Array.from({ length: count }, (_, index) => ({
    ...blankLine,
    code: leaves[index % leaves.length]?.code ?? '',
    debit: index % 2 ? '' : String(100 + index),
    credit: index % 2 ? String(99 + index) : '',
  }))
}

/**
 * Reads typed text as a number for adding up, and counts text the parser answers with null as 0.
 * One bad cell thus drops out of a total instead of turning it into NaN. Entry, OrderDialog and
 * batchNote rely on this.
 */
const amountOf = (text: string) => parseNumber(text) ?? 0
/**
 * Yields the message, or false when there is nothing to report. Empty text is ruled out first,
 * because a line normally fills one side only and its blank other side must not be marked as
 * wrong.
 */
const wrongAmount = (text: string) => text !== '' && parseNumber(text) === null && 'أدخل رقماً صحيحاً'

/**
 * Each key also names the slot in the totals row: Entry supplies account, debit and credit, and
 * leaves center without a total. Columns with a field edit that property of the line directly,
 * whereas the account column brings its own editor.
 */
const entryColumns: LineColumn<EntryLine>[] = [
  {
    key: 'account',
    head: 'الحساب',
    width: 220,
    grow: 3,
    // The picker uses null for no choice while the line stores an empty string, so the value is
    // converted on the way in and again in onChange. The visible label is blank because the column
    // head already names the cell, and aria-label carries the name for screen readers.
    edit: (line, { label, change, next }) => (
      <AccountPicker
        label=""
        aria-label={label}
        accounts={leaves}
        value={line.code || null}
        onChange={(code) => {
          // The choice is stored before next is called, and next runs only for a real account.
          // Clearing the picker writes an empty string and does not advance.
          change({ code: code ?? '' })
          if (code) next()
        }}
      />
    ),
  },
  {
    key: 'debit',
    head: 'مدين',
    width: 120,
    field: 'debit',
    kind: 'amount',
    error: (line) => wrongAmount(line.debit),
  },
  {
    key: 'credit',
    head: 'دائن',
    width: 120,
    field: 'credit',
    kind: 'amount',
    error: (line) => wrongAmount(line.credit),
  },
  { key: 'center', head: 'مركز التكلفة', width: 130, field: 'center', options: () => centers },
]

/**
 * Journal entry form. useLines owns the array, LineTable reports edits and removals through change
 * and remove, and both sums are worked out again on each render, so the totals follow the typing
 * without any state of their own.
 */
function Entry() {
  const money = useMoney()
  // The function itself is passed, not its result, so the hook decides when to build the starting
  // lines. That matters with a large count, when building them on each render would be wasted
  // work.
  const { lines, add, change, remove } = useLines<EntryLine>(startLines)
  // Adds one side over all lines. The handwritten lines give 12,500 for debit, and a credit cell
  // that does not parse contributes 0.
  const sum = (key: 'debit' | 'credit') => lines.reduce((total, line) => total + amountOf(line[key]), 0)
  return (
    <Panel title="قيد يدوي">
      <form
        onSubmit={(event) => {
          // Stops the browser's own form submission, which would reload the page and lose the
          // typed lines. After that the handler only raises a toast.
          event.preventDefault()
          toast.error('رُحِّل القيد')
        }}
      >
        <LineTable
          label="أسطر القيد"
          numbered
          lines={lines}
          columns={entryColumns}
          onChange={change}
          onRemove={remove}
          leastLines={2}
          onAdd={() => add(blankLine)}
          totals={{
            account: 'الإجمالي',
            debit: <span className="num">{money.format(sum('debit'))}</span>,
            credit: <span className="num">{money.format(sum('credit'))}</span>,
          }}
        />
        <div className="flex justify-between pt-3">
          <Button icon="plus" size="sm" onClick={() => add(blankLine)}>
            إضافة سطر
          </Button>
          <Button type="submit" variant="primary">
            حفظ
          </Button>
        </div>
      </form>
    </Panel>
  )
}

/**
 * Quantity and price are text for the editable cells and go through amountOf whenever they are
 * multiplied.
 */
interface OrderLine {
  name: string
  unit: string
  qty: string
  price: string
  batch: string
}

/**
 * Shared by the order dialog and the printed page. The quantities add up to 12 + 40 + 6 = 58, a
 * figure the printed totals row in Dialogs repeats as literal text, so changing a quantity here
 * means changing it there too.
 */
const orderLines: OrderLine[] = [
  { name: 'أرز بسمتي 5 كجم', unit: 'كرتون', qty: '12', price: '84.5', batch: 'B-1042' },
  { name: 'Nescafé Gold 200 g', unit: 'قطعة', qty: '40', price: '31.25', batch: '' },
  {
    name: 'زيت زيتون بكر ممتاز عصرة أولى باردة من مزارع الجوف',
    unit: 'قطعة',
    qty: '6',
    price: '55',
    batch: '',
  },
]

/**
 * Purchase order in a dialog. Submitting and closing both call onClose, so nothing is kept:
 * Dialogs unmounts the component, and opening it again starts from the original lines.
 */
function OrderDialog({ onClose }: { onClose: () => void }) {
  const money = useMoney()
  const form = useForm({ tax: '' })
  const { lines, add, change, remove } = useLines(() => [...orderLines, ...orderLines, ...orderLines])
  // Rebuilt only when money changes, because the total cell formats with it. Keeping the array
  // stable otherwise avoids handing LineTable new columns on each keystroke. Without money in the
  // dependencies the cells would go on using an outdated formatter.
  const columns = useMemo<LineColumn<OrderLine>[]>(
    () => [
      { key: 'name', head: 'الصنف', width: 170, grow: 3, show: (line) => <Name>{line.name}</Name> },
      { key: 'unit', head: 'الوحدة', width: 70, grow: 0, show: (line) => line.unit },
      { key: 'qty', head: 'الكمية', width: 80, field: 'qty', kind: 'quantity' },
      { key: 'price', head: 'السعر', width: 100, field: 'price', kind: 'amount' },
      { key: 'batch', head: 'رقم الدفعة', width: 100, field: 'batch', kind: 'code' },
      {
        key: 'total',
        head: 'الإجمالي',
        width: 100,
        kind: 'amount',
        // Derived from the line and not editable: 12 × 84.5 shows as 1,014. A blank price counts
        // as 0, so a line just added shows a zero total.
        show: (line) => <b className="num">{money.number(amountOf(line.qty) * amountOf(line.price))}</b>,
      },
    ],
    [money],
  )
  // One set of lines gives 1,014 + 1,250 + 330 = 2,594, and the three sets make 7,782. The summary
  // rows derive from this number: tax at 15% is 1,167.30 and the total, at 1.15 times the
  // subtotal, is 8,949.30.
  const subtotal = lines.reduce((sum, line) => sum + amountOf(line.qty) * amountOf(line.price), 0)
  return (
    <FormDialog
      size="xl"
      title="أمر شراء جديد"
      submitLabel="إنشاء"
      onClose={onClose}
      form={form}
      onSubmit={onClose}
      actions={
        <DialogSums total={<SummaryRow bold label="الإجمالي" value={money.format(subtotal * 1.15)} />}>
          <SummaryRow label="المجموع الفرعي" value={money.format(subtotal)} />
          <SummaryRow label="خصم الأصناف" value={money.format(-12.5)} tone="danger" />
          <SummaryRow label="ضريبة 15%" value={money.format(subtotal * 0.15)} />
          <SummaryRow sub label="منها قابلة للاسترداد" value={money.format(subtotal * 0.15)} />
        </DialogSums>
      }
    >
      <TextField label="المورد" defaultValue="مؤسسة الواحة" />
      <LineTable
        label="الأصناف"
        lines={lines}
        columns={columns}
        onChange={change}
        onRemove={remove}
        removeLabel="حذف البند"
        onAdd={() => add({ name: 'صنف جديد', unit: 'قطعة', qty: '1', price: '', batch: '' })}
        note={batchNote}
        empty="لم تُضف أصناف بعد — ابحث أو امسح الباركود أعلاه."
      />
    </FormDialog>
  )
}

/**
 * Note for a line bought by the carton, at 24 pieces each: 12 cartons give 288 pieces. Other units
 * return false, so they get no text. The constant stands below OrderDialog, which works because
 * the dialog reads it while rendering, after the module has finished loading.
 */
const batchNote = (line: OrderLine) => line.unit === 'كرتون' && `يُضاف للمخزون ${amountOf(line.qty) * 24} قطعة`

/**
 * Holds which dialog is open as a single string or null, so the two can never show together. The
 * initial value comes from the open parameter, which lets an address with open=order or
 * open=import start with that dialog up.
 */
function Dialogs() {
  const [open, setOpen] = useState(address.get('open'))
  const store = usePrintedStore()
  // The overrides come after the spread so that name, logo and tax number are fixed, while the
  // remaining fields still come from the store.
  const shop = { ...store, name: 'بقالة النور', logo: '/favicon.png', taxNumber: '300000000000003' }
  // Builds a whole HTML document as a string. The tables differ on purpose: one has columns and
  // totals, two are half width with a heading and neither. The amounts are literal text, with 3 ×
  // 1,014.00 giving the 3,042.00 in the totals row. Since map also passes an index and the array,
  // printedTable must not gain an optional second parameter without changing this call.
  const paper = documentPage({
    title: 'أمر شراء',
    style: '',
    body: `${documentHead(shop, `<h1>أمر شراء</h1><p>${printedText('الفترة: 2026/03/01 – 2026/03/31')}</p>`)}
<main>${[
      {
        columns: ['الصنف', 'الكمية', 'السعر', 'الإجمالي'],
        rows: orderLines.map((line) => [line.name, line.qty, line.price, '1,014.00 ⃁']),
        totals: ['الإجمالي', '58', '', '3,042.00 ⃁'],
      },
      { heading: 'نقد', half: true, rows: [['الصندوق', '-20.00 ⃁']] },
      { heading: 'بنك', half: true, rows: [['الراجحي', '3,000.00 ⃁']] },
    ]
      .map(printedTable)
      .join('')}</main>
<div class="signatures"><span>المحاسب</span><span>المستلِم</span></div>`,
  })
  // The printed page is shown through srcDoc in an iframe, which gives it a document of its own:
  // its styles do not leak into the kit, and the kit's stylesheet does not reach it. Each dialog
  // is mounted only while open, so its inner state is dropped on closing.
  return (
    <Panel title="النوافذ والطباعة">
      <div className="flex gap-3">
        <Button onClick={() => setOpen('order')}>أمر شراء جديد</Button>
        <Button onClick={() => setOpen('import')}>استيراد شجرة CSV</Button>
      </div>
      <iframe title="أمر شراء" srcDoc={paper} className="h-[620px] w-full rounded-lg border border-border" />
      {open === 'order' && <OrderDialog onClose={() => setOpen(null)} />}
      {open === 'import' && (
        <CsvImportDialog<{ code: string; name: string }>
          title="لصق شجرة حسابات CSV"
          hint="الأعمدة: الكود، الاسم"
          example={'الكود,الاسم\n5205,مصروف إهلاك'}
          onClose={() => setOpen(null)}
          read={(text) => {
            // Trimming first removes the line break at the end of a paste, which would otherwise
            // become an extra empty row. slice(1) then drops the header line, so the example text
            // yields one row with code 5205.
            const rows = text
              .trim()
              .split('\n')
              .slice(1)
              .map((line) => {
                // Takes the first two fields and ignores further ones. The defaults keep both as
                // strings when a line has no comma.
                const [code = '', name = ''] = line.split(',')
                return { code, name }
              })
            // Text that is empty or holds just the header leaves no rows after the slice, and that
            // is reported as an error instead of an empty preview.
            return { rows, error: rows.length ? null : 'الملف فارغ أو لا يحتوي بيانات تحت العناوين' }
          }}
          preview={{
            title: 'معاينة شجرة الحسابات',
            // The code identifies a row in the preview, so codes should be distinct within one
            // import.
            rowKey: (row) => row.code,
            columns: [
              { key: 'code', header: 'الكود', ltr: true, cell: (row) => row.code },
              { key: 'name', header: 'الاسم', cell: (row) => <Name>{row.name}</Name> },
            ],
            // Compares the row with the existing accounts: 5201 is reported as taken and 5205 is
            // not. The trailing null converts the false of a failed match into the value that
            // means no problem.
            problem: (row) => (accounts.some(({ code }) => code === row.code) && 'الكود مستخدم') || null,
            summary: (good, all) => `سيُنشأ ${good} حساباً من ${all} صفاً`,
          }}
          saveLabel="إنشاء"
          save={async (rows) => toast.success(`حُفظ: ${rows.map(({ code }) => code).join()}`)}
        />
      )}
    </Panel>
  )
}

/**
 * Builds a chart row whose key is its label, so labels must be unique within one chart. The note
 * is optional extra text for the row.
 */
const row = (label: string, value: number, note?: string): ChartRow => ({ key: label, label, value, note })
/**
 * Tuesday is 0 with a note, which puts an empty bar between full ones.
 */
const week = [
  row('السبت', 4200, '31 فاتورة'),
  row('الأحد', 3150, '24 فاتورة'),
  row('الاثنين', 2980, '22 فاتورة'),
  row('الثلاثاء', 0, 'مغلق'),
  row('الأربعاء', 3720, '28 فاتورة'),
  row('الخميس', 6890, '52 فاتورة'),
  row('الجمعة', 5240, '37 فاتورة'),
]
/**
 * A made-up day: nothing before 07, then a sine wave around 900. Hour 8 gives 900 + 700 × sin(4 /
 * 2.4), rounded to 1597. The swing of 700 is smaller than 900, so open hours stay positive.
 * Padding to two digits makes the key 08, the exact text the hourly chart passes as highlight.
 */
const hours = Array.from({ length: 24 }, (_, hour) =>
  row(String(hour).padStart(2, '0'), hour < 7 ? 0 : Math.round(900 + 700 * Math.sin((hour - 4) / 2.4))),
)
/**
 * Mixes gains with losses, so the chart has to draw bars on both sides of zero. The index supplies
 * the label, from 1/3 to 7/3.
 */
const profit = [820, 1240, -310, 460, 1890, -120, 740].map((value, index) => row(`${index + 1}/3`, value))
/**
 * Written out instead of going through row, because these labels are React elements and cannot
 * double as string keys.
 */
const categories = [
  { key: 'a', label: <Name>مواد غذائية</Name>, value: 18_400 },
  { key: 'b', label: <Name>منظفات</Name>, value: 7_250 },
  { key: 'c', label: <Name>ألبان وأجبان</Name>, value: 6_100 },
  { key: 'd', label: <Name>Snacks</Name>, value: 3_900 },
  { key: 'e', label: <Name>مشروبات باردة وعصائر طازجة ومياه معدنية</Name>, value: 2_800 },
]

/**
 * Lists pairs of title and chart and wraps each in the same card. The title is also the React key,
 * so two charts must not share one. The last entry has a single zero row, the case in which a
 * scale based on the largest value would have nothing to divide by.
 */
function Charts() {
  const money = useMoney()
  // Passes on the value alone, so further arguments from a chart cannot reach money.format as
  // options.
  const format = (value: number) => money.format(value)
  const parts: [string, ReactNode][] = [
    ['مبيعات آخر 7 أيام', <BarChart key="w" label="مبيعات آخر 7 أيام" rows={week} format={format} />],
    [
      'المبيعات بالساعة',
      <BarChart key="h" label="المبيعات بالساعة" rows={hours} highlight="08" format={format} />,
    ],
    ['صافي الربح', <BarChart key="p" label="صافي الربح" rows={profit} format={format} />],
    [
      'المبيعات حسب القسم',
      <DonutChart key="d" label="المبيعات حسب القسم" rows={categories} format={format} />,
    ],
    [
      'المبيعات حسب طريقة الدفع',
      <ShareList
        key="s"
        label="المبيعات حسب طريقة الدفع"
        rows={[row('نقد', 12_400), row('شبكة', 20_150), row('آجل / أخرى', 900)]}
        format={format}
      />,
    ],
    [
      'الأكثر مبيعاً',
      <ShareList key="t" label="الأكثر مبيعاً" against="largest" rows={categories} format={formatQty} />,
    ],
    [
      'قنوات البيع — جملة / تجزئة',
      <ShareBar
        key="b"
        label="قنوات البيع — جملة / تجزئة"
        decimals={1}
        rows={[row('الجملة', 21_000), row('التجزئة', 9_400)]}
        format={format}
      />,
    ],
    ['لا مبيعات في هذه الفترة', <BarChart key="0" label="فارغ" rows={[row('اليوم', 0)]} format={format} />],
  ]
  return (
    <div className="grid gap-4 md:grid-cols-2 xl:grid-cols-3" data-testid="charts">
      {parts.map(([title, chart]) => (
        <Card key={title} className="flex min-w-0 flex-col gap-3 p-4">
          <SectionTitle>{title}</SectionTitle>
          {chart}
        </Card>
      ))}
    </div>
  )
}

/**
 * Tells the tree how to link the flat list: an item belongs under the one whose itemKey equals its
 * parentKey. It sits outside Lists so that the same object and functions are passed on each
 * render.
 */
const accountShape = {
  itemKey: ({ code }: (typeof accounts)[number]) => code,
  parentKey: ({ parent }: (typeof accounts)[number]) => parent,
}

/**
 * The tree follows the search text, and each tick list has its own set of selected keys. The
 * figures in the tree are invented from the code, for example 1101 × 7.5 = 8,257.50.
 */
function Lists() {
  const money = useMoney()
  const [search, setSearch] = useState('')
  // With no search text the filter is undefined instead of a function that accepts everything, so
  // an unfiltered tree can be told apart from a filtered one. Matching runs over code and name
  // joined by a space, and includes makes it case-sensitive.
  const tree = useTree(
    accounts,
    accountShape,
    search ? ({ code, name }) => `${code} ${name}`.includes(search) : undefined,
  )
  // Selected account codes. 1104 starts ticked and is also the locked row, which shows a tick the
  // user should not be able to remove.
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set(['1101', '1104']))
  // Keyed by bill number. The locked bill, PO-1031, is not in the set, so this list shows the
  // opposite case: locked and unticked.
  const [paidBills, setPaidBills] = useState<ReadonlySet<string>>(new Set(['PO-1042']))
  return (
    <Panel title="القوائم">
      <div className="grid grid-cols-1 items-start gap-5 lg:grid-cols-2">
        <div className="flex flex-col gap-2">
          <TextField
            aria-label="بحث"
            placeholder="بحث بالاسم أو الكود..."
            value={search}
            onChange={(event) => setSearch(event.target.value)}
          />
          <div className="overflow-clip rounded-lg border border-border">
            <TreeList
              tree={tree}
              label="شجرة الحسابات"
              onOpen={({ code }) => toast.info(code)}
              end={({ item }) => (
                <>
                  <span className="num text-sm">{money.format(Number(item.code) * 7.5)}</span>
                  <IconButton icon="menu" title={`إجراءات ${item.code}`} />
                </>
              )}
            >
              {({ item }) => (
                <>
                  <span className="num rounded-sm bg-accent-light px-1.5 font-mono text-xs">{item.code}</span>
                  <Name>{item.name}</Name>
                </>
              )}
            </TreeList>
          </div>
        </div>
        <div className="flex flex-col gap-4">
          <TickList
            label="الحسابات الظاهرة"
            rows={leaves}
            rowKey={({ code }) => code}
            value={chosen}
            onChange={setChosen}
            locked={({ code }) => code === '1104'}
          >
            {({ name }) => <Name>{name}</Name>}
          </TickList>
          <TickList
            label="الفواتير المستحقة"
            rows={bills}
            rowKey={({ number }) => number}
            columns={billColumns}
            value={paidBills}
            onChange={setPaidBills}
            locked={({ rest }) => rest === 0}
          />
          <TickList label="الفواتير" rows={[]} rowKey={String} value={new Set()} onChange={() => undefined}>
            {() => null}
          </TickList>
          <DotLine>
            <Name className="font-semibold text-ink">مؤسسة الإعمار الحديث للمقاولات العامة</Name>
            <Name>Ali Hassan</Name>
            {'3 أصناف'}
            <span className="num">2026/03/04</span>
          </DotLine>
          <CompactTable
            dense
            className="max-h-48 rounded-lg border border-border"
            head={['الحساب', 'مدين', 'دائن']}
            rows={leaves.map(({ code, name }) => [
              <Name key={code}>{name}</Name>,
              <span key="d" className="num">
                {money.format(120)}
              </span>,
              '',
            ])}
            foot={[
              'الإجمالي',
              <span key="d" className="num">
                {money.format(960)}
              </span>,
              '',
            ]}
          />
          <ShownOfTotal shown={25} total={1380} unit="قيد" />
          <ProgressBar value={0.75} tone="success" />
        </div>
      </div>
    </Panel>
  )
}

/**
 * Two panes over the same state: the options pane writes logo and footer, and the preview pane
 * reads them, so a change appears in the preview on the next render. The state has to live here,
 * above both panes.
 */
function Designer() {
  const [logo, setLogo] = useState(true)
  const [footer, setFooter] = useState('نسعد بخدمتكم دائماً')
  return (
    <Panel title="قوالب الطباعة">
      <Panes
        label="قوالب الطباعة"
        panes={[
          {
            key: 'options',
            label: 'الخيارات',
            width: '3fr',
            content: (
              <div className="flex flex-col gap-3">
                <ToggleSwitch label="شعار المتجر" checked={logo} onChange={setLogo} />
                <TextField
                  label="سطر الشكر"
                  value={footer}
                  onChange={(event) => setFooter(event.target.value)}
                />
              </div>
            ),
          },
          {
            key: 'preview',
            label: 'المعاينة',
            width: '2fr',
            sticky: true,
            content: (
              <div className="mx-auto flex w-56 flex-col items-center gap-2 border border-border bg-surface p-4 text-sm shadow-sm">
                {logo && <img src="/favicon.png" alt="" className="size-10" />}
                <b>بقالة النور</b>
                <span>{footer}</span>
              </div>
            ),
          },
        ]}
      />
    </Panel>
  )
}

/**
 * Neutral query result: idle, without data, error or loading. QueryCards spreads it and overrides
 * only the fields that make up a given state, so a field added to QueryState needs a default just
 * here.
 */
const loaded: QueryState = {
  data: undefined,
  error: null,
  isLoading: false,
  isPlaceholderData: false,
  fetchStatus: 'idle',
  dataUpdatedAt: 0,
}

/**
 * Shows the same five query states twice, first in QueryCard and then in QueryBody, so the two can
 * be compared. No request is made, as the query objects are plain literals.
 */
function QueryCards() {
  // In order: loading, paused without data, failed, loaded but empty, and loaded with two values.
  // The empty array and the missing data are separate cases: the empty callback tests the length
  // of an array, and the first three states have none to test.
  const faces: [string, Partial<QueryState> & { data?: number[] }][] = [
    ['أعمار الذمم', { isLoading: true, fetchStatus: 'fetching' }],
    ['المبيعات بالساعة', { fetchStatus: 'paused' }],
    ['عملاء راكدون', { error: new Error('تعذّر الوصول إلى الخادم — حاول مرة أخرى') }],
    ['نقاط الولاء', { data: [] }],
    ['الذمم المفتوحة', { data: [1200, 350] }],
  ]
  return (
    <div className="grid gap-4 sm:grid-cols-2 xl:grid-cols-3">
      {faces.map(([title, face]) => (
        <QueryCard<number[]>
          key={title}
          title={title}
          action={
            <a href="#report" className="text-accent-ink text-xs underline">
              التقرير الكامل
            </a>
          }
          query={{ ...loaded, ...face, data: face.data }}
          empty={(data) => data.length === 0 && 'لا حركات نقاط في هذه الفترة'}
        >
          {(data) => data.map((value) => <SummaryRow key={value} label="المتبقي" value={value} />)}
        </QueryCard>
      ))}
      {faces.map(([title, face]) => (
        <Panel key={title} title={title}>
          <QueryBody<number[]>
            query={{ ...loaded, ...face, data: face.data, refetch: () => toast.info('إعادة المحاولة') }}
            empty={(data) => data.length === 0 && { icon: 'receipt', title: 'لا حركات نقاط في هذه الفترة' }}
          >
            {(data) => data.map((value) => <SummaryRow key={value} label="المتبقي" value={value} />)}
          </QueryBody>
        </Panel>
      ))}
    </div>
  )
}

/**
 * The amounts are written out and have to agree with each other: 180,000 + 2,400 = 182,400, less
 * 3,100.50 gives 179,299.50, and less 191,000 gives -11,700.50. A deduction is stored as a
 * positive number with the kind less, and the heading carries no amount.
 */
const incomeLines: StatementLine[] = [
  { label: 'إيرادات المبيعات', amount: 182_400 },
  { label: 'إيرادات المبيعات', code: '4101', amount: 180_000, kind: 'part' },
  { label: 'رسوم الخدمة', code: '4104', amount: 2400, kind: 'part' },
  { label: '(-) مرتجعات المبيعات', amount: 3100.5, kind: 'less' },
  { label: 'صافي الإيرادات', amount: 179_299.5, kind: 'sum' },
  { label: 'المصروفات التشغيلية:', kind: 'heading' },
  { label: 'مصروفات تشغيلية', code: '5201', amount: 191_000, kind: 'part' },
  { label: 'صافي الربح', amount: -11_700.5, kind: 'result' },
]

/**
 * The first card shows a full statement ending in a loss. The second has its own title and a
 * single zero total.
 */
function Statements() {
  return (
    <div className="grid items-start gap-4 lg:grid-cols-2">
      <StatementCard lines={incomeLines} />
      <StatementCard title="الأصول" lines={[{ label: 'إجمالي الأصول', amount: 0, kind: 'sum' }]} />
    </div>
  )
}

/**
 * The keys are the values accepted by the show parameter, and their order here is the order on the
 * page. A new part appears on the full page as soon as it is added.
 */
const parts: Record<string, () => ReactNode> = {
  statements: Statements,
  till: Till,
  fields: Fields,
  entry: Entry,
  charts: Charts,
  lists: Lists,
  designer: Designer,
  queries: QueryCards,
  dialogs: Dialogs,
}

/**
 * A missing or unknown name finds no entry and shows all parts. The local name is capitalised
 * because JSX treats a lowercase tag as an HTML element. Parts are rendered as elements, not
 * called as functions, so that each one's hooks belong to it and not to PiecesKit.
 */
function PiecesKit() {
  const Part = parts[address.get('show') ?? '']
  return (
    <main className="mx-auto flex max-w-7xl flex-col gap-4 p-4">
      {Part ? <Part /> : Object.entries(parts).map(([name, Each]) => <Each key={name} />)}
    </main>
  )
}

// Runs once as the module loads, before the first render and outside React, so it does not depend
// on which part is shown.
watchForScans()
const root = document.getElementById('root')
// getElementById can return null, and in that case nothing is mounted. The dialog and toast hosts
// sit beside PiecesKit, not inside a part, so they are present whichever part is chosen. The
// providers wrap all three, which gives the hosts the same query client and language as the parts.
if (root) {
  createRoot(root).render(
    <QueryClientProvider client={queryClient}>
      <LanguageRoot>
        <PiecesKit />
        <ConfirmDialogHost />
        <ToastHost />
      </LanguageRoot>
    </QueryClientProvider>,
  )
}
