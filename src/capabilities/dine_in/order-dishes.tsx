/*
 * Lists the dishes of an order by course and lets a waiter add, step, change, annotate or remove
 * them while the order is open. Its writes, except firing a course, run through one action in
 * OrderDishes, which also closes whichever dialog is open once it is done. Adding goes from the
 * product picker, through the options dialog if the dish has options, to that action. A ref
 * remembers the last dish added, so that a repeated press can be told from a wish for one more.
 * Firing a course is handed to the parent.
 */
import { useRef, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatQty } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { priceWithoutOptions } from '#src/domain/catalogue/modifier-choices.ts'
import {
  type ModifierChoice,
  modifierOptionText,
  readModifierChoices,
} from '#src/domain/catalogue/modifiers.ts'
import { ModifiersDialog } from '#src/domain/catalogue/modifiers-dialog.tsx'
import type { PickerProduct } from '#src/domain/catalogue/records.ts'
import { useDishModifiers } from '#src/domain/catalogue/use-dish-modifiers.ts'
import { usePickerProducts } from '#src/domain/catalogue/use-products.ts'
import {
  byCourse,
  courseLabel,
  type DineOrder,
  type DineOrderItem,
  dishStates,
} from '#src/domain/orders/records.ts'
import { crumb } from '#src/domain/orders/sold-dishes.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { ProductPickDialog } from '#src/ui/product-picker.tsx'
import { EmptyState } from '#src/ui/states.tsx'
import { Stepper } from '#src/ui/stepper.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { diningService, type OrderChanges, orderQueries } from './dining-service.ts'

interface OrderDishesProps {
  order: DineOrder
  isOpen: boolean
  /** The course that can be sent once more, although nothing of it waits. */
  unanswered: number | null
  /** Sends a course to the kitchen. */
  onFire: (course: number) => void
}

/**
 * One dialog at a time. 'options' belongs to a product that isn't on the order yet, 'change' to a
 * line that already is.
 */
type OpenDialog =
  | { kind: 'pick' }
  | { kind: 'options'; product: PickerProduct }
  | { kind: 'change' | 'note'; item: DineOrderItem }
  | null

/**
 * The values are strings because a select works with strings; they are turned back into numbers
 * where a dish is written.
 */
const courses = [1, 2, 3, 4].map((course) => ({ value: String(course), label: courseLabel(course) }))

/** The course that the next dishes go to; it stays from one order to the next. */
let lastCourse = '1'

