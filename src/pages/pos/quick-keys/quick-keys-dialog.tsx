/*
 * Manages the list of pinned products in a modal: a picker adds one, and each row can be moved or
 * removed. useQuickKeys supplies the list and the three writes, and every write is wrapped in a
 * Change and run through one shared action. That action's busy flag therefore locks the buttons of
 * all rows while any change is being saved. The rows hold no state and report clicks through
 * callbacks.
 */
import { useMoney } from '#src/core/app-store.ts'
import { formatQty } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import { maxQuickKeys, type QuickKey } from '#src/domain/catalogue/quick-keys.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import { useQuickKeys } from '#src/domain/catalogue/use-quick-keys.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { ProductSearchPicker } from '#src/ui/product-picker.tsx'
import { EmptyState } from '#src/ui/states.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'

export interface QuickKeysDialogProps {
  onClose: () => void
  /** The pinned ones, by their ids. */
  products: ReadonlyMap<string, PosProduct>
}

/**
 * A write together with the text to report once it succeeds. Moves leave the text out, so the
 * success callback returns undefined for them.
 */
type Change = { save: () => Promise<void>; done?: string }

/** Pins, orders and removes the store's quick keys. */
export function QuickKeysDialog({ onClose, products }: QuickKeysDialogProps) {
  const api = useApi()
  const { keys, pin, unpin, move } = useQuickKeys()
  // The success text is read from the change that was run, not from the result of the save, so one
  // action can serve pinning, moving and removing.
  const change = useAction({ call: ({ save }: Change) => save(), success: (_saved, { done }) => done })

  function add(product: PosProduct): void {
    // Checked against the keys of the present render before anything is written: once the list
    // holds maxQuickKeys entries, a further pick only shows the warning.
    if (keys.length >= maxQuickKeys) toast.warning(`الحد الأقصى ${maxQuickKeys} مفتاحاً`)
    else void change.run({ save: () => pin(product.id), done: `ثُبِّت «${product.name}»` })
  }

  return (
    <Modal open onClose={onClose} title="المفاتيح السريعة" footer={<Button onClick={onClose}>إغلاق</Button>}>
      <p className="mb-3 text-secondary text-sm">
        {`الأصناف المثبَّتة تظهر شريطاً في أعلى لوحة الأصناف لكل أجهزة المتجر (حتى ${maxQuickKeys} صنفاً). نقرة واحدة تضيف الصنف إلى الفاتورة.`}
      </p>
      <ProductSearchPicker
        autoFocus
        label="تثبيت صنف — اكتب الاسم أو امسح الباركود"
        placeholder="بحث بالاسم أو الباركود"
        excludeIds={keys.map((key) => key.product_id)}
        source={{
          // The look-ups are handed over with the API client already bound, one each for a term, a
          // product's barcode and a unit's barcode.
          search: (term, limit) => posProductLookup.search(api, term, limit),
          byBarcode: (code) => posProductLookup.byBarcode(api, code),
          byUnitBarcode: (code) => posProductLookup.byUnitBarcode(api, code),
        }}
        onPick={add}
      />
      {keys.length === 0 && <EmptyState title="لا مفاتيح مثبَّتة بعد." />}
      <ol className="mt-3">
        {keys.map((key, index) => (
          <KeyRow
            key={key.product_id}
            place={index + 1}
            isLast={index === keys.length - 1}
            quickKey={key}
            product={products.get(key.product_id)}
            busy={change.busy}
            onMove={(step) => void change.run({ save: () => move(key.product_id, step) })}
            onRemove={(label) =>
              void change.run({ save: () => unpin(key.product_id), done: `أُزيل «${label}»` })
            }
          />
        ))}
      </ol>
    </Modal>
  )
}

interface KeyRowProps {
  /** Counted from 1. */
  place: number
  /**
   * Disables the down arrow, as place 1 disables the up arrow. A list with a single key has both
   * disabled.
   */
  isLast: boolean
  quickKey: QuickKey
  /**
   * Undefined when the caller's map has no entry for the pinned id. The row then leaves out price
   * and stock, but can still be moved and removed.
   */
  product: PosProduct | undefined
  busy: boolean
  /**
   * The up arrow sends -1 and the down arrow 1. The step is relative, so the row need not know its
   * neighbours.
   */
  onMove: (step: -1 | 1) => void
  onRemove: (label: string) => void
}

function KeyRow({ place, isLast, quickKey, product, busy, onMove, onRemove }: KeyRowProps) {
  const money = useMoney()
  // Falls back from the key's own label to the product's name and then to the id, so a row has
  // something to show even without its product. Only null and undefined fall through: an empty
  // label would be kept. The same text names the item in the button titles and in the notice after
  // removal.
  const label = quickKey.label ?? product?.name ?? quickKey.product_id
  return (
    <li className="flex min-h-12 items-center gap-1 border-border border-t py-1">
      <span className="num w-7 shrink-0 text-center text-secondary text-sm">{place}</span>
      <span className="flex min-w-0 flex-1 flex-col items-start">
        <Name className="font-semibold">{label}</Name>
        {product && (
          <span className="text-secondary text-xs">
            <span className="num">{money.format(product.sell_price)}</span>
            {' · '}
            {product.is_service ? (
              <span>خدمة</span>
            ) : (
              <>
                <span className="num">{formatQty(product.stock_qty)}</span> <span>{product.unit}</span>
              </>
            )}
          </span>
        )}
      </span>
      <IconButton
        icon="arrow_upward"
        title={`تحريك ${label} للأمام`}
        disabled={busy || place === 1}
        onClick={() => onMove(-1)}
      />
      <IconButton
        icon="arrow_downward"
        title={`تحريك ${label} للخلف`}
        disabled={busy || isLast}
        onClick={() => onMove(1)}
      />
      <IconButton
        icon="delete"
        tone="danger"
        title={`إزالة ${label}`}
        disabled={busy}
        onClick={() => onRemove(label)}
      />
    </li>
  )
}
