/*
 * Edits the ingredients of one dish in a dialog. `RecipeEditor` waits for a copy read after
 * opening and then mounts `RecipeForm`, which freezes that copy and works on lines whose
 * quantities are texts. On each draw the lines are parsed back into rows, from which cost and
 * margin follow at once. Saving sends the rows along with the frozen copy, so the server can tell
 * what was seen; deleting is the same call without rows.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { parseQuantity, quantityText } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { ProductPickerField } from '#src/domain/catalogue/product-picker-field.tsx'
import { productQueries } from '#src/domain/catalogue/refresh-products.ts'
import { Button } from '#src/ui/button.tsx'
import { FormDialog } from '#src/ui/form-dialog.tsx'
import { type LineColumn, LineTable } from '#src/ui/line-table.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, Notice } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { useLines } from '#src/ui/use-lines.ts'
import { componentCost, marginOf, marginTone, recipeCost } from './costing.ts'
import { type RecipeComponent, recipesService, useRecipeComponents } from './recipes.ts'

/**
 * `unit` may be missing, as not every place that opens the editor knows it; the hint about
 * quantities then leaves it out.
 */
export interface RecipeEditorProps {
  parent: { id: string; name: string; sell_price: number; unit?: string | null }
  onClose: () => void
}

/** What goes into one unit of a dish. */
export function RecipeEditor({ parent, onClose }: RecipeEditorProps) {
  // This query is stale at once, so mounting the editor reads again even when a copy is cached.
  // With a longer stale time no new read might come, and the test below would go on waiting.
  const query = useRecipeComponents(parent.id)
  // Saving makes the recipe equal to what is shown: an old copy would take back what somebody else has written.
  const [opened] = useState(() => Date.now())
  // Both sides are milliseconds since the epoch. With the editor opened at 5000, a copy read at
  // 4000 is passed over and one read at 5200 mounts the form. Later reads only raise the time, so
  // the form stays mounted and keeps what was typed.
  if (query.data && query.dataUpdatedAt >= opened) {
    return <RecipeForm parent={parent} stored={query.data} onClose={onClose} />
  }
  // The data is taken out of the query here, so that a cached copy does not count as loaded and
  // the body shows waiting or failure instead.
  return (
    <Modal
      open
      size="lg"
      title={<RecordTitle icon="menu_book" what="وصفة" name={`«${parent.name}»`} />}
      onClose={onClose}
    >
      <QueryBody query={{ ...query, data: undefined }}>{() => null}</QueryBody>
    </Modal>
  )
}

/**
 * As a number, a half-typed '0.' would turn into 0 under the user's fingers.
 */
type RecipeEditorRow = Omit<RecipeComponent, 'qty'> & { qty: string }

/** Numbers stay the texts that were typed, until the recipe is saved. */
const toEditorRows = (rows: readonly RecipeComponent[]): RecipeEditorRow[] =>
  rows.map((row) => ({ ...row, qty: quantityText(row.qty) }))

/**
 * A text that is no quantity counts as 0: it costs nothing and is dropped on saving.
 */
const rowOf = (line: RecipeEditorRow): RecipeComponent => ({ ...line, qty: parseQuantity(line.qty) ?? 0 })

interface RecipeFormProps extends RecipeEditorProps {
  stored: readonly RecipeComponent[]
}