/** The dishes in the order in which they are served, and everything that a waiter does with them. */
export function OrderDishes({ order, isOpen, unanswered, onFire }: OrderDishesProps) {
  const api = useApi()
  const products = usePickerProducts()
  // Modifier groups by product id. A product that is missing here has no options and is added
  // without a further dialog.
  const dishes = useDishModifiers()
  const [course, setCourse] = useState(lastCourse)
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)

  // `pressed` is the key of the last add, which is also the id of its dish; `seen` is that id once
  // the dish has turned up on the order. Nothing on screen depends on them, so a ref will do.
  const lastDish = useRef({ pressed: '', seen: '' })
  const pick = () => {
    const { pressed } = lastDish.current
    // The first add goes out with an empty `seen`. If its dish k1 is on the order when the picker
    // opens again, `seen` becomes k1, and picking the same product makes a different call, so a
    // second one. If k1 isn't there, the same pick repeats the same call.
    if (order.order_items.some(({ id }) => id === pressed)) lastDish.current.seen = pressed
    setDialog({ kind: 'pick' })
  }

  // Steps carry `seen` as well, as the quantity on screen: +1 at 2 and then +1 at 3 are two
  // different calls, while +1 pressed again at 2 is the same one.
  const change = useAction({
    // A new dish is called by the press: sent again after a lost answer, it is cooked once. Whoever has `seen` in the order what
    // that press did means one more.
    call: ({ seen: _, add = [], ...changes }: OrderChanges & { seen?: string | number }, key) => {
      // The key is remembered before the request is sent, so that it is known even if no answer
      // comes. `seen` is taken out above and doesn't reach the service.
      if (add.length > 0) lastDish.current.pressed = key
      // The key becomes the id of the dish. That works because add() passes one dish at a time;
      // two in one call would get the same id.
      const dishes = add.map((dish) => ({ id: key, ...dish }))
      return diningService.change(api, order.id, { ...changes, add: dishes }, key)
    },
    refresh: orderQueries,
    onDone: close,
  })
  // Takes the course chosen in the select at that moment. An empty note is stored as null, and
  // without choices the meta stays an empty object.
  const add = (product: PickerProduct, choices: readonly ModifierChoice[] = [], notes = '') =>
    void change.run({
      seen: lastDish.current.seen,
      add: [
        {
          product_id: product.id,
          product_name: product.name,
          notes: notes || null,
          course: Number(course),
          meta: choices.length > 0 ? { modifiers: choices } : {},
        },
      ],
    })

  const groups = byCourse(order.order_items)
  // Headings are left out only when there is nothing beyond course 1. Dishes in course 2 alone do
  // get one, and with it the button that fires the course.
  const isHeaded = groups.length > 1 || groups.some(([number]) => number > 1)
  return (
    <section className="flex flex-col gap-2">
      <SectionTitle
        action={
          isOpen && (
            <span className="flex items-center gap-2 max-sm:-ms-3 max-sm:flex-1">
              <SelectField
                className="min-w-0 flex-1"
                aria-label="المرحلة"
                value={course}
                options={courses}
                onChange={(event) => {
                  // Both are needed: the state redraws the select, and the module variable gives
                  // the next order its starting course.
                  lastCourse = event.target.value
                  setCourse(lastCourse)
                }}
              />
              <Button variant="primary" icon="add" onClick={pick}>
                إضافة صنف
              </Button>
            </span>
          )
        }
      >
        <span className="max-sm:sr-only">الأصناف</span>
      </SectionTitle>
      {groups.length === 0 && <EmptyState icon="restaurant_menu" title="لا توجد أصناف بعد" />}
      {groups.map(([number, items]) => {
        // The button counts the dishes that wait. For an unanswered course where none waits it
        // counts them all: 3 dishes with 0 pending show 3.
        const waiting = items.filter((item) => item.status === 'pending').length
        return (
          <div key={number} className="flex flex-col">
            {isHeaded && (
              <div className="flex min-h-10 items-center justify-between gap-2 border-border border-b">
                <h4 className="font-bold text-primary-ink text-sm">{courseLabel(number)}</h4>
                {isOpen && (waiting > 0 || unanswered === number) && (
                  <Button size="sm" icon="send" disabled={change.busy} onClick={() => onFire(number)}>
                    {`إطلاق المرحلة (${waiting || items.length})`}
                  </Button>
                )}
              </div>
            )}
            <ul className="flex flex-col divide-y divide-border">
              {items.map((item) => (
                <DishRow
                  key={item.id}
                  item={item}
                  isOpen={isOpen}
                  busy={change.busy}
                  hasOptions={item.product_id !== null && dishes.has(item.product_id)}
                  onStep={(by) => void change.run({ seen: item.quantity, change: [{ id: item.id, by }] })}
                  onOptions={() => setDialog({ kind: 'change', item })}
                  onNote={() => setDialog({ kind: 'note', item })}
                  onRemove={() => void change.run({ remove: [item.id] })}
                />
              ))}
            </ul>
          </div>
        )
      })}
      {dialog?.kind === 'pick' && (
        <ProductPickDialog
          open
          products={products.data ?? []}
          loading={products.isLoading}
          onClose={close}
          onPick={(product) => {
            // A dish with options only moves on to the next dialog here; nothing is written until
            // its choices are confirmed. Any other dish is written at once, and the picker stays
            // until the action is done.
            if (dishes.has(product.id)) setDialog({ kind: 'options', product })
            else add(product)
          }}
        />
      )}
      {dialog?.kind === 'options' && (
        <ModifiersDialog
          product={dialog.product}
          groups={dishes.get(dialog.product.id) ?? []}
          basePrice={dialog.product.sell_price}
          busy={change.busy}
          onClose={close}
          onConfirm={(choices, note) => add(dialog.product, choices, note.trim())}
        />
      )}
      {dialog?.kind === 'change' && (
        <ChangeOptions item={dialog.item} busy={change.busy} onClose={close} onChange={change.run} />
      )}
      {dialog?.kind === 'note' && (
        <NoteDialog item={dialog.item} busy={change.busy} onClose={close} onChange={change.run} />
      )}
    </section>
  )
}

interface DishRowProps {
  item: DineOrderItem
  isOpen: boolean
  busy: boolean
  hasOptions: boolean
  /**
   * A difference, not the new quantity: going from 2 to 5 passes 3.
   */
  onStep: (by: number) => void
  onOptions: () => void
  onNote: () => void
  onRemove: () => void
}

/**
 * One line of the order. A paid line, or one on a closed order, is shown without controls. A
 * partly paid line keeps its note button and stepper but can neither change options nor be
 * removed. The stepper stops at the paid quantity, so 3 with 2 paid goes down to 2, and it doesn't
 * go below 1, since removing has its own button.
 */
