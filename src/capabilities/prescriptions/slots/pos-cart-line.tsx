/*
 * Puts two tools on a cart line: one writes the dosage into the line's `meta`, the other offers
 * products with the same scientific name. A single piece of state says which dialog is open, and a
 * dialog is mounted only while it is, so it starts afresh from the line each time. The dosage goes
 * back through `patchLine` and then shows as the tool's label. An alternative goes to the cart
 * through `addProduct`, and nothing here takes the original line out.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatQty } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { readMedicalAttrs } from '#src/domain/catalogue/medical.ts'
import { posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import { isAlwaysThere, type PosProduct } from '#src/domain/catalogue/records.ts'
import type { CartLineContext, SlotProps } from '#src/extensions/slots.ts'
import { Button } from '#src/ui/button.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { FormDialog } from '#src/ui/form-dialog.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { LineTool } from '#src/ui/line-tool.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { InOrder, Name } from '#src/ui/name.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { useCartPrescription } from '../cart-prescription.ts'

type LineProps = { ctx: CartLineContext; onClose: () => void }

/**
 * A dosage that is not text counts as none, and so does one made of spaces.
 */
const dosageOf = ({ meta }: CartLineContext['line']): string =>
  typeof meta.dosage === 'string' ? meta.dosage.trim() : ''

/** How a medicine is taken, and what there is in its place. */
export default function RxCartLineTools({ ctx }: SlotProps<'pos.cartLine'>) {
  const { line, compact } = ctx
  // One value instead of two flags, so the two dialogs cannot be open together.
  const [open, setOpen] = useState<'dosage' | 'alternatives' | null>(null)
  const dosage = dosageOf(line)
  // A written dosage comes first: once there is one, the tool turns to its success look even for a
  // medicine that needs a prescription. This changes only the label and the tone and blocks
  // nothing.
  const needsPrescription = !dosage && readMedicalAttrs(line.attrs).rx_required
  const close = () => setOpen(null)
  return (
    <>
      <LineTool
        icon="medication"
        label={
          dosage ? <InOrder>{shortened(dosage)}</InOrder> : needsPrescription ? 'الجرعة · وصفة' : 'الجرعة'
        }
        tone={dosage ? 'success' : needsPrescription ? 'warning' : undefined}
        touch={compact}
        onClick={() => setOpen('dosage')}
      />
      <LineTool icon="swap_horiz" label="بدائل" touch={compact} onClick={() => setOpen('alternatives')} />
      {open === 'dosage' && <DosageDialog ctx={ctx} onClose={close} />}
      {open === 'alternatives' && <AlternativesDialog ctx={ctx} onClose={close} />}
    </>
  )
}

/**
 * Spreading splits the text by code points, so a surrogate pair is not cut in half. A text of 14
 * stays whole; one of 15 becomes its first 14 and an ellipsis.
 */
const shortened = (text: string) => ([...text].length > 14 ? `${[...text].slice(0, 14).join('')}…` : text)

function DosageDialog({ ctx: { line, patchLine }, onClose }: LineProps) {
  // Looked up by product and not by line, so two lines of one product are offered the same
  // prescribed dosage.
  const prescribed = useCartPrescription()?.dosages[line.productId]
  const { default_dosage: usual } = readMedicalAttrs(line.attrs)
  // The first that is not empty wins: the line's own dosage, then the prescribed one, then the
  // product's usual one. It is read once on mounting, so a change of prescription while the dialog
  // is open leaves the typed text alone.
  const [start] = useState(dosageOf(line) || prescribed || usual || '')
  const [text, setText] = useState(start)
  return (
    <FormDialog
      size="sm"
      title={`الجرعة — ${line.productName}`}
      onClose={onClose}
      onSubmit={() => {
        // A suggested dosage reaches the line only here, on submitting. An emptied field is
        // written as null, which `dosageOf` reads as no dosage.
        patchLine({ meta: { dosage: text.trim() || null } })
        onClose()
      }}
    >
      <TextField
        autoFocus
        aria-label="الجرعة"
        placeholder="مثال: حبة كل 8 ساعات — 5 أيام"
        value={text}
        onChange={({ target }) => setText(target.value)}
      />
      {usual && text.trim() !== usual && (
        <Button size="sm" className="self-start" onClick={() => setText(usual)}>
          <span>الافتراضي:</span> <Name>{usual}</Name>
        </Button>
      )}
    </FormDialog>
  )
}

