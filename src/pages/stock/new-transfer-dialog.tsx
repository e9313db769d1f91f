/*
 * Drafts a transfer of several products from one branch to another. The branches and notes live in
 * the form, while the goods live in `useLines`; the two are tied together by the form key `lines`,
 * which carries the message about them and is set again on each edit so that an outdated message
 * goes. The source branch and the chosen products decide which balances are read, and these feed
 * both the table and the validator. Saving refreshes the stock queries and closes the dialog.
 */
import { useMemo } from 'react'
import { formatQtyCompact, parseQuantity } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { ProductPickerField } from '#src/domain/catalogue/product-picker-field.tsx'
import type { ProductRecord, UnitPack } from '#src/domain/catalogue/records.ts'
import { BranchField } from '#src/domain/stock/branch-field.tsx'
import { formatTransferQty } from '#src/domain/stock/transfer-rules.ts'
import {
  type StockTransferInput,
  stockTransfersApi,
  validateTransferLines,
} from '#src/domain/stock/transfers.ts'
import { stockQueries, useBranchBalances, useBranches } from '#src/domain/stock/use-stock.ts'
import { TextAreaField } from '#src/ui/fields.tsx'
import { type Form, FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { type LineColumn, LineTable } from '#src/ui/line-table.tsx'
import { Name } from '#src/ui/name.tsx'
import { EmptyState } from '#src/ui/states.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { useLines } from '#src/ui/use-lines.ts'
import { ErrorLine } from './error-line.tsx'

interface Line {
  product: ProductRecord
  /**
   * Text as typed; it is parsed for validation and again for saving.
   */
  qty: string
}

interface Values {
  from: string
  to: string
  notes: string
  /** Holds nothing: its message is about the lines. */
  lines: null
}

/** Writes a draft: the goods stay where they are until it is executed. */
export function NewTransferDialog({ onClose }: { onClose: () => void }) {
  const api = useApi()
  const branches = useBranches()
  const { lines, ...edit } = useLines<Line>()
  // Reads `lines` and, from further down, `balances` through the closure, so it judges the goods
  // of the latest render though they are no form values. It must not run before the render has
  // reached `balances`.
  const form: Form<Values> = useForm<Values>({ from: '', to: '', notes: '', lines: null }, ({ from, to }) => {
    const missing = 'اختر الفرع المصدر والفرع الهدف'
    // One message at a time: with both branches missing it goes to the source, and to the target
    // once the source is chosen.
    if (!from || !to) return from ? { to: missing } : { from: missing }
    if (from === to) return { to: 'لا يمكن التحويل إلى نفس الفرع' }
    if (lines.length === 0) return { lines: 'أضف صنفاً واحداً على الأقل' }
    // An unread balance counts as infinite, so no quantity exceeds it. A quantity that does not
    // parse is passed on as null for `validateTransferLines` to judge.
    return {
      lines: validateTransferLines(
        lines.map(({ product, qty }) => ({
          name: product.name,
          qty: parseQuantity(qty),
          // The server looks again in any case: a balance that could not be read is no reason to refuse.
          available: balances?.get(product.id) ?? Number.POSITIVE_INFINITY,
        })),
      ),
    }
  })
  const { from } = form.values
  // `from` is empty until a source is chosen. Adding or removing a product changes the list of ids
  // and so what is asked for.
  const balances = useBranchBalances(
    from,
    lines.map(({ product }) => product.id),
  ).data

  // Both dependencies are needed: `from` switches the heading and the figure, and `balances` fills
  // the figure in. Without the second, the cells would stay at `…`.
  const columns = useMemo(
    (): LineColumn<Line>[] => [
      {
        key: 'product',
        head: 'الصنف',
        width: 180,
        grow: 2,
        show: ({ product }) => <Name className="font-bold">{product.name}</Name>,
      },
      {
        key: 'held',
        head: from ? 'رصيد الفرع المصدر' : 'الرصيد الكلي',
        width: 150,
        grow: 1,
        // Without a source branch this shows the total stock of the product. With one it shows
        // what that branch holds, or `…` while there is no figure for the product, so that the
        // total is not mistaken for the branch balance.
        show: ({ product }) => {
          const held = balances?.get(product.id)
          return (
            <span className="text-secondary">
              <span className="num">
                {from
                  ? held === undefined
                    ? '…'
                    : formatTransferQty(held)
                  : formatQtyCompact(product.stock_qty)}
              </span>{' '}
              {product.unit}
            </span>
          )
        },
      },
      { key: 'qty', head: 'الكمية', width: 120, grow: 0, field: 'qty', kind: 'quantity' },
    ],
    [from, balances],
  )

  const create = useAction({
    call: (input: StockTransferInput, key) => stockTransfersApi.create(api, input, key),
    success: ({ transfer_number }) => `تم حفظ التحويل ${transfer_number} كمسودة`,
    refresh: stockQueries,
    onDone: onClose,
  })

  // Keeps one line per product. Picking or scanning a product again just warns and leaves its
  // quantity as it is; a further carton has to be typed into the line. A pack with a factor of 12
  // starts the line at 12, a pick without a pack at 1.
  function add(product: ProductRecord, pack?: UnitPack): void {
    if (lines.some((line) => line.product.id === product.id)) return void toast.warning('الصنف مضاف مسبقاً')
    // A carton that was scanned moves whole.
    edit.add({ product, qty: String(pack?.factor ?? 1) })
    form.set({ lines: null })
  }

  // Undefined while the branches are unread, which is why the dialog is also disabled on
  // `!branches.data`. With one branch it is true, and the empty state replaces the fields.
  const tooFew = branches.data && branches.data.length < 2
  // `changed` is widened by the lines, as the form alone does not see goods that were added
  // without touching a field.
  return (
    <FormDialog
      size="lg"
      title="تحويل مخزون جديد"
      submitLabel="حفظ كمسودة"
      form={{ ...form, changed: form.changed || lines.length > 0 }}
      busy={create.busy}
      disabled={tooFew || !branches.data}
      onClose={onClose}
      onSubmit={() =>
        create.run({
          fromBranchId: from,
          toBranchId: form.values.to,
          notes: form.values.notes.trim() || null,
          items: lines.map(({ product, qty }) => ({ product_id: product.id, qty: parseQuantity(qty) ?? 0 })),
        })
      }
    >
      {branches.error && <ErrorLine>تعذّر تحميل الفروع</ErrorLine>}
      {tooFew ? (
        <EmptyState
          icon="store"
          title="تحتاج فرعين على الأقل للتحويل"
          hint="أضف فرعاً أو مستودعاً من شاشة الفروع"
        />
      ) : (
        <>
          <div className="grid grid-cols-2 gap-3">
            <BranchField
              label="من فرع"
              placeholder="اختر"
              {...form.field('from')}
              // Another branch may hold enough, and be another than the goods go to.
              onChange={(event) => form.set({ from: event.target.value, to: form.values.to, lines: null })}
            />
            <BranchField label="إلى فرع" placeholder="اختر" {...form.field('to')} />
          </div>
          <ProductPickerField
            excludeServices
            label="أضف صنفاً للتحويل"
            placeholder="الاسم أو الباركود"
            onPick={add}
          />
          <LineTable
            label="أصناف التحويل"
            lines={lines}
            columns={columns}
            onChange={(key, patch) => {
              // The edit goes to the lines first; setting `lines` then drops a message that was
              // about the old quantities.
              edit.change(key, patch)
              form.set({ lines: null })
            }}
            onRemove={(key) => {
              edit.remove(key)
              form.set({ lines: null })
            }}
            removeLabel="إزالة"
            empty="لم تُضف أصناف بعد"
          />
          <ErrorLine>{form.errors.lines}</ErrorLine>
          <TextAreaField label="ملاحظات (اختياري)" rows={2} {...form.field('notes')} />
        </>
      )}
    </FormDialog>
  )
}
