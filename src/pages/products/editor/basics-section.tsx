/*
 * Edits what identifies a product: name, barcode, category and, where the store's features include
 * it, the scientific name. Text fields bind to the form through form.field, while the barcode
 * generator and the category write with form.set. Extensions may add inputs of their own below;
 * they read the form in the shape of the saved columns and write back through editor.apply.
 */
import { useProductWord } from '#src/access/use-access.ts'
import { CategoryField } from '#src/domain/catalogue/category-field.tsx'
import { GenerateBarcode } from '#src/domain/catalogue/generate-barcode.tsx'
import { ExtensionSlot } from '#src/extensions/slot-host.tsx'
import { useHasSlot } from '#src/extensions/use-extensions.ts'
import { Card, SectionHeading } from '#src/ui/card.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { formToProductInput } from './product-form.ts'
import type { ProductEditorState } from './use-product-editor.ts'

export function BasicsSection({ editor }: { editor: ProductEditorState }) {
  // The product is null while a new one is being added, and extensions then get null as the
  // product id.
  const { form, features, product } = editor
  const term = useProductWord()
  // The slot is rendered only if something fills it. Its values are the columns as they would be
  // saved, with the form's attributes laid over them: keys that begin with two underscores, which
  // formToProductInput leaves out, reach the extensions this way. An attribute named like a column
  // would hide that column.
  const hasExtras = useHasSlot('product.formExtra')
  return (
    <Card className="flex flex-col gap-3 p-4">
      <SectionHeading level={2}>المعلومات الأساسية</SectionHeading>
      <div className="grid gap-3 xl:grid-cols-[1fr_1.4fr]">
        <TextField
          autoFocus
          autoComplete="off"
          label="اسم المنتج"
          placeholder={`مثال: ${term} جديد`}
          className="xl:col-span-2"
          {...form.field('name')}
        />
        <div className="flex min-w-0 items-start gap-1">
          <TextField
            ltr
            autoComplete="off"
            className="flex-1"
            label="الباركود"
            {...form.field('barcode')}
            // A scanner ends the code with Enter: the form is not complete by that.
            onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
          />
          <GenerateBarcode onCode={(barcode) => form.set({ barcode })} />
        </div>
        <CategoryField
          label="القسم"
          value={form.values.categoryId}
          onChange={(categoryId) => form.set({ categoryId })}
        />
        {features.scientificName && (
          <TextField
            label="الاسم العلمي / المادة الفعالة"
            className="xl:col-span-2"
            {...form.field('scientificName')}
          />
        )}
      </div>
      {hasExtras && (
        <ExtensionSlot
          name="product.formExtra"
          ctx={{
            productId: product?.id ?? null,
            values: { ...formToProductInput(form.values, editor.rules), ...form.values.extra },
            onChange: editor.apply,
          }}
        />
      )}
    </Card>
  )
}
