/*
 * Reads, checks and writes print templates, and keeps the store's receipt settings in step with
 * the default receipt template. Rows pass through a zod schema that repairs unreadable options one
 * at a time, so callers get a full set of options. Saving compares three versions of a template:
 * the one the page opened, the one typed and the one stored now. A kind without a default gets one
 * through ensureDefault, either by marking the first template or by building one from the store's
 * settings.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { changedFields, changedMeanwhile, isContested } from '#src/core/changed-fields.ts'
import { anything, optionalText, textOr } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { tableCrud } from '#src/core/table-crud.ts'
import { defaultReceiptOptions, type ReceiptOptions } from '#src/domain/sales/receipt-options.ts'
import { storeSettings } from '#src/domain/settings/store-settings.ts'

export const templateBaseLabels = { classic: 'كلاسيكي', modern: 'عصري', compact: 'مدمج' } as const
export type TemplateBase = keyof typeof templateBaseLabels

/**
 * Object.hasOwn accepts just the listed keys; the `in` operator would also let inherited names
 * such as toString through.
 */
export const isTemplateBase = (value: unknown): value is TemplateBase =>
  typeof value === 'string' && Object.hasOwn(templateBaseLabels, value)

/**
 * Reads a switch that may be stored as a boolean, a number or text. The texts are compared one by
 * one because '0' and 'false' are truthy in JavaScript; anything else, such as 'FALSE', gives the
 * usual value.
 */
const flag = (usual: boolean) =>
  anything.transform((value) => {
    if (typeof value === 'boolean') return value
    if (typeof value === 'number') return value !== 0
    if (value === '1' || value === 'true') return true
    return value === '0' || value === 'false' ? false : usual
  })

/** Earlier versions wrote `undefined` and `null` as words. */
const printedText = anything.transform((value) =>
  value === null || value === undefined || value === 'undefined' || value === 'null' ? '' : String(value),
)

/**
 * The default options decide the fields: a boolean default gets a switch reader and any other a
 * text reader. An option that is neither needs its own line in the schema below, as paperWidth and
 * fontScale have, or it would turn into text.
 */
const fieldSchemas = Object.fromEntries(
  Object.entries(defaultReceiptOptions).map(([key, usual]) => [
    key,
    typeof usual === 'boolean' ? flag(usual) : printedText,
  ]),
)

/** Each field that doesn't fit takes its usual value. */
const receiptOptionsSchema = z.object({
  ...fieldSchemas,
  paperWidth: anything.transform((value) => (String(value) === '58' ? '58' : '80')),
  fontScale: z.number().min(0.8).max(1.4).catch(1),
}) as unknown as z.ZodType<ReceiptOptions>

/**
 * An unknown base or a broken option falls back to a usable value, but id and name have no
 * fallback and must be strings.
 */
const printTemplate = z.object({
  id: z.string(),
  name: z.string(),
  kind: textOr('receipt'),
  base: z.enum(['classic', 'modern', 'compact']).catch('classic'),
  options_json: anything.transform((value) => receiptOptionsSchema.parse(readOptions(value))),
  is_default: z.boolean().nullish().transform(Boolean),
  created_at: optionalText,
  updated_at: optionalText,
})
export type PrintTemplate = z.output<typeof printTemplate>

/**
 * Options may arrive as an object or as JSON text. Text that can't be parsed gives an empty
 * object, so the schema fills in the fields instead of refusing the row.
 */
function readOptions(value: unknown): object {
  if (typeof value === 'object' && value !== null) return value
  try {
    // JSON may also hold null or a bare number; Object turns null into {} and wraps a number, so
    // the schema still gets an object.
    return Object(JSON.parse(String(value)))
  } catch {
    return {}
  }
}

const templates = tableCrud('print_templates', printTemplate)
const { table } = templates

/**
 * Lays the options beside name and base so that each one is compared as a field of its own; as one
 * nested object, two people changing different options would collide. The trimmed name keeps added
 * outer spaces from counting as a change. Options are spread last, so none may be called name or
 * base.
 */
const designOf = ({ name, base, options_json }: PrintTemplate) => ({
  name: name.trim(),
  base,
  ...options_json,
})
const refusal = (message: string) => new ApiError(message, 400, 'validation')

