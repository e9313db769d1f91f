/*
 * Shows what an analysed file would do to the catalogue and, at the press of a button, writes it.
 * The analysis sits in state: the chips for the day order replace it, the pills filter its rows,
 * and `useImport` takes it together with the choice for stock. `useImport` first gets a
 * `StartedImport`, then hands it to `runProductImport`, which reports back through `progress`.
 * Once `progress` is set the choices are locked and leaving for another file needs a confirmation,
 * because the rest of the run must go on with the same rows and the same choice.
 */
import { Fragment, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { ApiError } from '#src/core/api-error.ts'
import { useOnline } from '#src/core/app-store.ts'
import { localMidnight } from '#src/core/dates.ts'
import { getLanguage, withEnglish } from '#src/core/language/language.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { round4 } from '#src/core/rounding.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type ImportProgress, importStart } from '#src/domain/catalogue/product-import.ts'
import { productQueries } from '#src/domain/catalogue/refresh-products.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { Button } from '#src/ui/button.tsx'
import { PageHeader } from '#src/ui/card.tsx'
import { ProgressBar } from '#src/ui/charts.tsx'
import { FilterChip, ScrollRow } from '#src/ui/chips.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { confirmDialog } from '#src/ui/confirm.tsx'
import { DataTable } from '#src/ui/data-table.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, type BadgeProps, Notice, StatPill } from '#src/ui/notice.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useUnsaved } from '#src/ui/unsaved.ts'
import { useAction } from '#src/ui/use-action.ts'
import type { ProductImportAnalysis } from './analyze-import.ts'
import type { ProductImportRow } from './read-row.ts'
import {
  changesPrice,
  changesStock,
  type ProductImportResult,
  runProductImport,
  type StartedImport,
  type StockChoice,
  startImport,
} from './run-import.ts'

/**
 * A file that has already been read. `analyzed` answers at once with a whole new analysis, so its
 * result goes straight into state and replaces counts, rows and new categories together.
 */
export interface AnalyzedFile {
  /**
   * May be empty; the heading then shows a general word for a preview.
   */
  name: string
  analysis: ProductImportAnalysis
  /** The same file with its days read in the other order. */
  analyzed: (monthFirst: boolean) => ProductImportAnalysis
}

export interface ImportPreviewProps {
  file: AnalyzedFile
  onLeave: () => void
  onOtherFile: () => void
  onDone: (result: ProductImportResult) => void
}

export const importTitle = 'استيراد المنتجات'

/** What a file would do, row by row, before anything is written. */
export function ImportPreview({ file, onLeave, onOtherFile, onDone }: ImportPreviewProps) {
  // The prop only gives the first value. A later `file` handed to the same mounted component would
  // not replace this state, so another file needs a fresh mount.
  const [analysis, setAnalysis] = useState(file.analysis)
  const { dayOrder } = analysis
  const [stockChoice, setStockChoice] = useState<StockChoice>('set')
  // Null shows all rows. Rows with the action `total` appear only then, as no pill stands for
  // them.
  const [shown, setShown] = useState<ProductImportRow['action'] | null>(null)
  const { run, busy, progress } = useImport(analysis, stockChoice, onDone)
  const { beforeTax } = useTaxWords()
  // Read together with `busy`: busy but not begun means `startImport` is still under way, both
  // mean rows are being written, and begun without busy is treated as stopped half way, when the
  // button offers to continue.
  const begun = progress !== null

  // A second press on the selected pill clears the filter. With `shown` at `error`, pressing
  // `error` gives null, while pressing `create` switches to `create`.
  const pill = (action: ProductImportRow['action']) => ({
    selected: shown === action,
    onClick: () => setShown(shown === action ? null : action),
  })
  // Serves as the whole in every progress text and in the bar. At 0 the button is disabled, so no
  // run begins and `done / total` has no zero to divide by.
  const total = analysis.validCount

  // What is left of a file that has stopped half way can't be written later without repeating what was.
  const question = {
    title: 'ترك الاستيراد قبل نهايته؟',
    body: `كُتب ${progress?.done} من ${total} صف، ولن يُكتب الباقي.`,
    confirmLabel: 'ترك الباقي',
    danger: true,
  }
  // The question is built anew on each render, so its count follows `progress`. Before the import
  // has begun that count would be undefined, which is why the question is tied to `begun` here and
  // in `openOther`.
  useUnsaved({ changed: begun, question })
  async function openOther(): Promise<void> {
    // The order matters: during a run nothing happens, a preview that has not begun gives way
    // without a dialog, and only a begun one waits for the answer.
    if (!busy && (!begun || (await confirmDialog(question)))) onOtherFile()
  }

  // A fatal error takes the place of everything below the heading, the import button included, so
  // such a file can only be left or exchanged for another.
  return (
    <>
      <PageHeader title={importTitle} onBack={onLeave} />
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <h2 className="min-w-0 truncate font-bold text-sm max-md:flex-1">
          {file.name ? <Name>{file.name}</Name> : 'معاينة'}
        </h2>
        {!analysis.fatalError && (
          <div className="min-w-0 max-md:order-last max-md:basis-full">
            <ScrollRow>
              <StatPill label="جديد" tone="success" value={analysis.createCount} {...pill('create')} />
              <StatPill
                label={withEnglish('تحديث', 'Updates')}
                value={analysis.updateCount}
                {...pill('update')}
              />
              <StatPill
                label="أخطاء"
                tone={analysis.errorCount > 0 ? 'danger' : 'muted'}
                value={analysis.errorCount}
                {...pill('error')}
              />
            </ScrollRow>
          </div>
        )}
        <Button size="sm" icon="upload" disabled={busy} onClick={() => void openOther()} className="ms-auto">
          ملف آخر
        </Button>
      </div>
      {analysis.fatalError ? (
        <Notice kind="danger">{analysis.fatalError}</Notice>
      ) : (
        <>
          <NewCategories names={analysis.newCategories} />
          {analysis.hadTax && beforeTax && (
            <p className="text-sm">الأسعار في الملف شاملة الضريبة، وتُحفظ هنا قبلها.</p>
          )}
          {dayOrder && (
            <Choice
              isUrgent
              label={`أول تاريخ انتهاء في الملف (${dayOrder.written}) هو:`}
              fixed={begun || busy}
            >
              {dayOrder.first.map(({ day, monthFirst }) => (
                <FilterChip
                  key={day}
                  label={<span translate="no">{dayInWords(day)}</span>}
                  active={dayOrder.monthFirst === monthFirst}
                  onClick={() => setAnalysis(file.analyzed(monthFirst))}
                />
              ))}
            </Choice>
          )}
          {analysis.updateCount > 0 && (
            <Choice label="الكمية للمنتجات الموجودة:" fixed={begun || busy}>
              {stockChoices.map(({ key, label }) => (
                <FilterChip
                  key={key}
                  label={label}
                  active={stockChoice === key}
                  onClick={() => setStockChoice(key)}
                />
              ))}
              <span role="status" className="font-semibold text-sm">
                {`صفوف تغيّر الرصيد: ${analysis.rows.filter((row) => changesStock(row, stockChoice)).length}`}
              </span>
            </Choice>
          )}
          <PreviewRows
            rows={shown ? analysis.rows.filter(({ action }) => action === shown) : analysis.rows}
          />
          <footer className="card sticky bottom-0 z-2 flex flex-col gap-2 p-3">
            {begun && !busy && (
              <p role="status" className="font-semibold text-danger text-sm">
                {`توقّف الاستيراد بعد ${progress.done} من ${total} صف — المتابعة تكمل من حيث توقّف ولا تكرّر شيئاً`}
              </p>
            )}
            <Button
              variant="primary"
              className="w-full"
              loading={busy}
              disabled={total === 0}
              onClick={() => void run()}
            >
              {total === 0
                ? 'لا صفوف صالحة للاستيراد'
                : begun && !busy
                  ? 'متابعة الاستيراد'
                  : `استيراد ${total} منتج`}
            </Button>
          </footer>
          {begun && busy && <Running done={progress.done} total={total} />}
        </>
      )}
    </>
  )
}

/**
 * The key goes to `startImport` as well as to `changesStock`, so the number of changed rows beside
 * the chips is counted with the same choice that the import is started with.
 */
const stockChoices: readonly { key: StockChoice; label: string }[] = [
  { key: 'set', label: 'تعيين' },
  { key: 'add', label: 'إضافة للرصيد' },
  { key: 'keep', label: 'بلا تغيير' },
]

interface ChoiceProps {
  label: string
  /** A wrong one does harm that nobody sees later. */
  isUrgent?: boolean
  /**
   * Callers pass `begun || busy`. `begun` alone would leave a gap while `startImport` is awaited,
   * in which a press could still change the analysis or the choice.
   */
  fixed: boolean
  children: ReactNode
}

/**
 * A disabled fieldset disables the native controls inside it, so the chips are not told one by
 * one. The float takes the legend out of its special place on the fieldset's border and lets it
 * line up with the chips.
 */
const Choice = ({ label, isUrgent, fixed, children }: ChoiceProps) => (
  <fieldset disabled={fixed} className="flex flex-wrap items-center gap-2">
    <legend
      className={classNames(
        'float-start flex items-center gap-1.5 font-semibold text-sm',
        !isUrgent && 'text-secondary',
      )}
    >
      {isUrgent && <Icon name="warning" size={16} className="text-warning" />}
      {label}
    </legend>
    {children}
  </fieldset>
)

/** `5 يناير 2027` */
const dayInWords = (day: string): string =>
  localMidnight(day).toLocaleDateString(getLanguage() === 'en' ? 'en-GB' : 'ar-u-ca-gregory-nu-latn', {
    day: 'numeric',
    month: 'long',
    year: 'numeric',
  })

/**
 * A function, so that the separator is chosen when the text is drawn and not once when the module
 * loads.
 */
const comma = () => withEnglish('، ', ', ')

/**
 * An empty list yields `false`, for which React draws nothing. A long one scrolls within its small
 * height.
 */
export const NewCategories = ({ names }: { names: readonly string[] }) =>
  names.length > 0 && (
    <p className="max-h-16 overflow-y-auto text-sm">
      <span className="text-secondary">أقسام جديدة: </span>
      <Name className="inline whitespace-normal">{names.join(comma())}</Name>
    </p>
  )

/**
 * Runs the import. After a failure the next call goes on at the first row that was not written; it comes by itself when
 * the line had broken and is back.
 */
function useImport(
  analysis: ProductImportAnalysis,
  stockChoice: StockChoice,
  onDone: (result: ProductImportResult) => void,
) {
  const api = useApi()
  // Kept across runs, so that continuing uses the start already made. It is filled only after the
  // await succeeds: if `startImport` fails it stays null, and the next run starts anew.
  const started = useRef<StartedImport | null>(null)
  const [progress, setProgress] = useState<ImportProgress | null>(null)
  // True only after a failure of the network; it lets the effect below run the import again.
  const [waiting, setWaiting] = useState(false)
  const { run, busy } = useAction({
    async call(): Promise<ProductImportResult> {
      started.current ??= await startImport(api, analysis, stockChoice)
      // The first run has no progress and takes `importStart()`. After a stop at 40 rows,
      // `progress` still holds that state and is passed on, so the run continues from there.
      const from = progress ?? importStart()
      // Set before the first row is written, which locks the choices and opens the progress window
      // straight away.
      setProgress(from)
      return runProductImport(api, analysis, started.current, from, setProgress)
    },
    refresh: productQueries,
    onDone,
    onError(failure) {
      // Any other failure sets this to false, so the import then waits for a press on the button.
      setWaiting(failure instanceof ApiError && failure.isNetwork)
      toast.error(failure)
    },
  })

  const online = useOnline()
  // An effect event sees the latest `run` without being a dependency. With `run` in the list, the
  // effect could fire again whenever a render made a new one.
  const goOn = useEffectEvent(() => {
    // Cleared first, so that another automatic run needs another network failure.
    setWaiting(false)
    void run()
  })
  useEffect(() => {
    if (waiting && online) goOn()
  }, [waiting, online])

  return { run, busy, progress }
}

/** Over the whole page, so that no press on the menu leaves a file half written. */
const Running = ({ done, total }: { done: number; total: number }) => (
  <Modal open busy size="sm" title="جارٍ الاستيراد…" onClose={() => undefined}>
    <div role="status" className="flex flex-col gap-2 text-secondary text-sm">
      {`كُتب ${done} من ${total} صف`}
      <ProgressBar value={done / total} />
    </div>
  </Modal>
)

/**
 * The record covers each action of the row type, so a new action does not compile until it has a
 * label and a tone here.
 */
const actions: Record<ProductImportRow['action'], { label: () => string; tone: BadgeProps['tone'] }> = {
  create: { label: () => 'جديد', tone: 'success' },
  update: { label: () => withEnglish('تحديث', 'Update'), tone: 'primary' },
  error: { label: () => 'خطأ', tone: 'danger' },
  total: { label: () => 'الإجمالي', tone: 'neutral' },
}

/**
 * Gets the rows already filtered. `rowNumber` is both key and visible number, so it must be
 * unique, and a row keeps its number under any filter.
 */
function PreviewRows({ rows }: { rows: readonly ProductImportRow[] }) {
  return (
    <section className="fills flex flex-col">
      <div className="list-card card">
        <DataTable
          rows={rows}
          rowKey={({ rowNumber }) => String(rowNumber)}
          columns={[
            {
              key: 'action',
              header: 'الصف',
              width: 104,
              cell: ({ rowNumber, action }) => (
                <Badge tone={actions[action].tone}>
                  <span className="num">#{rowNumber}</span> {actions[action].label()}
                </Badge>
              ),
            },
            { key: 'row', header: 'المنتج', cell: (row) => <ImportPreviewRow row={row} /> },
          ]}
        />
      </div>
    </section>
  )
}

function ImportPreviewRow({ row }: { row: ProductImportRow }) {
  const { fields, stock, stockNow, known, warnings, errors, action } = row
  const { name, barcode, sell_price } = fields
  if (action === 'total') return <span className="text-secondary">صف إجمالي، لا يُستورد</span>
  // The file's price comes first, then the store's, then 0: null in the file and 12.5 in the store
  // shows 12.5. NaN is not nullish, so it passes through `??` and is held back by the check below.
  const price = sell_price ?? known?.sell_price ?? 0
  // A changed price is shown with its present value beside it. The plain selling price is left out
  // in that case, or it would stand there twice.
  const changed = prices.filter(({ field }) => changesPrice(row, field))
  return (
    <div className="flex min-w-0 flex-col py-0.5">
      <span className="font-semibold">
        {name ? <Name className="line-clamp-3 max-w-none whitespace-normal">{name}</Name> : '(بلا اسم)'}
      </span>
      <span className="flex flex-wrap gap-x-4 text-secondary text-xs">
        {known && name !== known.name && <Now>{`الاسم الآن ${known.name}`}</Now>}
        {barcode && <Detail label="باركود" value={barcode} />}
        {!changesPrice(row, 'sell_price') && !Number.isNaN(price) && (
          <Detail label={sellingPrice()} value={formatQtyCompact(price)} />
        )}
        {changed.map(({ field, label, now }) => (
          <Fragment key={field}>
            <Detail label={label()} value={priceText(fields[field])} />
            <Now>{now(priceText(known?.[field]))}</Now>
          </Fragment>
        ))}
        {stock !== null && !Number.isNaN(stock) && <Detail label="كمية" value={formatQtyCompact(stock)} />}
        {changesStock(row, 'set') && <Now>{`الرصيد الآن ${formatQtyCompact(stockNow)}`}</Now>}
        {warnings.map((warning) => (
          <span key={warning}>⚠ {warning}</span>
        ))}
      </span>
      {errors.length > 0 && <Reasons texts={errors} />}
    </div>
  )
}

const sellingPrice = () => withEnglish('بيع', 'Price')

/**
 * The order here is the order on the row. `as const` keeps each `field` a literal, so it can index
 * both the file's fields and the known product.
 */
const prices = [
  { field: 'sell_price', label: sellingPrice, now: (price: string) => `السعر الآن ${price}` },
  { field: 'cost_price', label: () => 'سعر الشراء', now: (price: string) => `سعر الشراء الآن ${price}` },
  { field: 'wholesale_price', label: () => 'سعر الجملة', now: (price: string) => `سعر الجملة الآن ${price}` },
] as const

/** Whole: of two prices that differ in the third decimal both must be seen. */
const priceText = (price: number | null | undefined) => (price == null ? '—' : String(round4(price)))

/** What the store has, beside what the file would make of it. */
const Now = ({ children }: { children: string }) => <span className="font-semibold text-ink">{children}</span>

/** Why a row is not written. */
export const Reasons = ({ texts }: { texts: readonly string[] }) => (
  <span className="whitespace-normal font-semibold text-danger text-xs">
    {texts.map((text, index) => (
      <span key={text}>
        {index > 0 && comma()}
        {text}
      </span>
    ))}
  </span>
)

/**
 * Takes text that is already formatted: `formatQtyCompact` for quantities and an unchanged selling
 * price, `priceText` for changed prices.
 */
const Detail = ({ label, value }: { label: string; value: string }) => (
  <span>
    {label}: <span className="num">{value}</span>
  </span>
)
