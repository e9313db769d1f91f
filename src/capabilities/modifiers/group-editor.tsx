/*
 * Edits one group of options, or makes a new one, in a single form. The group's name, limits and
 * active flag live in useForm, while its options are lines of text in useLines, so half-typed
 * numbers can stand until saving. Choosing a stock component goes through a second dialog: the
 * cell that asked is kept in state, and the pick is written back through that same cell.
 * Submitting turns the text into numbers and sends the group with its named options in one call,
 * then refreshes the group queries and closes.
 */
import { useMemo, useState } from 'react'
import { newId } from '#src/core/new-id.ts'
import { parseNumber, parseQuantity, quantityText } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { ModifierGroup } from '#src/domain/catalogue/modifiers.ts'
import type { PickerProduct } from '#src/domain/catalogue/records.ts'
import { usePickerProducts } from '#src/domain/catalogue/use-products.ts'
import { pricesBeforeTax, useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { type LineCell, type LineColumn, LineTable } from '#src/ui/line-table.tsx'
import { Name } from '#src/ui/name.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { ProductPickDialog } from '#src/ui/product-picker.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { useLines } from '#src/ui/use-lines.ts'
import { type ModifierGroupInput, modifierGroupsService, modifierQueries } from './groups.ts'

/**
 * One option as typed: numbers are kept as text and are parsed when the form is submitted.
 */
interface OptionLine {
  id: string
  name: string
  /** Signed. */
  price: string
  /**
   * Empty means that no stock component is used; saving turns it into null.
   */
  componentId: string
  componentQty: string
  isActive: boolean
}

/**
 * The line has its id from the start, and saving sends that id as the option's own. Each call
 * makes a new one, so two blank lines don't share an id.
 */
const emptyLine = (): OptionLine => ({
  id: newId(),
  name: '',
  price: '',
  componentId: '',
  componentQty: '1',
  isActive: true,
})

/**
 * A zero price becomes an empty field, which saving reads as 0 again. A group without options,
 * like a new group, starts with one blank line, so the table isn't empty.
 */
const linesOf = (group: ModifierGroup | null): OptionLine[] =>
  group && group.modifier_options.length > 0
    ? group.modifier_options.map((option) => ({
        id: option.id,
        name: option.name,
        price: option.price_delta === 0 ? '' : String(option.price_delta),
        componentId: option.component_product_id ?? '',
        componentQty: quantityText(option.component_qty),
        isActive: option.is_active,
      }))
    : [emptyLine()]

export interface ModifierGroupEditorProps {
  /** Null makes a new one. */
  group: ModifierGroup | null
  onClose: () => void
}

/**
 * ModifierGroupForm stands further down; as a function declaration it is hoisted and can be passed
 * here already.
 */
export const ModifierGroupEditor = openedAnew('group', modifierGroupsService.group, ModifierGroupForm)

function ModifierGroupForm({ group, onClose }: ModifierGroupEditorProps) {
  const api = useApi()
  const { beforeTax } = useTaxWords()
  const products = usePickerProducts()
  // Kept in state so that the starting lines are built once. Built on each render, a blank line
  // would get a new id each time and the comparison for changes would find a difference that
  // nobody typed.
  const [start] = useState(() => linesOf(group))
  const { lines, ...edit } = useLines<OptionLine>(start)
  /** The option whose stock component is being chosen. */
  const [picking, setPicking] = useState<LineCell<OptionLine> | null>(null)
  // A line with a blank name is neither saved nor counted as an option, whatever its other cells
  // hold.
  const named = lines.filter((line) => line.name.trim() !== '')
  // The limits are compared as they would be saved, not as text: "10" against "9" is refused, as
  // 10 is more than 9. Equal limits pass and mean an exact number of choices.
  const form = useForm(
    {
      name: group?.name ?? '',
      least: String(group?.min_select ?? 0),
      most: String(group?.max_select ?? 1),
      isActive: group?.is_active ?? true,
      /** Holds nothing: its message is about the options. */
      options: null as null,
    },
    (values) => ({
      name: !values.name.trim() && 'اسم المجموعة مطلوب',
      least: leastOf(values.least) > mostOf(values.most) && 'الحد الأدنى يجب ألا يتجاوز الأقصى',
      options: named.length === 0 && 'أضِف خياراً واحداً على الأقل',
    }),
  )
  // The form doesn't hold the lines, so they are compared here as JSON. The key that useLines
  // gives each line is dropped first, since the starting lines have none. Order counts too, and so
  // does an added line that is still blank.
  const isChanged =
    form.changed || JSON.stringify(lines.map(({ key: _, ...line }) => line)) !== JSON.stringify(start)

  const save = useAction({
    // An existing group is saved under its own id. A new one takes the key that the action hands
    // over, and the service treats an id that is not known yet as a new group.
    call: (input: ModifierGroupInput, key) => modifierGroupsService.saveGroup(api, group?.id ?? key, input),
    success: group ? 'تم حفظ المجموعة' : 'تم إنشاء المجموعة',
    refresh: modifierQueries,
    onDone: onClose,
  })

  // An empty map until the products are read; a cell then shows a general label in place of the
  // name.
  const names = useMemo(() => new Map(products.data?.map(({ id, name }) => [id, name])), [products.data])
  // Rebuilt just when the names change. The setter used inside is stable in React, so it needs no
  // place among the dependencies.
  const columns = useMemo(
    (): LineColumn<OptionLine>[] => [
      { key: 'name', head: 'الاسم', width: 150, grow: 2, field: 'name', placeholder: () => 'جبن إضافي' },
      { key: 'price', head: 'فرق السعر', width: 100, field: 'price', kind: 'amount', placeholder: () => '0' },
      {
        key: 'component',
        head: 'مكوّن مخزون',
        width: 190,
        grow: 2,
        // The whole cell is kept, not just the line's id, because its change method later writes
        // the picked product into this line.
        edit: (line, cell) => (
          <ComponentCell
            line={line}
            name={names.get(line.componentId)}
            cell={cell}
            onPick={() => setPicking(cell)}
          />
        ),
      },
      {
        key: 'qty',
        head: 'كمية المكوّن',
        width: 100,
        field: 'componentQty',
        kind: 'quantity',
        // A quantity has a meaning just with a component. The text typed before stays in the line
        // when the component is taken away.
        disabled: (line) => !line.componentId,
      },
    ],
    [names],
  )

  // Text becomes numbers on submit: a price that can't be read is saved as 0, and a quantity that
  // is unreadable or 0 as 1. Options go out in the order of the lines, which is how their order
  // reaches the service.
  return (
    <FormDialog
      size="lg"
      title={group ? 'تعديل مجموعة الإضافات' : 'مجموعة إضافات جديدة'}
      form={{ ...form, changed: isChanged }}
      busy={save.busy}
      onClose={onClose}
      onSubmit={() =>
        save.run({
          name: form.values.name.trim(),
          min_select: leastOf(form.values.least),
          max_select: mostOf(form.values.most),
          is_active: form.values.isActive,
          options: named.map((line) => ({
            id: line.id,
            name: line.name.trim(),
            price_delta: parseNumber(line.price) ?? 0,
            component_product_id: line.componentId || null,
            component_qty: parseQuantity(line.componentQty) || 1,
            is_active: line.isActive,
          })),
        })
      }
    >
      <div className="field-row gap-3 sm:grid-cols-[2fr_1fr_1fr]">
        <TextField
          autoFocus
          label="اسم المجموعة"
          placeholder="مثال: الإضافات، الحجم، درجة الطهي"
          {...form.field('name')}
        />
        <TextField ltr inputMode="numeric" label="أدنى اختيار" hint="0 = اختياري" {...form.field('least')} />
        <TextField
          ltr
          inputMode="numeric"
          label="أقصى اختيار"
          hint="1 = خيار واحد (راديو)"
          {...form.field('most')}
        />
      </div>
      <ToggleSwitch label="مجموعة نشطة" {...form.toggle('isActive')} />
      <LineTable
        label="الخيارات"
        lines={lines}
        columns={columns}
        leastLines={1}
        onChange={(key, patch) => {
          // The message about missing options belongs to the form's options field, which has no
          // input of its own. Setting that field on each edit of a line tells the form that its
          // subject has changed.
          edit.change(key, patch)
          form.set({ options: null })
        }}
        onRemove={edit.remove}
        removeLabel="حذف الخيار"
        onAdd={() => edit.add(emptyLine())}
      />
      {beforeTax && <p className="text-hint text-xs">{pricesBeforeTax}</p>}
      {form.errors.options && <Notice kind="danger">{form.errors.options}</Notice>}
      <Button size="sm" icon="add" className="self-start" onClick={() => edit.add(emptyLine())}>
        خيار
      </Button>
      <ProductPickDialog<PickerProduct>
        open={picking !== null}
        products={products.data ?? []}
        loading={products.isPending}
        onClose={() => setPicking(null)}
        onPick={({ id }) => {
          // The cell must be used before the state is cleared, which also closes the picker.
          picking?.change({ componentId: id })
          setPicking(null)
        }}
      />
    </FormDialog>
  )
}

/**
 * Whole and not negative: "2.6" gives 3, "-1" gives 0, and text without a number gives 0, which
 * makes the group optional.
 */
const leastOf = (text: string) => Math.max(0, Math.round(parseNumber(text) ?? 0))
/**
 * At least 1, so a group can't be saved with no choice allowed: "0" gives 1, as does text without
 * a number.
 */
const mostOf = (text: string) => Math.max(1, Math.round(parseNumber(text) ?? 1))

interface ComponentCellProps {
  line: OptionLine
  /** Unknown while the products are read, and of one that is no longer sold. */
  name: string | undefined
  /**
   * The table's handle on this cell; it gives the label and writes changes to the line.
   */
  cell: LineCell<OptionLine>
  onPick: () => void
}

/**
 * A button that opens the picker, with a second one to clear the component once it is set. A
 * component whose name is unknown still gets a label of its own, so it doesn't look like an unset
 * one.
 */
function ComponentCell({ line, name, cell, onPick }: ComponentCellProps) {
  return (
    <span className="flex items-center gap-1">
      <button
        type="button"
        title="مكوّن يُخصم من المخزون عند اختيار هذا الخيار (اختياري)"
        aria-label={cell.label}
        onClick={onPick}
        className={classNames('field flex items-center gap-1.5 text-start', !line.componentId && 'text-hint')}
      >
        <Icon name="inventory_2" size={14} className="shrink-0" />
        {name ? (
          <Name>{name}</Name>
        ) : (
          <span className="truncate">{line.componentId ? 'مكوّن مخزون' : 'اختياري'}</span>
        )}
      </button>
      {line.componentId && (
        <IconButton icon="close" title="إزالة المكوّن" onClick={() => cell.change({ componentId: '' })} />
      )}
    </span>
  )
}