type Alternatives = { ingredient: string; products: PosProduct[] }

function AlternativesDialog({ ctx: { line, addProduct }, onClose }: LineProps) {
  const api = useApi()
  const money = useMoney()
  const query = useQuery({
    queryKey: ['products', { alternativesOf: line.productId }],
    // The reads run one after the other because the second needs the ingredient found by the
    // first. The ingredient is returned with the products since an empty list picks its message by
    // it: no alternatives, or no scientific name to search by.
    async queryFn(): Promise<Alternatives> {
      const [product] = await posProductLookup.byIds(api, [line.productId])
      const ingredient = product?.scientific_name?.trim() ?? ''
      return {
        ingredient,
        products: await posProductLookup.byScientificName(api, ingredient, line.productId),
      }
    },
    staleTime: 60_000,
    networkMode: 'always',
  })
  return (
    <Modal
      open
      onClose={onClose}
      title={`بدائل «${line.productName}»`}
      footer={<Button onClick={onClose}>إغلاق</Button>}
    >
      <QueryBody query={query}>
        {({ ingredient, products }) =>
          products.length === 0 ? (
            <p className="py-6 text-center text-hint text-sm">
              {ingredient
                ? `لا بدائل بنفس المادة الفعّالة (${ingredient})`
                : 'لا اسم علمي لهذا الصنف — أضِفه في نموذج المنتج لعرض البدائل'}
            </p>
          ) : (
            <>
              <ul className="flex flex-col gap-1.5">
                {products.map((product) => {
                  // Stock matters only for a product that is not always there: 0 or less disables
                  // its button, while 0.5 still lets it be added.
                  const isThere = isAlwaysThere(product) || product.stock_qty > 0
                  return (
                    <li key={product.id}>
                      <button
                        type="button"
                        disabled={!isThere}
                        title={isThere ? 'إضافة البديل إلى الفاتورة' : 'نفد من المخزون'}
                        onClick={() => {
                          // Adds a quantity of one and closes at once, so a second alternative
                          // means opening the dialog again.
                          addProduct(product.id, 1)
                          onClose()
                        }}
                        className="flex min-h-13 w-full items-center gap-3 rounded-lg border border-border px-3 py-1.5 text-start text-sm hover:border-accent-ink disabled:opacity-60"
                      >
                        <span className="flex min-w-0 flex-1 flex-col items-start">
                          <Name className="font-semibold">{product.name}</Name>
                          <Name className="text-secondary text-xs">{ingredient}</Name>
                        </span>
                        <Stock product={product} />
                        <b className="num">{money.format(product.sell_price)}</b>
                        <Icon name="add" size={18} />
                      </button>
                    </li>
                  )
                })}
              </ul>
              <p className="pt-3 text-secondary text-xs">اضغط البديل لإضافته إلى الفاتورة</p>
            </>
          )
        }
      </QueryBody>
    </Modal>
  )
}

/**
 * A service is told apart before its stock is looked at; otherwise one with a stock of 0 would
 * read as sold out.
 */
function Stock({ product }: { product: PosProduct }) {
  if (product.is_service) return <span className="text-secondary text-xs">خدمة</span>
  if (product.stock_qty <= 0) return <span className="font-semibold text-danger text-xs">نفد</span>
  return (
    <span className="text-secondary text-xs">
      <span className="num">{formatQty(product.stock_qty)}</span> <Name written>{product.unit}</Name>
    </span>
  )
}
