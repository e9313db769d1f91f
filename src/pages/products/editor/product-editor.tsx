/*
 * Decides whether a product is added or edited, loads the one to be edited, and runs the form
 * around the sections. The sections share one editor object, which holds the form state and is
 * handed on to saving. A submit passes through several checks in a fixed order, and the first one
 * that fails moves the focus or shows a message instead of saving. After a save the page goes back
 * to the list or starts over with an empty form.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { useNavigate, useParams } from 'react-router'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import { useProduct } from '#src/domain/catalogue/use-products.ts'
import { Button } from '#src/ui/button.tsx'
import { Card, Page, PageHeader } from '#src/ui/card.tsx'
import { firstUnread, goToField } from '#src/ui/first-unread.ts'
import { NoticeBox } from '#src/ui/notice.tsx'
import { QueryLoadState } from '#src/ui/query-state.tsx'
import { EmptyState, ErrorState } from '#src/ui/states.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useUnsaved } from '#src/ui/unsaved.ts'
import { AdvancedSection } from './advanced-section.tsx'
import { BasicsSection } from './basics-section.tsx'
import { PricesSection } from './prices-section.tsx'
import { StockSection } from './stock-section.tsx'
import { useProductEditor } from './use-product-editor.ts'
import { useSaveProduct } from './use-save-product.ts'
import { VariantPanel } from './variant-panel.tsx'

/** Adds a product, or edits the one that the address names. */
export function ProductEditor() {
  const { id } = useParams()
  // The key remounts the editor when the address names another product; otherwise the product kept
  // in its state would stay on screen under the new id.
  return id ? <LoadedEditor key={id} id={id} /> : <EditorForm product={null} />
}

function LoadedEditor({ id }: { id: string }) {
  const query = useProduct(id)
  // Kept as it was first loaded: what comes in later must neither replace what is being typed, nor move the stock that
  // a typed quantity is compared with.
  const [product, setProduct] = useState<ProductRecord | null>(null)
  // A stored copy may be older than the last sale.
  if (!product && query.data && query.fetchStatus !== 'fetching') setProduct(query.data)
  // Setting state during render makes React render this component again at once; the check for a
  // missing product above keeps that from repeating.
  return product ? <EditorForm product={product} /> : <NotLoaded query={query} />
}

/**
 * Stands in until there is a product to edit. Null data means the answer came and there is no such
 * product, while undefined means there is no answer yet. A cached product that is still being
 * fetched again also ends up here, in the loading state.
 */
function NotLoaded({ query }: { query: ReturnType<typeof useProduct> }) {
  const navigate = useNavigate()
  const leave = () => void navigate('/products')
  return (
    <Page>
      <PageHeader title="تعديل المنتج" onBack={leave} />
      <Card>
        {query.error ? (
          <ErrorState error={query.error} onRetry={() => void query.refetch()} />
        ) : query.data === null ? (
          <EmptyState
            icon="inventory_2"
            title="المنتج غير موجود"
            action={<Button onClick={leave}>رجوع</Button>}
          />
        ) : (
          <div className="p-4">
            <QueryLoadState q={query} />
          </div>
        )}
      </Card>
    </Page>
  )
}

function EditorForm({ product }: { product: ProductRecord | null }) {
  const navigate = useNavigate()
  const formRef = useRef<HTMLFormElement>(null)
  const editor = useProductEditor(product)
  const { form, hasVariants } = editor

  // The first input is the name field, as the basics section comes first. autoFocus works on
  // mounting alone, and the form stays mounted when it starts anew.
  const toFirstField = () => formRef.current?.querySelector('input')?.focus()
  // Leaving ends the editor; with another, the form is emptied first and then gets the focus back
  // for the next product.
  const save = useSaveProduct(editor, (another) => {
    if (!another) return void navigate('/products')
    editor.startAnew()
    toFirstField()
  })

  // Runs after the render that follows a refusal, when the faulty fields already carry
  // aria-invalid. It depends on a counter, so a second refusal with the same faults moves the
  // focus again. The count of 0 on mounting is passed over.
  useEffect(() => {
    if (form.refusals > 0) formRef.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus()
  }, [form.refusals])

  // The form's own check comes between two looks for unread fields. A field found by the first
  // look ends the submit before the check, so no errors are shown for the rest; one found by the
  // second keeps a form that passed from being saved. The stock goes along as the text that was
  // typed.
  function submit(another: boolean): void {
    const unchosen = firstUnread(formRef.current, true)
    if (unchosen) goToField(unchosen)
    else if (form.check()) {
      const unread = firstUnread(formRef.current)
      if (unread) goToField(unread)
      else void save.run({ stock: form.values.stock, another })
    } else toast.error('تحقّق من الحقول المطلوبة — اسم المنتج وسعر البيع إلزاميان، وبقية الحقول اختيارية')
  }

  useUnsaved({ changed: form.changed, busy: save.busy })
  const leave = () => void navigate('/products')

  return (
    <Page>
      <PageHeader title={product ? 'تعديل المنتج' : 'إضافة منتج جديد'} onBack={leave} />
      {product && !product.is_active && (
        <NoticeBox tone="warning">هذا المنتج موقوف عن البيع، وحفظه يعيده إلى البيع.</NoticeBox>
      )}
      <form
        ref={formRef}
        noValidate
        onSubmit={(event: FormEvent) => {
          // Without this the browser would send the form itself and reload the page.
          event.preventDefault()
          submit(false)
        }}
        className="flex flex-col gap-3"
      >
        <div className="grid items-start gap-3 lg:grid-cols-2">
          <div className="flex min-w-0 flex-col gap-3">
            <BasicsSection editor={editor} />
            <PricesSection editor={editor} />
          </div>
          <StockSection editor={editor} />
        </div>
        {hasVariants && <VariantPanel editor={editor} />}
        <AdvancedSection editor={editor} />
        <footer className="card sticky bottom-0 z-2 flex flex-wrap justify-end gap-2 p-3">
          <Button disabled={save.busy} onClick={leave} className="max-sm:hidden">
            إلغاء
          </Button>
          {!product && (
            <Button icon="plus" disabled={save.busy} onClick={() => submit(true)}>
              حفظ وإضافة آخر
            </Button>
          )}
          <Button type="submit" variant="primary" icon="check" loading={save.busy}>
            {product ? 'حفظ التعديلات' : 'إضافة المنتج'}
          </Button>
        </footer>
      </form>
    </Page>
  )
}
