import { randomUUID } from 'node:crypto'
import {
  isSaudiVatNumber,
  productionFaults,
  unitIncompleteText,
  vatNumberFault,
  type ZatcaConfig,
} from '#src/domain/einvoice/unit.ts'
import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'
import type { Environment } from './authority.ts'
import type { Seller } from './document-xml.ts'

export interface Unit extends ZatcaConfig {
  egs_serial: string
}

/**
 * What the settings tab shows of the store's unit, and whether the till has its sales signed. Every till asks for it once
 * a minute: invoices to private customers, nearly all of them, are what is left of the counter and not counted.
 */
export function unitSummary(db: Db) {
  return db.row`
    select u.certificate_id is not null as onboarded,
           jsonb_build_object('total', coalesce(last_icv, 0), 'reported', coalesce(last_icv, 0) - all_others,
             'cleared', cleared, 'warning', warning, 'pending', pending, 'rejected', rejected) as counts,
           case when u.tenant_id is not null then jsonb_build_object(
             'organization_name', organization_name, 'organization_unit', organization_unit, 'vat_number', vat_number,
             'cr_number', cr_number, 'invoice_type_flag', invoice_type_flag, 'environment', u.environment,
             'national_address', national_address, 'egs_serial', egs_serial, 'last_icv', last_icv,
             'onboarded_at', onboarded_at, 'common_name', c.common_name,
             -- The trial certificate is only a step on the way to the one that counts.
             'has_compliance_csid', c.id is not null, 'has_production_csid', c.id is not null, 'last_pih', last_pih) end as device
      from (select count(*) as all_others, count(*) filter (where status = 'cleared') as cleared,
                   count(*) filter (where status = 'warning') as warning, count(*) filter (where status = 'pending') as pending,
                   count(*) filter (where status = 'rejected') as rejected
              from zatca_invoices where status <> 'reported') documents
      left join platform.einvoicing_units u on true
      left join platform.einvoicing_certificates c on c.id = u.certificate_id`
}

/** Nobody is registered with the authority under data that is missing or invented. */
export function assertComplete(config: ZatcaConfig): void {
  if (!isSaudiVatNumber(config.vat_number)) throw new Refusal(vatNumberFault, { code: 'invalid_vat_number' })
  const faults = productionFaults(config)
  if (Object.keys(faults).length === 0) return
  throw new Refusal(unitIncompleteText, { code: 'unit_incomplete', details: faults })
}

export async function saveUnit(db: Db, config: ZatcaConfig): Promise<void> {
  assertComplete(config)
  const saved = await db.row`
    insert into platform.einvoicing_units as unit (organization_name, organization_unit, vat_number, cr_number,
      invoice_type_flag, environment, national_address, egs_serial)
    values (${config.organization_name}, ${config.organization_unit}, ${config.vat_number}, ${config.cr_number},
      ${config.invoice_type_flag}, ${config.environment}, ${JSON.stringify(config.national_address)},
      ${`1-Vantu|2-POS|3-${randomUUID()}`})
    on conflict (tenant_id) do update set
      (organization_name, organization_unit, vat_number, cr_number, invoice_type_flag, environment, national_address) =
      (excluded.organization_name, excluded.organization_unit, excluded.vat_number, excluded.cr_number,
       excluded.invoice_type_flag, excluded.environment, excluded.national_address)
      -- The certificate names these: documents that say otherwise would be refused one by one.
      where unit.certificate_id is null
         or (unit.vat_number, unit.invoice_type_flag, unit.environment) =
            (excluded.vat_number, excluded.invoice_type_flag, excluded.environment)
    returning tenant_id`
  if (!saved) {
    throw new Refusal(
      'الشهادة الحالية صادرة لرقم ضريبي ونوع فواتير وبيئة محددة — أعد ضبط الشهادة أولاً لتغييرها',
      { status: 409, code: 'certificate_bound' },
    )
  }
  // Receipts take them from the store's settings.
  const shown = {
    business_name: config.organization_name,
    tax_number: config.vat_number,
    cr_number: config.cr_number,
  }
  await db.rows`
    insert into settings (key, value)
    select key, value from jsonb_each_text(${JSON.stringify(shown)}::jsonb) where value <> ''
    on conflict (tenant_id, key) do update set value = excluded.value, updated_at = now()`
}

/** Ends the use of the certificate. The counter, the chain and every document stay. */
export async function resetUnit(db: Db, environment: Environment | null): Promise<void> {
  await db.rows`
    update platform.einvoicing_units
       set certificate_id = null, onboarded_at = null, environment = coalesce(${environment}, environment)`
  await dropUnusedCertificates(db)
}

/** A certificate goes once no document waits that it signed: the authority takes each under its own. */
export async function dropUnusedCertificates(db: Db): Promise<void> {
  await db.rows`
    delete from platform.einvoicing_certificates c
     where not exists (select from platform.einvoicing_units where certificate_id = c.id)
       and not exists (select from platform.einvoicing_queue where certificate_id = c.id)`
}

/** Trials go on with what a store has not said yet. The invented values stand in their documents and nowhere else. */
export function sellerOf(unit: Unit): Seller {
  const { national_address: address } = unit
  const orTrial = (given: string, invented: string) =>
    unit.environment === 'production' ? given : given || invented
  // untranslated: stands in documents
  return {
    name: orTrial(unit.organization_name, 'منشأة تجارية'),
    vatNumber: unit.vat_number,
    crNumber: orTrial(unit.cr_number, '1010123456'),
    address: {
      street: orTrial(address.street, 'طريق الملك فهد'),
      building: orTrial(address.building_no, '1234'),
      additional: orTrial(address.additional_no, '5678'),
      district: orTrial(address.district, 'العليا'),
      city: orTrial(address.city, 'الرياض'),
      postal: orTrial(address.postal_code, '12211'),
    },
  }
}