function DishRow({ item, isOpen, busy, hasOptions, onStep, onOptions, onNote, onRemove }: DishRowProps) {
  const money = useMoney()
  // Quantities can be fractions, so a rest no larger than a crumb counts as nothing left. With 3
  // ordered, 3 paid is paid and 1 paid is partly paid.
  const isPaid = item.quantity - item.paid_qty <= crumb
  const isPartlyPaid = !isPaid && item.paid_qty > 0
  const options = readModifierChoices(item.meta).map((choice) => modifierOptionText(choice))
  // Appears in the badge of a paid line; a line without a number gets the bare badge.
  const invoice = item.meta.invoice_number ?? ''
  return (
    <li className="flex flex-wrap items-center gap-x-3 gap-y-1 py-2">
      <span className="flex min-w-40 flex-1 flex-col items-start gap-0.5">
        <span className="flex max-w-full items-center gap-2">
          <Name joined className={classNames('name-lines min-w-0 font-bold', isPaid && 'text-secondary')}>
            {item.product_name}
          </Name>
          {isPaid ? (
            <Badge tone="success">
              <span>مفوتر</span> <span className="num">{String(invoice)}</span>
            </Badge>
          ) : (
            <Badge {...dishStates.badge(item.status)} />
          )}
          {isPartlyPaid && (
            <Badge tone="success">{`دُفع ${formatQty(item.paid_qty)} من ${formatQty(item.quantity)}`}</Badge>
          )}
        </span>
        {(options.length > 0 || item.notes) && (
          <Name joined className="name-lines text-secondary text-xs">
            {[...options, item.notes].filter(Boolean).join(' · ')}
          </Name>
        )}
      </span>
      <span className="ms-auto flex items-center gap-2">
        {isOpen && !isPaid && (
          <>
            {hasOptions && !isPartlyPaid && (
              <IconButton icon="tune" title="إضافات" disabled={busy} onClick={onOptions} />
            )}
            <IconButton icon="edit" title="ملاحظة" disabled={busy} onClick={onNote} />
            <IconButton
              icon="trash"
              title="حذف"
              tone="danger"
              disabled={busy || isPartlyPaid}
              onClick={onRemove}
            />
          </>
        )}
        {isOpen && !isPaid ? (
          <Stepper
            label="الكمية"
            value={item.quantity}
            min={Math.max(1, item.paid_qty)}
            disabled={busy}
            onChange={(quantity) => onStep(quantity - item.quantity)}
          />
        ) : (
          <span className="num font-bold">×{formatQty(item.quantity)}</span>
        )}
        <b className="num min-w-16 text-end">{money.number(item.quantity * item.unit_price)}</b>
      </span>
    </li>
  )
}

interface ItemDialogProps {
  item: DineOrderItem
  busy: boolean
  onClose: () => void
  /**
   * The result isn't used. Closing is left to the shared action in OrderDishes, so neither dialog
   * closes itself on submit.
   */
  onChange: (changes: OrderChanges) => unknown
}

/**
 * Changes the options and note of a line that is already on the order. The base price is derived
 * from the line's own price and options, not from the product's present price in the catalogue.
 */
function ChangeOptions({ item, busy, onClose, onChange }: ItemDialogProps) {
  const dishes = useDishModifiers()
  const line = { meta: item.meta, unitPrice: item.unit_price }
  return (
    <ModifiersDialog
      product={{ name: item.product_name }}
      groups={dishes.get(item.product_id ?? '') ?? []}
      basePrice={priceWithoutOptions(line)}
      line={{ meta: item.meta, note: item.notes }}
      busy={busy}
      onClose={onClose}
      onConfirm={(choices, note) =>
        onChange({
          change: [{ id: item.id, notes: note.trim() || null, meta: { modifiers: choices } }],
        })
      }
    />
  )
}

/**
 * Moves a dish to another course as well as changing its note. Both values are sent even if just
 * one was touched, and a blank note is stored as null.
 */
function NoteDialog({ item, busy, onClose, onChange }: ItemDialogProps) {
  const form = useForm({ notes: item.notes ?? '', course: String(item.course) })
  const { notes, course } = form.values
  return (
    <FormDialog
      size="sm"
      title="ملاحظة الصنف"
      form={form}
      busy={busy}
      onClose={onClose}
      onSubmit={() =>
        onChange({ change: [{ id: item.id, notes: notes.trim() || null, course: Number(course) }] })
      }
    >
      <TextField autoFocus label="ملاحظة" placeholder="مثال: بدون بصل" {...form.field('notes')} />
      <SelectField label="المرحلة" options={courses} {...form.field('course')} />
    </FormDialog>
  )
}
