/*
 * Shows and changes the store's setup for electronic invoices, and reads the documents made from
 * it. Saving and resetting take the same path: the unit is changed, the activity is recorded, and
 * unitSummary is read last, so that the answer shows the state after the change. The summary alone
 * is open to 'staff', the rest asks for 'admin'. The list leaves out the signed XML, which is
 * fetched for one document by its id.
 */
import { z } from 'zod'
import type { ZatcaConfig } from '#src/domain/einvoice/unit.ts'
import { recordActivity } from '../activity.ts'
import { resetUnit, saveUnit, unitSummary } from '../einvoice/units.ts'
import { procedure } from '../procedure.ts'
import { notFound } from '../refusal.ts'

/**
 * Trimmed before its length is checked, so spaces at the ends do not count towards the 200. An
 * empty string passes.
 */
const text = z.string().trim().max(200)
const environment = z.enum(['mock', 'sandbox', 'simulation', 'production'])

export const zatca_status_summary = procedure({
  may: 'staff',
  args: z.object({}),
  run: (db) => unitSummary(db),
})

/**
 * The satisfies check makes this schema fail to compile when its output no longer fits
 * ZatcaConfig, which saveUnit is given.
 */
export const zatca_save_config = procedure({
  may: 'admin',
  args: z.object({
    p: z.object({
      organization_name: text,
      organization_unit: text,
      vat_number: text,
      cr_number: text,
      invoice_type_flag: z.enum(['1100', '0100', '1000']),
      environment,
      national_address: z.object({
        country: z.literal('SA'),
        city: text,
        district: text,
        street: text,
        building_no: text,
        additional_no: text,
        postal_code: text,
      }),
    }) satisfies z.ZodType<ZatcaConfig>,
  }),
  run: async (db, { p }) => {
    await saveUnit(db, p)
    await recordActivity(db, {
      action: 'settings_updated',
      entityType: 'store',
      details: `بيانات الفوترة الإلكترونية: ${p.vat_number}`,
    })
    return unitSummary(db)
  },
})

export const zatca_reset_onboarding = procedure({
  may: 'admin',
  args: z.object({ p_environment: environment.nullish() }),
  // An environment left out reaches resetUnit as null.
  run: async (db, { p_environment }) => {
    await resetUnit(db, p_environment ?? null)
    await recordActivity(db, {
      action: 'settings_updated',
      entityType: 'store',
      details: 'إعادة ضبط شهادة الفوترة الإلكترونية',
    })
    return unitSummary(db)
  },
})

export const zatca_list_invoices = procedure({
  may: 'admin',
  args: z.object({
    p_status: z.enum(['cleared', 'reported', 'warning', 'pending', 'rejected']).nullish(),
    p_limit: z.int().min(1).max(1000).default(50),
  }),
  // A null status makes the first condition true and lets every status through. The cast gives the
  // parameter a type, which PostgreSQL cannot infer from a bare null test.
  run: (db, { p_status, p_limit }) => db.rows`
    select id, status, doc_type, subtype, icv, invoice_number, invoice_hash, created_at from zatca_invoices
     where ${p_status ?? null}::text is null or status = ${p_status ?? null}
     order by icv desc limit ${p_limit}`,
})

export const zatca_get_invoice_xml = procedure({
  may: 'admin',
  args: z.object({ p_id: z.guid() }),
  run: async (db, { p_id }) => {
    const document = await db.row`
      select invoice_number, signed_xml, qr, uuid, icv, invoice_hash, pih, errors, warnings from zatca_invoices where id = ${p_id}`
    if (!document) throw notFound('المستند غير موجود')
    return document
  },
})

declare module './contract.ts' {
  interface Areas {
    einvoicing: typeof import('./einvoicing.ts')
  }
}
