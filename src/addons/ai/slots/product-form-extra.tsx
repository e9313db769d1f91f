/*
 * Puts a panel into the product form that has the AI gateway write a description and SEO texts,
 * and fills them into the form. A click passes through write to the action, which can put a
 * question before an existing description is replaced. The answer is weighed against both the
 * values sent and those in the form by then, and reaches the form as one patch through onChange.
 * What the last run wrote stays in state, for the preview and for recognising that description on
 * the next run.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { useApi } from '#src/core/runtime.tsx'
import type { ExtensionValues, SlotProps } from '#src/extensions/slots.ts'
import { Button } from '#src/ui/button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { catalogueTextsFor, describedIn, namedIn } from '../catalogue-patch.ts'
import { aiCatalogSeo, type CatalogSeoTexts } from '../gateway.ts'

/** Writes the product's description and what search engines show of it. */
export default function AiCatalogAssistant({ ctx }: SlotProps<'product.formExtra'>) {
  const api = useApi()
  // The description is kept beside the texts so that confirm can tell the assistant's own words
  // from those a person has written or changed since.
  const [written, setWritten] = useState<{ texts: CatalogSeoTexts; description: string } | null>(null)
  // People go on typing while the assistant writes.
  const latest = useRef(ctx)
  // With no dependency list this runs after every committed render, so the ref holds the newest
  // values and onChange when an answer arrives.
  useLayoutEffect(() => {
    latest.current = ctx
  })

  const writing = useAction({
    call: (asked: ExtensionValues) => aiCatalogSeo(api, namedIn(asked)),
    // Null leaves nothing to ask: the form has no description, or still has exactly the one the
    // last run put there.
    confirm: (asked) => {
      const description = describedIn(asked)
      if (!description || description === written?.description) return null
      return {
        title: 'استبدال الوصف',
        body: 'لهذا الصنف وصف مكتوب، وسيحل الوصف الجديد محله.',
        confirmLabel: 'استبدال',
      }
    },
    failure: 'تعذّر توليد الوصف الذكي',
    // The values in asked are those of the click, the ones in latest.current those of now. Without
    // a patch it stops early, so neither the form nor the preview changes.
    onDone(texts, asked) {
      const { values, onChange } = latest.current
      const { patch, keepsDescription } = catalogueTextsFor(texts, asked, values)
      if (!patch) return toast.warning('تغيّر اسم الصنف أثناء التوليد — أعد المحاولة')
      onChange(patch)
      setWritten({ texts, description: describedIn(patch) })
      if (keepsDescription) toast.warning('بقي الوصف الذي كُتب أثناء التوليد، وأُضيفت نصوص SEO وحدها')
      else toast.success('تم توليد وصف المنتج وعناوين SEO باللغتين عبر Azure AI')
    },
  })

  // The request is built from the product's name, so without one nothing is sent.
  function write(): void {
    if (namedIn(ctx.values)) void writing.run(ctx.values)
    else toast.error('أدخل اسم الصنف أولاً لتوليد الوصف الذكي وعناوين SEO')
  }

  return (
    <section className="flex flex-col gap-3 rounded-lg border border-border bg-accent-light/30 p-3">
      <div className="flex flex-wrap items-center gap-3">
        <Icon name="auto_awesome" size={20} className="text-accent-ink" />
        <div className="min-w-0 flex-1 basis-56">
          <h3 className="font-bold text-sm">مساعد الكتالوج الذكي (Microsoft Azure AI)</h3>
          <p className="text-secondary text-xs">
            توليد وصف تسويقي احترافي وعنوان ووصف SEO بالعربية والإنجليزية بضغطة واحدة
          </p>
        </div>
        <Button size="sm" variant="primary" loading={writing.busy} onClick={write}>
          توليد الوصف و SEO
        </Button>
      </div>
      {/* The same form may have gone on to the next product. */}
      {written && ctx.values.seo_title_ar === written.texts.seo_title_ar && <Preview {...written.texts} />}
    </section>
  )
}

/**
 * Each bdi isolates a title's direction, so that mixed Arabic and Latin text doesn't reorder the
 * label before it.
 */
const Preview = (texts: CatalogSeoTexts) => (
  <div className="grid gap-3 text-xs sm:grid-cols-2">
    <div className="min-w-0">
      <p className="font-bold">
        SEO (عربي): <bdi>{texts.seo_title_ar}</bdi>
      </p>
      <p translate="no" className="text-secondary">
        {texts.seo_description_ar}
      </p>
    </div>
    <div dir="ltr" className="min-w-0">
      <p className="font-bold">
        SEO (EN): <bdi>{texts.seo_title_en}</bdi>
      </p>
      <p translate="no" className="text-secondary">
        {texts.seo_description_en}
      </p>
    </div>
  </div>
)