function RecipeForm({ parent, stored: newest, onClose }: RecipeFormProps) {
  const api = useApi()
  const money = useMoney()
  // As the editor was opened on it: what is read again since, as after a lost connection, has nobody seen here.
  const [stored] = useState(newest)
  // Kept in state because it serves twice, as the first lines and as what `isSame` later compares
  // with; both must be the same list for as long as the form is open.
  const [start] = useState(() => toEditorRows(stored))
  const { lines, ...edit } = useLines<RecipeEditorRow>(start)
  const [isMissing, setMissing] = useState(false)
  // Cost, check and saving all use these parsed rows, so what is shown is also what is sent.
  const rows = lines.map(rowOf)
  const cost = recipeCost(rows)
  // For a price of 10 and 0.2 of an ingredient at 3.5, the cost is 0.7, the margin 9.3 and the
  // percent 93.
  const { margin, pct } = marginOf(parent.sell_price, cost)
  const tone = marginTone(pct)

  // Shared by saving and deleting, so both refresh the same queries and close the editor when
  // done. The product queries are among them, since a recipe bears on the product's figures too.
  const write = {
    // `stored` and not `newest` goes along as seen: passing a later copy would claim that the user
    // knew of changes never shown here.
    call: (next: readonly RecipeComponent[]) => recipesService.save(api, parent.id, next, stored),
    refresh: [['product_components'], ...productQueries],
    onDone: onClose,
  }
  const save = useAction({ ...write, success: 'تم حفظ الوصفة' })
  // Deleting is saving an empty list, and unlike saving it asks first.
  const remove = useAction({
    ...write,
    confirm: () => ({
      title: 'حذف الوصفة',
      body: `يُخصم «${parent.name}» بعدها من مخزونه مباشرة عند البيع.`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'حُذفت الوصفة',
  })

  // One quantity above zero is enough; other lines at zero do not stop the saving and are left out
  // of it. Without this test a form full of zeros would be sent as an empty list and delete the
  // recipe without the question.
  function check(): boolean {
    const hasAny = rows.some((row) => row.qty > 0)
    // Raised or cleared on each attempt, and cleared as well as soon as an ingredient is added or
    // changed.
    setMissing(!hasAny)
    return hasAny
  }

  // Deleting is offered only if the recipe had ingredients when opened. Either action makes the
  // form busy, so the two do not run side by side. The picker leaves out the dish itself, which
  // cannot be its own ingredient, and the products already listed, which would otherwise appear
  // twice.
  return (
    <FormDialog
      size="lg"
      title={
        <span className="flex min-w-0 items-center gap-3">
          <RecordTitle icon="menu_book" what="وصفة" name={`«${parent.name}»`} />
          <Badge>
            <span>سعر البيع</span> <span className="num">{money.number(parent.sell_price)}</span>
          </Badge>
        </span>
      }
      form={{ check, changed: !isSame(lines, start) }}
      busy={save.busy || remove.busy}
      submitLabel="حفظ الوصفة"
      onClose={onClose}
      onSubmit={() => save.run(rows)}
      actions={
        stored.length > 0 && (
          <Button
            variant="danger"
            className="me-auto"
            disabled={save.busy}
            loading={remove.busy}
            onClick={() => void remove.run([])}
          >
            حذف الوصفة
          </Button>
        )
      }
    >
      <p className="text-secondary text-sm">
        <span>الكميات لكل وحدة واحدة من الطبق</span>
        {parent.unit && (
          <>
            {' '}
            (<Name written>{parent.unit}</Name>)
          </>
        )}{' '}
        <span>— تُخصم من المخزون عند البيع وتُحسب منها تكلفة البند.</span>
      </p>
      <ProductPickerField
        autoFocus
        label="إضافة مكوّن"
        placeholder="الاسم أو الباركود"
        excludeIds={[parent.id, ...lines.map((line) => line.component_product_id)]}
        onPick={({ id, name, cost_price, unit, is_service }) => {
          setMissing(false)
          // The product's cost and unit are copied into the line, so the cost of the dish moves at
          // once without another read. A quantity of 1 makes the new line valid from the start.
          edit.add({ component_product_id: id, name, cost_price, unit, is_service, qty: '1' })
        }}
      />
      <LineTable
        label="المكوّنات"
        lines={lines}
        columns={columnsOf(money)}
        onChange={(key, patch) => {
          // Any edit takes the notice away, even one that mends nothing; the next submit checks
          // again.
          setMissing(false)
          edit.change(key, patch)
        }}
        onRemove={edit.remove}
        removeLabel="حذف المكوّن"
        empty="لا مكوّنات بعد — اختر الخامات (دقيق، جبن…) وكميتها"
      />
      {isMissing && <Notice kind="danger">أضِف مكوّناً واحداً على الأقل بكمية أكبر من صفر</Notice>}
      <div className="rounded-lg bg-surface-variant px-3 py-1.5">
        <SummaryRow bold label="تكلفة الطبق" value={money.format(cost)} />
        <SummaryRow
          label="الهامش"
          value={money.format(margin)}
          {...(tone === 'danger' && { tone: 'danger' as const })}
        />
        <SummaryRow label="نسبة الهامش" value={`${pct}%`} {...(tone !== 'success' && { tone })} />
      </div>
    </FormDialog>
  )
}

/**
 * Compares place by place, and quantities as typed: '1' and '1.0' count as a change, and so does
 * another order. The cost is not compared, as it is not edited here.
 */
const isSame = (lines: readonly RecipeEditorRow[], start: readonly RecipeEditorRow[]) =>
  lines.length === start.length &&
  lines.every(
    (line, place) =>
      line.component_product_id === start[place]?.component_product_id && line.qty === start[place]?.qty,
  )

const columnsOf = (money: MoneyFormatter): LineColumn<RecipeEditorRow>[] => [
  {
    key: 'name',
    head: 'المكوّن',
    width: 190,
    grow: 2,
    // A service is marked as such because its cost cell shows zero whatever its unit cost is.
    show: ({ name, cost_price, unit, is_service }) => (
      <span className="flex min-w-0 flex-col items-start">
        <Name className="font-semibold">{name}</Name>
        <span className="text-secondary text-xs">
          <span>تكلفة الوحدة</span> <span className="num">{money.number(cost_price)}</span>
          {unit && (
            <>
              {' / '}
              <Name written>{unit}</Name>
            </>
          )}
          {is_service && <span>{' · خدمة (بلا مخزون)'}</span>}
        </span>
      </span>
    ),
  },
  { key: 'qty', head: 'الكمية', width: 100, field: 'qty', kind: 'quantity' },
  {
    key: 'unit',
    head: 'الوحدة',
    width: 80,
    show: ({ unit }) => <Name written>{unit ?? 'وحدة'}</Name>,
  },
  {
    key: 'cost',
    head: 'التكلفة',
    width: 90,
    // Works from the typed text, so it follows each keystroke. The line's cost is not rounded
    // before formatting while the total rounds only its sum, so the lines as shown may differ
    // slightly from the total.
    show: (line) => <span className="num">{money.number(componentCost(rowOf(line)))}</span>,
  },
]
