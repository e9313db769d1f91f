/*
 * Offers the template for download and turns a chosen CSV file into an analysis for the parent.
 * The file's text is read together with the store's products, categories and tax rates, and the
 * analysis compares the two before anything is written. The result goes to `onFile` along with a
 * function that can repeat the analysis. While this runs, a loading block replaces both the
 * template button and the file field.
 */
import { useApi } from '#src/core/runtime.tsx'
import { categoriesApi } from '#src/domain/catalogue/categories.ts'
import { posTaxRatesApi } from '#src/domain/catalogue/pos-catalogue.ts'
import { useProductFeatures } from '#src/domain/catalogue/product-features.ts'
import { useProductFormOptions } from '#src/domain/catalogue/product-form-options.ts'
import { productsApi } from '#src/domain/catalogue/products.ts'
import { resolveTaxRate } from '#src/domain/catalogue/tax.ts'
import { pricesBeforeTax, useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { usePosTaxSettings } from '#src/domain/settings/pos-settings.ts'
import { Button } from '#src/ui/button.tsx'
import { Card } from '#src/ui/card.tsx'
import { downloadBlob, toCsv } from '#src/ui/csv.ts'
import { FileField, readText } from '#src/ui/file-field.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { LoadingBlock } from '#src/ui/states.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { analyzeProductImport } from './analyze-import.ts'
import type { AnalyzedFile } from './import-preview.tsx'
import { buildProductTemplate } from './product-columns.ts'

export function ImportStart({ onFile }: { onFile: (file: AnalyzedFile) => void }) {
  const api = useApi()
  const features = useProductFeatures()
  const { beforeTax } = useTaxWords()
  const { taxRate } = usePosTaxSettings()
  // Decides whether the template has a colour column, and which of two words heads the size
  // column.
  const { variantColors } = useProductFormOptions()
  const analyze = useAction({
    async call(file: File): Promise<AnalyzedFile> {
      // The four loads run side by side, and one failure rejects them all: no analysis is made
      // from a partly loaded store.
      const [{ text, isLossy }, products, categories, rates] = await Promise.all([
        readText(file),
        productsApi.forImport(api),
        categoriesApi.list(api),
        posTaxRatesApi.all(api),
      ])
      const store = {
        products,
        categories: categories.map(({ name }) => name),
        // Prices typed with tax are divided by this rate, so it is looked up for each product's
        // own rate id; null stands for a product without one, as for new rows.
        taxRate: (taxRateId: string | null) => resolveTaxRate(rates, taxRateId, taxRate),
      }
      // Keeps the text and the store's data, so another reading of the dates needs no new upload:
      // 03/04/2027 is 4 March with the month first, otherwise 3 April. Each call gives new
      // products fresh ids, so an import must be started and reported from the same analysis, or
      // refusals would match no row.
      const analyzed = (monthFirst?: boolean) => analyzeProductImport(text, store, { monthFirst, isLossy })
      return { name: file.name, analysis: analyzed(), analyzed }
    },
    onDone: onFile,
    failure: 'تعذّر تحليل الملف',
  })
  return (
    <Card className="mx-auto flex w-full max-w-2xl flex-col gap-5 p-5 sm:p-8">
      <div className="flex items-start gap-4">
        <span className="flex size-11 shrink-0 items-center justify-center rounded-lg bg-accent-light text-primary">
          <Icon name="upload" size={22} />
        </span>
        <div className="flex min-w-0 flex-col gap-1">
          <h2 className="font-extrabold text-lg text-primary-ink">استيراد المنتجات من Excel أو CSV</h2>
          <p className="text-secondary text-sm">
            حمّل القالب، املأ بيانات منتجاتك، ثم اختر الملف. المنتجات الموجودة (بنفس الباركود) ستُحدَّث تلقائياً.
          </p>
          <p className="text-hint text-xs">
            النسخة الحالية تقرأ ملفات CSV (احفظ ورقة Excel بصيغة CSV UTF-8).
          </p>
          {beforeTax && <p className="text-hint text-xs">{pricesBeforeTax}</p>}
        </div>
      </div>
      {analyze.busy ? (
        <LoadingBlock label="جارٍ تحليل الملف…" />
      ) : (
        <div className="flex flex-col gap-3">
          <Button
            icon="download"
            onClick={() => downloadProductTemplate({ ...features, variantColors })}
            className="self-start"
          >
            تنزيل القالب
          </Button>
          <FileField
            label="اختيار ملف"
            accept=".csv,text/csv"
            hint="اختر الملف أو اسحبه إلى هنا"
            onFile={(file) => analyze.run(file)}
          />
        </div>
      )}
    </Card>
  )
}

function downloadProductTemplate(features: Parameters<typeof buildProductTemplate>[0]): void {
  // The headers come from the same column list as product exports, with a star added to the first;
  // the single row holds the examples.
  const text = toCsv({ title: 'قالب المنتجات', ...buildProductTemplate(features) })
  // The byte order mark lets Excel recognise UTF-8; without it the Arabic headers may open
  // garbled.
  downloadBlob(new Blob([`\uFEFF${text}`], { type: 'text/csv;charset=utf-8' }), 'products_template.csv')
  toast.success('تم تنزيل القالب — افتح الملف، احذف صف المثال، املأ منتجاتك، ثم احفظه واستورده.')
}