export const printTemplatesApi = {
  async list(api: ApiClient, kind = 'receipt'): Promise<PrintTemplate[]> {
    // Default first, then by name: ensureDefault looks at the first row alone and depends on this
    // order.
    const rows = await api.select(table, {
      filters: { kind: `eq.${kind}` },
      order: 'is_default.desc,name.asc',
    })
    return validateRows(printTemplate, rows)
  },

  /** The templates, of which one is the default: made from the store's settings when there is none yet. */
  async ensureDefault(api: ApiClient, kind = 'receipt'): Promise<PrintTemplate[]> {
    // Calls its sibling through `this`, so the method has to be called on printTemplatesApi and
    // not taken out of it.
    const templates = await this.list(api, kind)
    const [first] = templates
    if (first?.is_default) return templates
    // With rows أ and ب and no mark, أ comes first by name and gets it; a kind without rows gets a
    // template built from the settings.
    if (first) await api.update(table, { is_default: true }, { id: `eq.${first.id}` })
    else await api.insert(table, firstTemplate(kind))
    // Read again, since the rows above were fetched before the mark or the new template was
    // written.
    return this.list(api, kind)
  },

  /**
   * Writes what was changed of the template that the page had read, option by option, and never the mark of the default one,
   * which somebody else may have moved.
   */
  async save(api: ApiClient, opened: PrintTemplate, typed: Partial<PrintTemplate>): Promise<PrintTemplate> {
    // Only fields that differ from the opened version remain. A name of spaces is trimmed to ''
    // and counts as a change, which the next line refuses.
    const changes = changedFields(designOf({ ...opened, ...typed }), designOf(opened))
    if (changes.name === '') throw refusal('اسم القالب مطلوب')
    const present = await templates.get(api, opened.id)
    if (!present) throw new ApiError('السجل غير موجود', 404, 'gone')
    // If the opened footer was A, the stored one is B by now and C was typed, the save is refused;
    // a change to the header alone would pass.
    if (isContested(changes, designOf(opened), designOf(present))) throw refusal(changedMeanwhile)
    // The changes go over the stored version, not the opened one, so options saved by others in
    // between survive. The rest pattern then gathers everything but name and base back into
    // options_json.
    const { name, base, ...options_json } = { ...designOf(present), ...changes }
    return templates.save(api, present, { name, base, options_json })
  },

  /** Answers the copy's id. */
  async duplicate(api: ApiClient, { name, kind, base, options_json }: PrintTemplate): Promise<string | null> {
    // The copy starts unmarked even when its source is the default, so the kind keeps a single
    // default.
    const copy = { name: `${name} — نسخة`, kind, base, options_json, is_default: false }
    const [row] = await api.insert(table, copy)
    return (row as { id?: string } | undefined)?.id ?? null
  },

  /** The server takes the mark from the template that had it; receipts follow the new one from their next print on. */
  async setDefault(api: ApiClient, template: PrintTemplate): Promise<void> {
    // The mark is written before the settings, so if this fails the receipt settings stay as they
    // were.
    await api.update(table, { is_default: true }, { id: `eq.${template.id}` })
    if (template.kind !== 'receipt') return
    await storeSettings.setMany(api, {
      receipt_template: template.base,
      receipt_header: template.options_json.headerText,
      receipt_footer: template.options_json.footerText,
    })
  },

  async remove(api: ApiClient, template: PrintTemplate): Promise<void> {
    // Goes by the mark on the row passed in, without asking the server, so the row should come
    // from a recent list.
    if (template.is_default) throw refusal('لا يمكن حذف القالب الافتراضي — عيّن قالباً آخر أولاً')
    await api.delete(table, { id: `eq.${template.id}` })
  },
}

/**
 * Builds the unsaved default from the store's settings, so a store that has set a header, footer
 * or paper size finds them in its first template. An unknown base becomes classic, and a paper
 * size other than '58' becomes '80'.
 */
function firstTemplate(kind: string): Omit<PrintTemplate, 'id' | 'created_at' | 'updated_at'> {
  const base = storeSettings.get('receipt_template')
  const options_json: ReceiptOptions = {
    ...defaultReceiptOptions,
    headerText: storeSettings.get('receipt_header') ?? '',
    footerText: storeSetting('receipt_footer', useAppStore.getState().settings),
    paperWidth: storeSettings.get('paper_size') === '58' ? '58' : '80',
  }
  return {
    name: kind === 'receipt' ? 'الإيصال الافتراضي' : 'فاتورة A4 افتراضية',
    kind,
    base: isTemplateBase(base) ? base : 'classic',
    options_json,
    is_default: true,
  }
}
